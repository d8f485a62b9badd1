/*
 * Checks the team store, the password score, the permission switches and two forms against a fake
 * server that records the requests it gets. Store tests call actions and compare the recorded
 * requests. Component tests mount the real component, click or type in its DOM, wait with
 * `settle`, and then look at what was emitted or sent. The signed-in member, the subscription and
 * `openApp` live outside the components, so the tests set them through `logIn` or directly.
 */
import { appRegistry } from '@contract/apps'
import { beforeEach, describe, expect, it, test } from 'vitest'
import { nextTick } from 'vue'
import { openApp } from '@/components/permissions/apps'
import { copyOf } from '@/core/helpers/copy'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { useDialogsStore } from '@/core/stores/dialogs'
import { useTenantStore } from '@/core/stores/tenant'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import MemberForm from './components/MemberForm.vue'
import MemberPermissionListGroups from './components/MemberPermissionListGroups.vue'
import UserContentForm from './components/UserContentForm.vue'
import { passwordStrength } from './password-tests'
import { useTeamStore } from './store'

/**
 * Ten ticks let watchers that trigger one another finish, and the timer then lets promise
 * callbacks still in the queue run. Without it, assertions would see the DOM or the requests of a
 * moment too early.
 */
const settle = async () => {
  for (let turn = 0; turn < 10; turn++) await nextTick()
  await new Promise(resolve => setTimeout(resolve))
}

describe('store', () => {
  const path = 'modules/team'

  it('sends what differs from the usual way', async () => {
    // The signature contains + and =, and the requests expected below show both characters
    // unescaped, in the path as well as in the query.
    const thread = { commentable_signature: 'MTJ+fkE=' }
    const comments = `${path}/comments/${thread.commentable_signature}`
    const whatsapp = `${path}/members/whatsapp-channel`
    const { requests, sent } = fakeServer({ [`GET ${path}/teams`]: { data: [{ id: 1, name: 'Old' }] } })
    const team = useTeamStore()
    await team.fetchTeams()
    await team.getMemberTeams(7)
    await team.updateTeam({ id: 1, name: 'New' })
    await team.rebuildTeamTree([{ id: 1 }])
    await team.fetchMemberComments({ page: 1, ...thread })
    await team.getMemberComment(3, thread.commentable_signature)
    await team.updateMemberComment({ id: 3, body: 'x', tagged_member_ids: [], ...thread })
    await team.storeMemberAppointmentAvailability({ availabilities: [] })
    await team.mwacGetChats()
    expect(requests).toEqual([
      `GET ${path}/teams`,
      `GET ${path}/teams/member?view=default`,
      `PUT ${path}/teams/1`,
      `PUT ${path}/teams/rebuild`,
      `GET ${comments}?page=1&commentable_signature=MTJ+fkE=`,
      `GET ${comments}/3`,
      `POST ${comments}/3`,
      `POST ${path}/members/settings/appointment-availabilities`,
      `GET ${whatsapp}/chats`,
    ])
    // `sent` runs parallel to `requests`, so index 3 is the rebuild and index 6 the comment
    // update, which goes out as a form by POST.
    expect(sent[3].data).toMatchObject({ id: 'rebuild', tree: [{ id: 1 }] })
    expect(sent[6].data).toBeInstanceOf(FormData)
    // The PUT with the name New got no team back, and the list still holds the name that was
    // loaded.
    expect(team.teams.data).toEqual([{ id: 1, name: 'Old' }])
  })

  it('deletes a comment of its thread, once that is confirmed', async () => {
    const { requests } = fakeServer()
    // Not awaited yet, because the promise stays open until the dialog is accepted on the next
    // line. Awaiting it here would block the test.
    const deleting = useTeamStore().deleteMemberComment(3, 'abc')
    useDialogsStore().items[0].accept!()
    await deleting
    expect(requests).toEqual([`DELETE ${path}/comments/abc/3`])
  })

  it('asks for the WhatsApp channel until it has one', async () => {
    const { requests } = fakeServer({
      [`GET ${path}/members/whatsapp-channel`]: { data: { state: 'connected' } },
      [`POST ${path}/members/whatsapp-channel/init`]: { data: { state: 'init' } },
    })
    const team = useTeamStore()
    await team.getMemberWhatsappChannel()
    // The second call is answered from what the store holds, so the count stays at one.
    expect((await team.getMemberWhatsappChannel())?.data).toEqual({ state: 'connected' })
    expect(requests).toHaveLength(1)
    expect(await team.initMemberWhatsappChannel()).toEqual({ state: 'init' })
    // After `init` the channel is asked for again: one GET, one POST and this GET make three
    // requests.
    await team.getMemberWhatsappChannel()
    expect(requests).toHaveLength(3)
  })
})

