import { beforeEach, expect, it, vi } from 'vitest'
import { effect } from 'vue'
import { addMessages, counted, localName, storedLocale, switchLocale, t } from './i18n'

vi.mock('./direction', async original => ({ ...(await original<object>()), loadDirection: async () => {} }))

beforeEach(() => {
  switchLocale('en')
  addMessages('en', {
    pos: { new_orders_msg: '{count} new orders', update_price: 'Update Price' },
    prints: { 'tv_customer.member': 'Member', 'tv_customer.member.user.name': 'User Name' },
    apis: [],
    validation: true,
  })
  addMessages('ar', { pos: { update_price: 'تعديل السعر' } })
})

it.each([
  ['pos.update_price', undefined, 'Update Price'],
  [' pos.update_price ', undefined, 'Update Price'],
  ['pos.update_price', { name: 'Tea' }, 'Update Price'],
  ['pos.new_orders_msg', { count: 3 }, '3 new orders'],
  ['pos.new_orders_msg', {}, '{count} new orders'],
  ['prints.tv_customer.member', undefined, 'Member'],
  ['prints.tv_customer.member.user.name', undefined, 'User Name'],
  ['prints.tv_customer', undefined, 'prints.tv_customer'],
  ['pos.Update_price', undefined, 'pos.Update_price'],
  ['pos.constructor.name', undefined, 'pos.constructor.name'],
  ['validation.required', undefined, 'validation.required'],
  ['apis.length', undefined, 'apis.length'],
  ['The name is taken. ', undefined, 'The name is taken. '],
])('translates "%s"', (key, values, text) => expect(t(key, values)).toBe(text))

it.each([
  ['en', ['0 days', '1 day', '2 days', '3 days', '11 days', '1,000 days']],
  ['ar', ['0 يوم', 'يوم واحد', 'يومان', '3 أيام', '11 يومًا', '1,000 يوم']],
] as const)('counts by the grammar of "%s"', (code, texts) => {
  addMessages('en', { hr: { days: '# day|# days' } })
  addMessages('ar', { hr: { days: '# يوم|يوم واحد|يومان|# أيام|# يومًا|# يوم' } })
  switchLocale(code)
  expect([0, 1, 2, 3, 11, 1000].map(count => counted('hr.days', count))).toEqual(texts)
})

it('holds a number together among Arabic words', () => {
  addMessages('ar', { pos: { paid: 'تم دفع #{number} بمبلغ {amount} عدد {count}' } })
  const paid = () => t('pos.paid', { number: '1-52', amount: '5 EGP', count: 3 })
  switchLocale('ar')
  expect(paid()).toBe('تم دفع \u2068#1-52\u2069 بمبلغ \u20685 EGP\u2069 عدد 3')
  addMessages('en', { pos: { paid: '#{number} paid: {amount}' } })
  switchLocale('en')
  expect(paid()).toBe('#1-52 paid: 5 EGP')
})

it('turns texts, names and the page with the language', () => {
  let shown = ''
  effect(() => (shown = `${t('pos.update_price')} ${localName({ ar: 'شاي', en: 'Tea' })}`))
  expect(shown).toBe('Update Price Tea')

  switchLocale('ar')
  expect(shown).toBe('تعديل السعر شاي')
  expect(document.documentElement).toMatchObject({ lang: 'ar', dir: 'rtl' })
  expect(document.body.classList.contains('app-rtl')).toBe(true)
  expect(storedLocale()).toBe('ar')

  switchLocale('en')
  expect(document.documentElement.dir).toBe('ltr')
  expect(document.body.classList.contains('app-rtl')).toBe(false)
})

it("loads the apps' texts only when asked, and from then on with every change of language", async () => {
  vi.resetModules()
  const { changeLocale, loadMessages, t } = await import('./i18n')
  const shown = () => [t('shared.save'), t('pos.new_orders')]

  await changeLocale('en')
  expect(shown()).toEqual(['Save', 'pos.new_orders'])
  await loadMessages('en', 'apps')
  expect(shown()).toEqual(['Save', 'New Orders'])
  await changeLocale('ar')
  expect(shown()).toEqual(['حفظ', 'طلبات جديدة'])
})
