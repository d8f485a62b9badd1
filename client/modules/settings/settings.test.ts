/*
 * Checks the settings screens and the useSettings copy behind them against a fake server. Each
 * test first decides through server.replies what a request gets, then types or clicks as a user
 * would, and finally compares the store, the controls or the values that were sent. The server is
 * made anew before each test, so replies don't carry over. Waiting matters throughout: nextTick
 * lets Vue render a change, and vi.waitFor covers requests and components that take longer.
 */
import { NButton } from 'naive-ui'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, h, nextTick } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { useDialogsStore } from '@/core/stores/dialogs'
import { useMessageStore } from '@/core/stores/message'
import { useSettingsStore } from '@/core/stores/settings'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import PosSettingsTab from '@/modules/till/components/PosSettingsTab.vue'
import GoogleIntegration from './components/GoogleIntegration.vue'
import ProviderList from './components/ProviderList.vue'
import SecureAccessWhiteListView from './components/SecureAccessWhiteListView.vue'
import AppSettingsPage from './pages/AppSettingsPage.vue'
import GeneralSettingsTab from './tabs/GeneralSettingsTab.vue'
import SecuritySettingsTab from './tabs/SecuritySettingsTab.vue'
import { mailProviders } from './providers'
import { useSettings } from './use-settings'

// Vitest hoists vi.mock above the imports, so the tabs imported above already get this
// replacement. One click on the button chooses USD, and its disabled state shows whether the tab
// allows a choice.
vi.mock('@/components/select/CurrencySelect.vue', () => ({
  default: {
    props: ['modelValue', 'disabled'],
    emits: ['update:modelValue'],
    setup: (props: any, { emit }: any) => {
      const onClick = () => emit('update:modelValue', 'USD')
      return () => h('button', { class: 'currency', disabled: props.disabled, onClick }, props.modelValue)
    },
  },
}))
// These three render nothing, since no test here looks at them.
vi.mock('@/components/select/CountrySelectV2.vue', () => ({ default: () => null }))
vi.mock('@/components/select/MemberSelect.vue', () => ({ default: () => null }))
vi.mock('@/components/files/FileManagerAttachments.vue', () => ({ default: () => null }))

let server: ReturnType<typeof fakeServer>
beforeEach(() => {
  server = fakeServer()
})

/**
 * Used as a reply, it makes the request fail with status 500.
 */
const refuse = () => {
  throw failure(500, { message: 'No' })
}
/**
 * The tests call this after mounting, so the controls must react to a member who becomes the owner
 * later; the nextTick that follows lets them render.
 */
const becomeOwner = () => (useAuthStore().member = { is_owner: true } as any)

test('a half-typed text stays while other settings change, and is saved as it was left', async () => {
  const store = useSettingsStore()
  // Echoes what was posted and adds an id, as if the server had stored it.
  server.replies['POST modules/settings'] = ({ data }: any) => ({ data: { ...data, id: 1 } })
  // useSettings creates a watcher and a computed value, and outside a component the effect scope
  // is what owns them.
  const { settings, type, change } = effectScope().run(() => useSettings('general'))!

  // Only marks app_name as being typed and changes the copy; nothing is sent until change is
  // called.
  type('app_name', 'Nile Tra')
  await change('app_timezone', 'Asia/Dubai')
  // Changing the store sets off the watcher in useSettings. It copies the new country code but
  // skips app_name, which is still marked as being typed.
  store.settings.data.push({ id: 2, group: 'general', key: 'app_country_code', value: 'AE' })
  await nextTick()
  expect(settings.app_name.value).toBe('Nile Tra')
  expect(settings.app_country_code.value).toBe('AE')

  // Without a value, change saves the text as it stands and ends the typing mark. That is why the
  // later Delta from the store reaches the copy, while before this call it would have been held
  // back.
  await change('app_name')
  expect(store.general.app_name.value).toBe('Nile Tra')
  store.settings.data.find(({ key }) => key === 'app_name')!.value = 'Delta'
  await nextTick()
  expect(settings.app_name.value).toBe('Delta')
})

test('a currency that could not be saved can be chosen again, a stored one cannot', async () => {
  server.replies['POST modules/settings'] = refuse
  const { root } = mount(GeneralSettingsTab)
  becomeOwner()
  await nextTick()
  const currency = root.querySelector<HTMLButtonElement>('.currency')!
  currency.click()
  await nextTick()
  // Locked while the request runs, and free again after the refusal, since USD did not become the
  // stored currency.
  expect(currency.disabled).toBe(true)
  await vi.waitFor(() => expect(currency.disabled).toBe(false))

  server.replies['POST modules/settings'] = ({ data }: any) => ({ data: { ...data, id: 1 } })
  currency.click()
  await vi.waitFor(() => expect(useSettingsStore().currency).toBe('USD'))
  await nextTick()
  expect(currency.disabled).toBe(true)
})

// No settings are loaded here, so true and the empty text are what the store gives without stored
// entries. The refused change has to put exactly these back.
test.each([
  ['security', 'two_fa_disabled', false, true],
  ['third_party', 'mail_driver', 'postmark', ''],
] as const)('what is chosen goes back when it could not be saved: %s %s', async (group, key, chosen, stored) => {
  server.replies['POST modules/settings'] = refuse
  const { settings, change } = effectScope().run(() => useSettings(group))!
  await change(key, chosen)
  expect(settings[key]).toMatchObject({ value: stored, loading: false })
})