// Scores rise in steps of 25, and 75 still counts as weak. 'Ab1!' gets there with four characters,
// and one space lifts 'Abcdefg1' from 75 to 100. The last row mixes Arabic and accented letters.
test.each([
  ['', 0, 'bad'],
  ['abcdefgh', 25, 'bad'],
  ['Abcdefg1', 75, 'weak'],
  ['Ab1!', 75, 'weak'],
  ['Abcdefg 1', 100, 'good'],
  ['كلمة-سر-Aé1', 100, 'good'],
])('the password "%s" scores %i', (password, score, level) => {
  expect(passwordStrength(password)).toMatchObject({ score, level })
})

/**
 * The subscription covers common and crm but not pms, which the tests below rely on. Fields of
 * `member` win over the default id.
 */
const logIn = (member: object) => {
  useAuthStore().member = { id: 1, ...member }
  useTenantStore().subscription = { apps: [{ key: 'common' }, { key: 'crm' }] }
}
const switches = (root: HTMLElement) => [...root.querySelectorAll<HTMLElement>('[role=switch]')]
/**
 * The exclamation mark only quiets the type checker. The result is undefined when no switch has
 * this label, and a test below expects just that.
 */
const labelled = (root: HTMLElement, text: string) =>
  switches(root).find(control => control.getAttribute('aria-label') === text)!

describe('apps and permissions', () => {
  // The second right depends on the first. The labels carry the prefix 'shared.', which is cut off
  // to get the keys as they are stored.
  const chain = ['shared.team_view_other_members', 'shared.team_create_other_members']
  const [first, later] = chain.map(key => key.slice('shared.'.length))
  // `openApp` belongs to a module and outlives a mounted component, so a test would otherwise
  // start with the app that the last one left open.
  beforeEach(() => {
    fakeServer()
    openApp.value = 'common'
  })

  // Plays the parent of the list: each update is recorded and then handed back as a prop, so that
  // the next click builds on it. `before` is a deep copy, which lets `unchanged` notice a change
  // made inside the given objects or the registry.
  const edit = async (permissions: Record<string, string[]>, member: object = { is_owner: true }) => {
    const emitted: any[] = []
    const given = { apps: ['common'], permissions }
    const before = copyOf({ given, appRegistry })
    const { root, props } = mount(MemberPermissionListGroups, {
      ...given,
      'onUpdate:apps': (apps: string[]) => (emitted.push(apps), (props.apps = apps)),
      'onUpdate:permissions': (keys: object) => (emitted.push(keys), (props.permissions = keys)),
    })
    logIn(member)
    await settle()
    const click = async (label: string) => (labelled(root, label).click(), await settle())
    const unchanged = () => expect({ given, appRegistry }).toEqual(before)
    return { root, emitted, click, unchanged }
  }

  it('tells every change and changes nothing that it was given', async () => {
    const { emitted, click, unchanged } = await edit({ common: [], pms: ['pms_invoices_view'] })
    // Four clicks give three events. The dependent right does nothing while the first is missing,
    // and taking the first away removes both. The pms right does not appear in what is emitted,
    // since pms is not among the member's apps.
    await click(chain[1])
    await click(chain[0])
    await click(chain[1])
    await click(chain[0])
    expect(emitted).toEqual([{ common: [first] }, { common: [first, later] }, { common: [] }])
    // Switching the app off emits the apps and then the permissions, and switching it on does so
    // again, with an empty list instead of the former rights.
    await click('apps.common')
    await click('apps.common')
    expect(emitted.slice(3)).toEqual([[], {}, ['common'], { common: [] }])
    unchanged()
  })

  it('offers a right of another app to members without that one, and else shows it until it is taken away', async () => {
    const label = 'shared.crm_delete_templates'
    const { root, emitted, click } = await edit({ common: ['crm_delete_templates'] })
    // Gives the member crm as well. `openApp` is then set back, because the switch in question is
    // looked for in the group of common.
    await click('crm.app_name')
    openApp.value = 'common'
    await settle()
    await click(label)
    expect(emitted.at(-1)).toMatchObject({ common: [] })
    // With crm switched on, the right is no longer offered under common once it has been taken
    // away.
    expect(labelled(root, label)).toBeUndefined()
    await click('crm.app_name')
    openApp.value = 'common'
    await settle()
    expect(labelled(root, label)).toBeDefined()
    // Even without crm in the subscription, the right can still be given under common.
    useTenantStore().subscription = { apps: [{ key: 'common' }] }
    await settle()
    expect(labelled(root, label)).toBeDefined()
  })

  it('gives a right only with the one that opens its page, and takes both away together', async () => {
    const { emitted, click } = await edit({ common: [] })
    await click('shared.common_create_filters')
    expect(emitted).toEqual([])
    // The clicks must run one after another, since each depends on the props that the one before
    // has updated.
    for (const key of ['admin', 'common_create_filters', 'admin']) await click(`shared.${key}`)
    expect(emitted).toEqual([{ common: ['admin'] }, { common: ['admin', 'common_create_filters'] }, { common: [] }])
  })

  it('lets nobody switch what he lacks', async () => {
    // This member is no owner and holds just the first right. He cannot switch even that one off,
    // because the dependent right, which he lacks, would go with it.
    const rights = { apps: ['common'], permissions: { common: [first] } }
    const { root, emitted, click } = await edit({ common: [first, later] }, rights)
    for (const label of ['apps.common', 'crm.app_name', ...chain, 'shared.superAdmin']) await click(label)
    expect(emitted).toEqual([])
    expect(switches(root).some(control => control.getAttribute('aria-disabled') === 'false')).toBe(false)
  })
})

