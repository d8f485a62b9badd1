/*
 * Tests how an API key is masked, how the rights of a client depend on each other, and how the
 * store keeps a client's key while its rights are saved. The first two mount a component and click
 * it, and the last calls the store against a fake server.
 */
import { expect, it, test } from 'vitest'
import { nextTick } from 'vue'
import { openApp } from '@/components/permissions/apps'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { useTenantStore } from '@/core/stores/tenant'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import ApiClientPermissionList from './components/ApiClientPermissionList.vue'
import ApiKeyText from './components/ApiKeyText.vue'
import { useApiSettingsStore } from './store'

const mixin = { install: installMixin }
const key = '0123456789abcdef0123456789abcdef01234567'

// The key of 40 characters shows its first four and then thirty X. With 10 characters only the
// first four appear, and with 6, or with no key, there is nothing but four X.
it.each([
  [key, `0123${'X'.repeat(30)}`],
  [key.slice(0, 10), '0123'],
  [key.slice(0, 6), 'XXXX'],
  [undefined, 'XXXX'],
])('masks the key %s as %s until it is revealed', async (keyString, masked) => {
  const { root } = mount(ApiKeyText, { keyString }, {}, mixin)
  const shown = () => root.querySelector('code')!.textContent
  expect(shown()).toBe(masked)
  root.querySelector('button')!.click()
  await nextTick()
  expect(shown()).toBe(keyString ?? '')
})

test('each right of a chain needs the one before it, and a change takes away all that follow', async () => {
  const chain = ['view', 'create', 'update', 'delete'].map(action => `team_${action}_teams`)
  const edit = async (...permissions: string[]) => {
    const emitted: string[][] = []
    const given = {
      permissions,
      appsWhiteList: ['common'],
      'onUpdate:permissions': (all: string[]) => emitted.push(all),
    }
    const { root } = mount(ApiClientPermissionList, given)
    // Member, subscription and open app are set after mounting, so the tick below is needed before
    // the switches can be looked up.
    useAuthStore().member = { id: 1, is_owner: true }
    useTenantStore().subscription = { apps: [{ key: 'common' }, { key: 'crm' }] }
    openApp.value = 'common'
    await nextTick()
    const control = (name: string) => root.querySelector<HTMLElement>(`[role=switch][aria-label="${name}"]`)
    // Gives the last list that was emitted, or undefined if there was none yet. The list is not
    // written back into the permissions prop, so each click starts from the rights given at first.
    const click = async (name: string) => (control(`shared.${name}`)!.click(), await nextTick(), emitted.at(-1))
    return { root, control, click }
  }

  const { root, control, click } = await edit('access_common', 'crm_view_reports', chain[0], chain[2])
  // The crm app is not in the white list and so has no switch, yet its right crm_view_reports has
  // to survive the changes below.
  expect(control('crm.app_name')).toBeNull()
  // The update right was given without the create right before it, so the list points it out, and
  // a click on its switch emits nothing.
  expect(root.querySelector('.text-danger')!.textContent).toContain(chain[2])
  expect(await click(chain[2])).toBeUndefined()
  // Turning on create removes update, which comes later in the chain, and keeps view, which comes
  // earlier.
  expect(await click(chain[1])).toEqual(['access_common', 'crm_view_reports', chain[0], chain[1]])
  expect(await click(chain[0])).toEqual(['access_common', 'crm_view_reports'])
  control('apps.common')!.click()
  await nextTick()
  expect(control(`shared.${chain[0]}`)).toBeNull()
})

test('a new key replaces the old one in the list, and rights are saved without the key, unless others have changed them', async () => {
  const base = 'modules/settings/api/clients'
  const { sent } = fakeServer({
    [`POST ${base}/3/regenerate`]: { data: { id: 3, private_key: 'new' } },
    [`PUT ${base}/3/permissions`]: { data: { id: 3, permissions: ['access_crm'] } },
  })
  const store = useApiSettingsStore()
  store.clients.data = [{ id: 3, private_key: 'old', permissions: [] }] as any
  await store.regenerateClient({ id: 3 })
  const changes = { permissions: ['access_crm'], unchanged_since: '2026-03-01' }
  await store.updateClientPermissions({ id: 3, private_key: 'new', ...changes })
  // The reply about the rights holds no key, so finding the new one here shows that a reply is
  // merged into the row and does not replace it.
  expect(store.clients.data).toEqual([{ id: 3, private_key: 'new', permissions: ['access_crm'] }])
  // The first request was the one for the new key, so the rights are in the second.
  expect(sent[1].data).toEqual(changes)
})