test('a rate that cannot be is not saved, nor bent into one that can', async () => {
  const saved: unknown[] = []
  // Notes the value before answering, so the list holds what was really sent, in order.
  server.replies['POST modules/settings'] = ({ data }: any) => (saved.push(data.value), { data: { ...data, id: 1 } })
  const { root } = mount(PosSettingsTab)
  becomeOwner()
  await nextTick()
  // The rate is found by its place as the second input of the tab, so a new input before it would
  // shift this.
  const rate = root.querySelectorAll('input')[1]
  // 150, -1 and abc must not cause a request. 14.5 is sent as a number and the emptied input as
  // null, which leaves two saved values out of five attempts.
  for (const typed of ['150', '-1', 'abc', '14.5', '']) {
    rate.value = typed
    rate.dispatchEvent(new Event('input'))
    await nextTick()
    rate.dispatchEvent(new Event('change'))
    await nextTick()
    // A change made while the setting is still being saved would be ignored, so the next value
    // waits until the input is free.
    await vi.waitFor(() => expect(rate.disabled).toBe(false))
  }
  expect(saved).toEqual([14.5, null])
})

test('what has not been loaded cannot be saved over', async () => {
  const list = 'GET modules/settings/secure-access-whitelists'
  Object.assign(server.replies, { 'GET modules/settings': refuse, [list]: refuse })
  // The page needs a router with this route name; the button component merely fills the place of a
  // page.
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:groupName?', name: 'app_settings_group', component: NButton }],
  })
  await router.push('/')
  const page = mount(AppSettingsPage, {}, {}, router).root
  const buttons = (root: HTMLElement) => [...root.querySelectorAll('button')]
  // After the failed load the page offers a single button, which loads again, and no tab whose
  // defaults could be saved over the stored values.
  await vi.waitFor(() => expect(buttons(page)).toHaveLength(1))
  expect(page.querySelector('.settings-tab')).toBeNull()
  server.replies['GET modules/settings'] = { data: [] }
  buttons(page)[0].click()
  await vi.waitFor(() => expect(page.querySelector('.settings-tab')).not.toBeNull())

  const { root } = mount(SecureAccessWhiteListView)
  // The first button loads the list again and the second stays disabled until that succeeds.
  // Afterwards one enabled button is left.
  await vi.waitFor(() => expect(buttons(root)).toHaveLength(2))
  expect(buttons(root)[1].disabled).toBe(true)
  server.replies[list] = { data: [] }
  buttons(root)[0].click()
  await vi.waitFor(() => expect(buttons(root).map(({ disabled }) => disabled)).toEqual([false]))
})

test('a sign-in whose window is blocked says so and can be tried again', async () => {
  server.replies['GET modules/settings/third-party/google/auth'] = { data: 'https://sign-in.example' }
  // A browser returns null from window.open when it blocks the window.
  const open = vi.spyOn(window.parent, 'open').mockReturnValue(null)
  const button = mount(GoogleIntegration).root.querySelector('button')!
  // The second round shows that the first failure did not leave the button stuck.
  for (const times of [1, 2]) {
    button.click()
    await vi.waitFor(() => expect(open).toHaveBeenCalledTimes(times))
  }
  expect(useMessageStore().items[0].message).toBe('settings.window_blocked')
})

test('codes at the login end only for whoever presses a button that says so', async () => {
  server.replies['POST modules/settings'] = ({ data }: any) => ({ data: { ...data, id: 1 } })
  const { root } = mount(SecuritySettingsTab, {}, {}, { install: installMixin })
  becomeOwner()
  const store = useSettingsStore()
  // Begins with codes switched on. Without this entry the value would already be true, and
  // accepting could not be told from doing nothing.
  store.settings.data = [{ id: 1, group: 'security', key: 'two_fa_disabled', value: false }]
  await nextTick()
  const press = async (answer: 'accept' | 'decline') => {
    root.querySelector<HTMLElement>('[role=switch]')!.click()
    await nextTick()
    const [question] = useDialogsStore().items
    expect(question.positiveText).toBe('shared.deactivate')
    question[answer]!()
  }

  // Declining must leave the stored false alone; only the accepted question may turn it into true.
  await press('decline')
  await nextTick()
  expect(store.security.two_fa_disabled.value).toBe(false)
  await press('accept')
  await vi.waitFor(() => expect(store.security.two_fa_disabled.value).toBe(true))
})

test('the account of a provider stays as it was typed while another one is looked at', async () => {
  // Each provider gets a setting with the value null, so no account is stored and the forms begin
  // empty.
  const settings = Object.fromEntries(mailProviders.map(({ key }) => [key, { key, value: null }]))
  const { root } = mount(ProviderList, { providers: mailProviders, settings })
  const open = async (place: number) => {
    root.querySelectorAll<HTMLElement>('.n-collapse-item__header-main')[place].click()
    await nextTick()
  }
  await open(0)
  const host = root.querySelector('input')!
  // Object.assign returns the input itself, so the event that tells Vue about the new text can be
  // sent in the same expression.
  Object.assign(host, { value: 'smtp.example.com' }).dispatchEvent(new Event('input'))
  // Goes to the second provider and back to the first, whose host must still be there although it
  // was never saved.
  for (const place of [1, 0]) await open(place)
  expect(root.querySelector('input')!.value).toBe('smtp.example.com')
})