describe('forms', () => {
  const mixin = { install: installMixin }
  const submit = async (root: HTMLElement) => {
    root.querySelector('form')!.dispatchEvent(new Event('submit', { bubbles: true, cancelable: true }))
    await settle()
  }

  it('saves a member as shown, without a touch to his row, and begins the next one blank', async () => {
    const { sent, replies } = fakeServer()
    // A function, since `sent` keeps growing. It leaves out loading requests and those to other
    // addresses.
    const toTeam = () => sent.filter(({ url, method }) => method !== 'GET' && url.includes('modules/team/members'))
    let form!: { setMember(id?: number): Promise<void> }
    const { root } = mount(MemberForm, { ref: (shown: any) => (form = shown) }, {}, mixin)
    logIn({ is_owner: true })
    const rights = { apps: ['crm'], permissions: { crm: ['crm_view_reports'] } }
    const row = { id: 5, title: 'Buyer', user: { id: 9, name: 'Huda' }, filters: [{ id: 2 }], ...rights }
    const team = useTeamStore()
    // The store and the server get separate copies, so `row` stays a clean reference if the form
    // changes either of them.
    team.members.data = [copyOf(row)] as any
    replies['GET modules/team/members/5'] = { data: copyOf(row) }
    await form.setMember(5)
    await settle()
    root.querySelectorAll<HTMLElement>('.n-tabs-tab')[1].click()
    openApp.value = 'crm'
    await settle()
    labelled(root, 'crm.crm_view_others_reports').click()
    await settle()
    // The click has changed the form but not the row in the list, which must stay as it is until
    // the member is saved.
    expect(team.members.data).toEqual([row])
    await submit(root)
    expect(toTeam().map(({ method }) => method)).toEqual(['PUT'])
    const permissions = { crm: ['crm_view_reports', 'crm_view_others_reports'] }
    // Only the id and the changed permissions go out; title, filters and apps are left out because
    // they are as loaded.
    expect(JSON.parse(JSON.stringify(toTeam()[0].data))).toEqual({ id: 5, permissions })

    // Without an id the form is emptied, and submitting it sends nothing more to the members.
    await form.setMember()
    await submit(root)
    expect(toTeam()).toHaveLength(1)
  })

  it('keeps no password of an account that was saved', async () => {
    const { sent } = fakeServer({ 'POST modules/common/resources/users': { data: { id: 4 } } })
    const { root } = mount(UserContentForm, {}, {}, mixin)
    const fill = async (values: string[]) => {
      for (const [index, input] of [...root.querySelectorAll('input')].entries()) {
        // Setting the value from code fires no event, so the form learns of it only through the
        // one dispatched next.
        input.value = values[index]
        input.dispatchEvent(new Event('input'))
      }
      await settle()
    }
    // The slice leaves 'short1A', seven characters. It has both cases and a digit, yet nothing may
    // be sent.
    await fill(['Huda', 'Salem', 'huda@example.com', '0100', 'short1A!'.slice(0, 7)])
    await submit(root)
    expect(sent).toEqual([])
    await fill(['Huda', 'Salem', 'huda@example.com', '0100', 'Long-enough-1'])
    await submit(root)
    expect(sent[0].data).toMatchObject({ first_name: 'Huda', password: 'Long-enough-1' })
    expect([...root.querySelectorAll('input')].map(({ value }) => value)).toEqual(['', '', '', '', ''])
  })
})
