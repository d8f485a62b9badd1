import { expect, test } from 'vitest'
import type { Locale } from '@/core/i18n'
import { pageTexts } from './texts'

const open = (view: string, stored = {}, locale: Locale = 'en') => {
  const main = document.createElement('main')
  main.innerHTML = view
  document.body.replaceChildren(main)
  const texts = pageTexts(main, stored, locale)
  const at = (selector: string) => main.querySelector(selector)!
  const type = (selector: string, html: string) => {
    texts.typing(at(selector))
    at(selector).innerHTML = html
    texts.take()
  }
  const shown = (locale: Locale) => {
    texts.show(locale)
    return main.innerHTML.replace(/ dpb-i18n-id="[^"]+"/g, '')
  }
  return { ...texts, main, at, type, shown }
}
type Page = ReturnType<typeof open>
const reopened = (page: Page, locale: Locale = 'en') => {
  const { view, translations } = page.content()
  return open(view, translations, locale)
}

test('a word inside an edited paragraph, and another text in Arabic', () => {
  const page = open('<p>We sell <b>desks</b></p>')
  page.type('p', 'We make <b>desks</b>')
  page.type('b', 'good desks')
  page.show('ar')
  page.type('p', 'نصنع المكاتب')
  const again = reopened(page)
  expect([again.shown('en'), again.shown('ar')]).toEqual(['<p>We make <b>good desks</b></p>', '<p>نصنع المكاتب</p>'])
})

const changes: Record<string, (page: Page) => void> = {
  'an item added': ({ at }) => at('ul').insertAdjacentHTML('beforeend', ' <li>New Item</li>'),
  'a component inserted': ({ at }) => at('li').insertAdjacentHTML('beforebegin', '<hr>'),
  'a child moved': ({ at }) => at('li').before(at('li + li')),
  'a child deleted': ({ at }) => at('li').remove(),
  'a class set': ({ at }) => at('li').classList.add('active'),
  'a text typed inside': ({ type }) => type('li', 'three'),
  'a copied block': ({ at }) => at('ul').after(at('ul').cloneNode(true)),
  'an edit in the source view': ({ main }) => (main.innerHTML = main.innerHTML.replace('<li>', '<li>0 ')),
}
const cases = Object.keys(changes).flatMap(name => (['en', 'ar'] as const).map(locale => [name, locale] as const))
test.each(cases)('%s in a translated list, shown in %s', (name, locale) => {
  const other = locale === 'en' ? 'ar' : 'en'
  const page = open('<div><ul><li>x</li></ul></div>')
  page.type('ul', '<li>one</li><li>two</li>')
  page.show('ar')
  page.type('ul', '<li>واحد</li><li>اثنان</li>')
  const before = page.shown(other)
  page.show(locale)
  changes[name](page)
  page.take()
  const after = page.shown(locale)
  const otherAfter = name === 'a copied block' ? before.replace(/<ul.*ul>/, '$&$&') : before
  expect(after).not.toBe(before)
  expect([page.shown(other), page.shown(locale)]).toEqual([otherAfter, after])
  for (const at of [locale, other] as const) {
    page.show(at)
    const again = reopened(page, at)
    expect([again.shown(locale), again.shown(other)]).toEqual([after, otherAfter])
  }
})

test('a translated word comes back in English after all around it was replaced in Arabic', () => {
  const page = open('<p>We sell <b>desks</b></p>')
  page.type('b', 'good desks')
  page.show('ar')
  page.type('b', 'مكاتب')
  page.type('p', 'نصنع المكاتب')
  expect(reopened(page).shown('en')).toBe('<p>We sell <b>good desks</b></p>')
})

test('what is inserted beside a translated word shows in both languages', () => {
  const page = open('<p>We sell <b>desks</b></p>')
  page.type('p', 'We make <b>desks</b>')
  page.show('ar')
  page.type('b', 'مكاتب')
  page.at('b').insertAdjacentHTML('afterend', '<hr>')
  expect(page.shown('en')).toBe('<p>We make <b>desks</b><hr></p>')
  page.at('hr').remove()
  expect(page.shown('ar')).toBe('<p>We make <b>مكاتب</b></p>')
})

test('an emptied text stays empty, and a copy keeps its own texts', () => {
  const page = open('<div><p>one <b>two</b></p></div>')
  page.type('b', 'TWO')
  page.show('ar')
  page.type('p', 'واحد <b>اثنان</b>')
  page.show('en')
  page.at('p').after(page.at('p').cloneNode(true))
  page.type('p', '')
  page.show('ar')
  page.type('p + p', 'ثلاثة')
  expect(page.shown('en')).toBe('<div><p><!----></p><p>one <b>TWO</b></p></div>')
  expect(page.shown('ar')).toBe('<div><p>واحد <b>اثنان</b></p><p>ثلاثة</p></div>')
})
