/*
 * Runs the team module through its HTTP routes, as the owner, as members with chosen keys and as a
 * visitor, and checks statuses and returned data. Most tests start from `setUp`, which builds a
 * company and adds helpers for accounts, members and the last mail. The steps within a test share
 * one database, so later expectations rest on earlier writes and their order matters. Refusals are
 * mostly paired with a similar request that succeeds, which shows that the rule, and not a broken
 * request, caused the refusal.
 */
import { modelClass } from '@contract/models'
import { desc, sql } from 'drizzle-orm'
import { describe, expect, test } from 'vitest'
import writeExcelFile from 'write-excel-file/node'
import { outbox } from '../../core/outbox'
import { salesTeam } from '../../testing/crm'
import { company } from '../../testing/suite'
import { users } from '../auth/tables'
import { customers } from '../customers/tables'
import { led } from './access'
import { members, type TeamView } from './tables'

const at = (path: string) => `modules/team/${path}`
const accounts = 'modules/common/resources/users'
const phone = { 'mobile-session': 'true' }
const names = (rows: { name: string }[]) => rows.map(({ name }) => name)

const setUp = async () => {
  const here = await company()
  const { owner, database, tenant } = here
  const account = async (first_name: string, email = `${first_name.toLowerCase()}@staff.example`) => {
    const [user] = await database.tenant(tenant.id, db => db.insert(users).values({ first_name, email }).returning())
    return user.id
  }
  /** The owner adds a member with these values. */
  const hire = async (first_name: string, more: object = {}) =>
    (await owner.post(at('members'), { user_id: await account(first_name), ...more })).body.data
  // Reads just the newest outbox row, so call it right after the step whose mail is meant. `token`
  // is undefined when there is no mail or its body holds no reset link.
  const lastMail = async () => {
    const [mail] = await database.tenant(tenant.id, db => db.select().from(outbox).orderBy(desc(outbox.id)).limit(1))
    return { to: mail?.to, token: /password-reset\/([\w-]+)/.exec(mail?.body ?? '')?.[1] }
  }
  return { ...here, account, hire, lastMail }
}

describe('members', () => {
  test('who is invited chooses a password, has thereby accepted, and logs in with the rights given', async () => {
    const { owner, visitor, hire, lastMail } = await setUp()
    const rights = { apps: ['crm'], permissions: { crm: ['crm_view_reports'] } }
    const member = await hire('Nour', { title: 'Sales', ...rights })
    // The invitation goes to the address of the user's account, though `hire` never passed one,
    // and it stays unaccepted until a password is set.
    expect(member).toMatchObject({ invite_email: 'nour@staff.example', accepted_invite_at: null, ...rights })
    const { to, token } = await lastMail()
    expect(to).toBe('nour@staff.example')

    const password = 'Felucca-2026'
    // The invitation carries an ordinary password-reset token, so redeeming it both sets the
    // password and fills `accepted_invite_at`.
    expect((await visitor.post('auth/password-reset', { token, password }, phone)).status).toBe(200)
    expect((await owner.get(at(`members/${member.id}`))).body.data.accepted_invite_at).toBeTruthy()
    const login = await visitor.post('auth/login', { email: to, password }, phone)
    expect(login.status).toBe(200)

    await hire('Ali', { skip_invite: true })
    // With `skip_invite` the newest mail must not be one to Ali.
    expect((await lastMail()).to).not.toBe('ali@staff.example')
  })

  test('whoever is disabled is logged out, and still is when he is enabled again', async () => {
    const { owner, member } = await setUp()
    // There are two switches: one on the member, reached by his id, and one on his user account,
    // reached by `user_id`. Both must end the session.
    for (const [path, field, id] of [
      ['modules/team/members', 'activated', 'id'],
      ['modules/common/resources/users', 'active', 'user_id'],
    ] as const) {
      // Each round needs a fresh member, because the session of the former one is dead by then.
      const clerk = await member()
      const seen = []
      // The first `true` proves that saving the field does not itself end a session. After `false`
      // the session answers 401, and the last `true` must not revive it: a new login is needed.
      for (const value of [true, false, true]) {
        await owner.put(`${path}/${clerk[id]}`, { [field]: value })
        seen.push((await clerk.get('auth/user')).status)
      }
      expect(seen).toEqual([200, 401, 401])
    }
  })

  test('nobody gives or takes what he lacks, whichever way he tries', async () => {
    const { owner, member, hire } = await setUp()
    const manager = await member({
      apps: ['crm'],
      keys: ['team_update_other_members', 'team_update_permission_sets', 'team_delete_other_members'],
    })
    // These are the manager's own three keys, so the first try below goes too far by `superAdmin`
    // alone.
    const own = { common: ['team_update_other_members', 'team_update_permission_sets', 'team_delete_other_members'] }
    const strong = { apps: ['crm', 'pms'], permissions: { common: ['superAdmin'] } }
    const { id: set } = (await owner.post(at('permission-sets'), { name: 'Chiefs', ...strong })).body.data
    const { id: bySet } = await hire('Chief', { permission_set_id: set })
    const { id: chief, user_id } = await hire('Vice', strong)
    const { id: clerk } = await hire('Clerk', { apps: ['crm'] })

    // The first three tries raise the manager himself: by a key, by an app and by a permission
    // set. The fourth gives the clerk an app which the manager lacks. The next three take rights
    // from people who have more than he does, directly or through their set, and the last touches
    // the owner.
    const refused: [string, object][] = [
      [`members/${manager.id}`, { permissions: { common: [...own.common, 'superAdmin'] } }],
      [`members/${manager.id}`, { apps: ['crm', 'pms'] }],
      [`members/${manager.id}/permission_set_id`, { value: set }],
      [`members/${clerk}/apps`, { value: ['crm', 'pms'] }],
      [`members/${chief}`, { permissions: {} }],
      [`members/${bySet}`, { permission_set_id: null }],
      [`permission-sets/${set}`, { permissions: {} }],
      [`members/${owner.id}`, { title: 'Guest' }],
    ]
    // The path is compared along with the status, so that a failure names the try that went
    // through.
    for (const [path, body] of refused) expect([path, (await manager.put(at(path), body)).status]).toEqual([path, 403])
    // A new password, or an address to which a reset mail could go, would let the manager log in
    // as the stronger member. A phone number does not, so that change is let through.
    expect((await manager.put(`${accounts}/${user_id}`, { password: 'Taken-over-1' })).status).toBe(403)
    expect((await manager.put(`${accounts}/${user_id}`, { email: 'me@example.com' })).status).toBe(403)
    expect((await manager.put(`${accounts}/${user_id}`, { phone_number: '123' })).status).toBe(200)

    // Taking away an app and giving a key he holds himself are both within the manager's rights.
    // `is_owner` is ignored rather than refused: the request succeeds and the flag stays false.
    const allowed = { title: 'Clerk', apps: [], permissions: { common: ['team_update_other_members'] }, is_owner: true }
    expect((await manager.put(at(`members/${clerk}`), allowed)).body.data).toMatchObject({ apps: [], is_owner: false })
    // The owner cannot disable or delete even himself.
    expect((await owner.put(at(`members/${owner.id}/activated`), { value: false })).status).toBe(403)
    for (const caller of [manager, owner]) expect((await caller.delete(at(`members/${owner.id}`))).status).toBe(403)
  })

  test('no rights lie in wait under a permission set, for the day when it is deleted', async () => {
    const { owner, member } = await setUp()
    // `superAdmin` is given to the member directly, before he is put under a set that grants much
    // less.
    const demoted = await member({ keys: ['superAdmin'] })
    const modest = { name: 'Modest', permissions: { common: ['team_delete_permission_sets'] } }
    const { id: set } = (await owner.post(at('permission-sets'), modest)).body.data
    await owner.put(at(`members/${demoted.id}`), { permission_set_id: set })
    // He may delete the set thanks to the very key it grants him. His `permission_set_id` then
    // becomes null, and a `superAdmin` left in his own row would come into force again.
    await demoted.delete(at(`permission-sets/${set}`))
    expect(JSON.stringify((await demoted.get('auth/user')).body)).not.toContain('superAdmin')
  })

  test('nobody shuts out, lets in or deletes somebody whose rights he lacks, and the owner is never shut out', async () => {
    const { owner, member, hire } = await setUp()
    const manager = await member({ keys: ['team_update_other_members', 'team_delete_other_members'] })
    const { id, user_id } = await hire('Vice', { permissions: { common: ['superAdmin'] } })
    // The same rule must hold on the member's switch and on that of his account. The owner
    // disables Vice in between, so that the manager's `true` is tried on somebody who really is
    // shut out.
    for (const path of [at(`members/${id}/activated`), `${accounts}/${user_id}/active`]) {
      expect([path, (await manager.put(path, { value: false })).status]).toEqual([path, 403])
      await owner.put(path, { value: false })
      expect([path, (await manager.put(path, { value: true })).status]).toEqual([path, 403])
    }
    expect((await manager.delete(at(`members/${id}`))).status).toBe(403)
    expect((await manager.post(at(`members/${id}/hand-over`), { member_id: manager.id })).status).toBe(403)
    // Vice is still disabled after the loop. The owner does not lack the right to hand over, so
    // the answer is 422 and not 403.
    expect((await owner.post(at(`members/${manager.id}/hand-over`), { member_id: id })).status).toBe(422)
    // A title grants nothing, so it may be changed even on somebody with stronger rights.
    expect((await manager.put(at(`members/${id}`), { title: 'Deputy' })).status).toBe(200)
    expect((await owner.put(`${accounts}/${owner.user_id}`, { active: false })).status).toBe(403)
  })

  test('a form that was open gives nobody back what was taken from him meanwhile', async () => {
    const { owner, member, hire } = await setUp()
    const manager = await member({ keys: ['team_update_other_members', 'common_create_customers'] })
    // The manager holds this key too. Sending it back is thus within his rights, and a refusal
    // below comes from the outdated form (409), not from lacking rights (403).
    const { id } = await hire('Clerk', { permissions: { common: ['common_create_customers'] } })
    const path = at(`members/${id}`)
    const { id: filter_id } = (await owner.post('modules/common/resources/filters', { name: 'Cairo' })).body.data
    const taken = [{ title: 'Clerk' }, { activated: false }, { permissions: {} }, { filter_ids: [filter_id] }]
    const saved = []
    // Each round reads the form as the manager, lets the owner change the member, and then saves
    // the form with the version read before. A changed title does not make the version outdated,
    // so the first save passes. Changes to `activated`, permissions or filters do, and those three
    // saves get 409.
    for (const change of taken) {
      const { version, permissions, activated } = (await manager.get(path)).body.data
      await owner.put(path, change)
      saved.push((await manager.put(path, { version, title: 'Head', permissions, activated, filter_ids: [] })).status)
    }
    expect(saved).toEqual([200, 409, 409, 409])
    // The owner's changes have survived the refused saves.
    expect((await owner.get(path)).body.data).toMatchObject({ activated: false, permissions: {} })
    expect((await (await member()).get(path)).body.data).not.toHaveProperty('version')
  })

  test("a customer's login is neither taken over nor made a member's", async () => {
    const { member, account, database, tenant } = await setUp()
    const manager = await member({ keys: ['team_create_other_members', 'team_update_other_members'] })
    const user_id = await account('Buyer')
    // A row in `customers` that points to the user is what makes this login a customer's.
    await database.tenant(tenant.id, db =>
      db.insert(customers).values({ company_name: 'Delta', country_code: 'EG', referral: 'other', user_id }),
    )
    // The key to update other members does not reach a customer's account.
    expect((await manager.put(`${accounts}/${user_id}`, { password: 'Taken-over-1' })).status).toBe(403)
    expect((await manager.post(at('members'), { user_id })).body.errors).toHaveProperty('user_id')
  })

  test('a member whose country nobody has chosen lives in that of the company', async () => {
    const { owner } = await setUp()
    await owner.post('modules/settings', { group: 'general', key: 'app_country_code', value: 'OM' })
    const add = async (email: string, more = {}) =>
      (await owner.post(accounts, { first_name: 'Salim', email, ...more })).body.data.country_code
    // The first user falls back to the company's setting, OM; the second names IN, and the
    // explicit value wins.
    expect([await add('a@staff.example'), await add('b@staff.example', { country_code: 'IN' })]).toEqual(['OM', 'IN'])
  })

  test('an invitation that went to a wrong address is void once the address is mended', async () => {
    const { owner, visitor, hire, lastMail } = await setUp()
    const { user_id } = await hire('Nuor')
    // Must be read before the address is changed, since the new invitation then becomes the newest
    // mail.
    const astray = await lastMail()
    await owner.put(`${accounts}/${user_id}`, { email: 'nour@staff.example' })
    const { to, token } = await lastMail()
    expect(to).toBe('nour@staff.example')
    const accept = (token?: string) => visitor.post('auth/password-reset', { token, password: 'Felucca-2026' }, phone)
    // The stray token is tried first, while nobody has accepted yet. Its 422 therefore cannot come
    // from an invitation that was already used.
    expect([(await accept(astray.token)).status, (await accept(token)).status]).toEqual([422, 200])
  })

  test('a member who was deleted is gone from the list, and comes back without former rights', async () => {
    const { owner, member, hire } = await setUp()
    const { id, user_id } = await hire('Huda', { apps: ['crm'], title: 'Accountant' })
    const [seated] = (await owner.post(at('teams'), { name: 'Board', member_ids: [id] })).body.data.members
    // Members nested in a team come without permissions, and their users without an address.
    expect([seated.id, seated.permissions, seated.user.email]).toEqual([id, undefined, undefined])
    await owner.delete(at(`members/${id}`))
    // Only the owner is left in the list.
    expect((await owner.get(at('members'))).body.total).toBe(1)
    // Somebody without her rights could otherwise give her a new password and then log in as her.
    const manager = await member({ keys: ['team_create_other_members'] })
    expect((await manager.post(at('members'), { user_id })).status).toBe(403)
    // The same id comes back because `user_id` is unique: the old row is revived, not doubled.
    // Apps and title are emptied, and she is invited anew.
    const { data } = (await owner.post(at('members'), { user_id })).body
    expect(data).toMatchObject({ id, apps: [], title: null, deleted_at: null, invite_email: 'huda@staff.example' })
    // Her seat in the team does not return with her, or she would regain her place among the
    // leaders and the led.
    expect((await owner.get(at('teams'))).body.data[0].members).toEqual([])
    // Once she is a member again, adding her a second time is an error on the field.
    expect((await owner.post(at('members'), { user_id })).body.errors).toHaveProperty('user_id')
  })

  test('lists are narrowed by what pickers ask for', async () => {
    const { owner, member, hire, account } = await setUp()
    const branch = async (name: string) =>
      (await owner.post('modules/common/resources/branches', { name })).body.data.id as number
    const [cairo, giza] = [await branch('Cairo'), await branch('Giza')]
    const { id: set } = (await owner.post(at('permission-sets'), { name: 'HR', apps: ['human-resources'] })).body.data
    const caller = await member({ email: 'caller@staff.example' })
    const sara = await hire('Sara', { title: 'Sales lead', permission_set_id: set, apps: ['crm'], branch_id: cairo })
    const omar = await hire('Omar', { permissions: { pos: ['pos_access_dms'] }, branch_id: giza })
    // `more` is spread last in `hire`, so this `user_id` replaces that of the account which `hire`
    // makes itself.
    await hire('Odd', { permissions: false, user_id: await account('Odd', 'odd@example.com'), branch_id: giza })
    const top = (await owner.post(at('teams'), { name: 'Top', member_ids: [caller.id] })).body.data
    await owner.post(at('teams'), { name: 'Below', parent_team_id: top.id, member_ids: [sara.id] })

    // The caller and the owner are both called Mona Adel. The caller sits in "Top", above Sara, so
    // `only_leading` yields Sara and himself, and `self_select=false` drops him; the Mona Adel who
    // remains for `feature_keys[]` is the owner. Sara is absent for `app_keys=crm` although she
    // was hired with that app, because the apps of her permission set replace her own. Filtering
    // by Cairo also keeps the two members who have no branch.
    const cases: [string, string[]][] = [
      ['search=sara%20lead', ['Sara']],
      ['only_leading=true', ['Sara', 'Mona Adel']],
      ['only_leading=true&self_select=false', ['Sara']],
      ['feature_keys[]=human-resources&self_select=false', ['Sara', 'Mona Adel']],
      ['app_keys=crm', ['Mona Adel']],
      ['permissions[]=pos_access_dms', ['Omar', 'Mona Adel']],
      [`branch=${cairo}`, ['Sara', 'Mona Adel', 'Mona Adel']],
      ['no_relations[]=branch', ['Mona Adel', 'Mona Adel']],
      ['relations[]=permission_set', ['Sara']],
    ]
    for (const [query, expected] of cases) {
      // The branch header names Giza throughout, yet Sara of Cairo is found: the header does not
      // narrow this list.
      const { body } = await caller.get(at(`members?${query}`), { 'client-branch-id': String(giza) })
      expect([query, names(body.data)]).toEqual([query, expected])
    }
    expect(omar.branch.name).toBe('Giza')

    // Only those who manage members may see what a colleague is allowed to do.
    const rights = ['permissions', 'apps', 'permission_set']
    // Lists which of the guarded fields come filled for this viewer. An ordinary colleague must
    // get none of them, the keeper all four.
    const told = async (by: typeof caller) => {
      const { data } = (await by.get(at(`members/${sara.id}`))).body
      return [...rights.filter(name => data[name]), ...(data.user.email ? ['email'] : [])]
    }
    const keeper = await member({ apps: ['common'], keys: ['team_view_other_members'] })
    expect([await told(caller), await told(keeper)]).toEqual([[], [...rights, 'email']])
    // Nor does a search tell it.
    for (const query of ['permissions=superAdmin', 'email=omar', 'phone_number=0100'])
      expect([
        query,
        (await caller.get(at(`members?${query}`))).status,
        (await keeper.get(at(`members?${query}`))).status,
      ]).toEqual([query, 403, 200])
    // Unlike the filters above, a free search is not refused. It just finds nobody by address for
    // a caller who may not see addresses.
    const found = async (by: typeof caller) => names((await by.get(at('members?search=omar@staff'))).body.data)
    expect([await found(caller), await found(keeper)]).toEqual([[], ['Omar']])
  })

  test('an import invites everybody, or nobody when a row is wrong', async () => {
    const { owner, lastMail } = await setUp()
    // Builds a workbook in memory with the heading as its first row, so the first member stands in
    // row 2.
    const send = async (...rows: string[][]) => {
      const heading = ['First Name', 'Last Name', 'Email', 'Phone Number', 'Job Title']
      const form = new FormData()
      const file = new Uint8Array(await writeExcelFile([heading, ...rows]).toBuffer())
      form.set('file', new File([file], 'members.xlsx'))
      return owner.post(at('members/import'), form)
    }
    const good = ['Salma', 'Aziz', 'salma@staff.example', '0100', 'Buyer']
    // Row 2 is right. Row 3 lacks a first name and has a malformed address, row 4 repeats the
    // address of row 2, and row 5 uses the owner's, which is taken.
    const wrong = await send(good, ['', 'X', 'x', '', ''], [...good], ['Me', '', owner.email, '', ''])
    expect(Object.keys(wrong.body.errors)).toEqual(['row_3', 'row_4', 'row_5'])
    // Still only the owner: the right row was not saved either. Sent alone, the same row passes
    // next.
    expect((await owner.get(at('members'))).body.total).toBe(1)
    expect((await send(good)).status).toBe(200)
    expect((await owner.get(at('members'))).body.data[0]).toMatchObject({ name: 'Salma Aziz', title: 'Buyer' })
    expect((await lastMail()).to).toBe('salma@staff.example')
  })
})

test('a leader keeps the customers of a colleague who has left, also once the team is saved anew', async () => {
  const { owner, mona, karim, sara, customer } = await salesTeam()
  const id = await customer('Oasis', karim)
  await owner.delete(at(`members/${karim.id}`))
  const [{ children }] = (await owner.get(at('teams'))).body.data
  // `member_ids` names only Sara, as a page would that no longer shows Karim. Saving must not cut
  // his hidden tie to the team, or Mona would lose sight of his customer.
  const saved = await owner.put(at(`teams/${children[0].id}`), { name: 'Field', member_ids: [sara.id] })
  expect(saved.body.data.members).toMatchObject([{ id: sara.id }])
  expect((await mona.get('modules/common/resources/customers')).body.data).toMatchObject([{ id }])
})

test('teams keep their order and nesting, lose no branch, and never hang below themselves', async () => {
  const { owner, member } = await setUp()
  const worker = await member()
  const add = async (name: string, more: object = {}) =>
    (await owner.post(at('teams'), { name, ...more })).body.data.id as number
  const company = await add('Company')
  const sales = await add('Sales', { parent_team_id: company, member_ids: [worker.id] })
  const field = await add('Field', { parent_team_id: sales })
  const hr = await add('People', { view: 'hr' })
  // Turns each node into its name, its depth and then its children, so that one comparison covers
  // order, nesting and depth.
  const shape = (nodes: any[]): any[] => nodes.map(({ name, depth, children }) => [name, depth, ...shape(children)])
  const tree = async () => shape((await owner.get(at('teams'))).body.data)

  expect(await tree()).toEqual([
    ['Company', 0, ['Sales', 1, ['Field', 2]]],
    ['People', 0],
  ])
  // "Field" lies below "Sales", which lies below "Company", so this move would close a circle.
  expect((await owner.put(at(`teams/${company}`), { parent_team_id: field })).status).toBe(422)
  expect(names((await worker.get(at('teams/member'))).body.data)).toEqual(['Sales'])
  // The owner gets "People" although he was never put into it.
  expect(names((await owner.get(at('teams/member?view=hr'))).body.data)).toEqual(['People'])

  const node = (id: number, ...children: object[]) => ({ id, children })
  // "Sales" appears both below "Field" and as a root. A team can have only one parent, so the
  // whole tree is refused.
  const twice = [node(field, node(sales)), node(sales)]
  expect((await owner.put(at('teams/rebuild'), { id: 'rebuild', tree: twice })).status).toBe(422)
  const unnamed = { name: '', children: [node(sales)] }
  const deletedMeanwhile = node(999_999, node(company))
  // A node without an id is a new team, so "New" is created. The unnamed one is dropped and its
  // child "Sales" moves up to "Field"; likewise "Company" becomes a root, as its parent does not
  // exist. "People" is not sent at all and must still be kept, after the others.
  const wanted = [node(field, { name: 'New', members: [{ id: worker.id }] }, unnamed), deletedMeanwhile]
  await owner.put(at('teams/rebuild'), { id: 'rebuild', tree: wanted })
  expect(await tree()).toEqual([
    ['Field', 0, ['New', 1], ['Sales', 1]],
    ['Company', 0],
    ['People', 0],
  ])
  // The page was opened while "Sales" was still below the company.
  const outdated = [node(company, { id: sales, parent_id: company }), node(field)]
  // `parent_id` tells where the sender believes "Sales" to be. It now hangs below "Field", so the
  // tree is answered as stale.
  expect((await owner.put(at('teams/rebuild'), { tree: outdated })).body).toMatchObject({ stale: true })
  // The children of the deleted team take its place at the front. That "Sales" is among the roots
  // also shows that the stale tree was not applied, for it would now be below "Company".
  await owner.delete(at(`teams/${field}`))
  expect((await tree()).map(([name]) => name)).toEqual(['New', 'Sales', 'Company', 'People'])
  expect((await worker.put(at(`teams/${hr}`), { name: 'Mine' })).status).toBe(403)
})

test('nobody gives himself people to lead whom he does not lead, but for the owner and admins', async () => {
  const { owner, member } = await setUp()
  const arranging = ['team_create_teams', 'team_update_teams', 'team_delete_teams'] as const
  // The clerk may arrange teams but will lead only Sara: he sits in "Office", she in "Below" under
  // it. The boss sits in "Sales", beside "Office", and must stay out of his reach.
  const [clerk, boss, sara] = [await member({ keys: [...arranging] }), await member(), await member()]
  const team = async (name: string, members: { id: number }[], parent_team_id?: number, by = owner) =>
    by.post(at('teams'), { name, parent_team_id, member_ids: members.map(({ id }) => id) })
  const top = (await team('Top', [])).body.data.id
  const office = (await team('Office', [clerk], top)).body.data.id
  const below = (await team('Below', [sara], office)).body.data.id
  const sales = (await team('Sales', [boss], top)).body.data.id

  // Only the renaming leaves the clerk's people as they are. The others would bring the boss under
  // him: by moving "Sales", by seating the clerk in "Top", by seating the boss in "Below", or by
  // rebuilding the tree.
  const tries: [string, object][] = [
    [`teams/${below}`, { name: 'Renamed' }],
    [`teams/${sales}`, { parent_team_id: office }],
    [`teams/${top}`, { member_ids: [clerk.id] }],
    [`teams/${below}`, { member_ids: [sara.id, boss.id] }],
    ['teams/rebuild', { tree: [{ id: office, children: [{ id: top, children: [{ id: sales }] }, { id: below }] }] }],
  ]
  const statuses = async (by: typeof clerk) => {
    const found = []
    // The tries run one after another, since each works on the teams as the former left them.
    for (const [path, body] of tries) found.push((await by.put(at(path), body)).status)
    return found
  }
  expect((await team('Mine', [boss], office, clerk)).status).toBe(403)
  // Sara is already led by the clerk, so a new team with her gives him nobody new.
  expect((await team('Mine', [sara], office, clerk)).status).toBe(200)
  expect(await statuses(clerk)).toEqual([200, 403, 403, 403, 403])
  expect(await statuses(await member({ keys: [...arranging, 'admin'] }))).toEqual([200, 200, 200, 200, 200])
})

test('nobody chooses who stands above him, and approves what he asks for', async () => {
  const { owner, member } = await setUp()
  const [clerk, boss, second] = [await member({ keys: ['team_update_teams'] }), await member(), await member()]
  const team = async (name: string, members: { id: number }[], parent_team_id?: number) =>
    (await owner.post(at('teams'), { name, view: 'hr', parent_team_id, member_ids: members.map(({ id }) => id) })).body
      .data.id as number
  // The boss stands above the clerk through "Board" and "Office". "Mine" stands apart with the
  // second member, who must not get above the clerk by the clerk's own doing.
  const top = await team('Board', [boss])
  const office = await team('Office', [clerk], top)
  const mine = await team('Mine', [second])
  const move = async (by: typeof clerk, id: number, values: object) => (await by.put(at(`teams/${id}`), values)).status
  // Each try would put the second member above the clerk: by a seat in "Board", by moving the
  // clerk's team below "Mine", or by moving the top itself there.
  const tries: [number, object][] = [
    [top, { member_ids: [second.id] }],
    [office, { parent_team_id: mine }],
    [top, { parent_team_id: mine }],
  ]
  for (const [id, values] of tries) expect(await move(clerk, id, values)).toBe(403)
  // Moving "Mine" below the top changes nobody above the clerk, so he may do it. The owner may do
  // even what the clerk was refused.
  expect([await move(clerk, mine, { parent_team_id: top }), await move(owner, ...tries[0])]).toEqual([200, 200])
})

test('whom somebody leads in the structure of HR, he leads in HR alone', async () => {
  const { owner, member, database, tenant } = await setUp()
  const [boss, sara, omar] = [await member(), await member(), await member()]
  // The boss heads one team in each structure, with a different member below, so a mix-up of the
  // two would show at once.
  for (const [view, below] of [
    ['default', sara],
    ['hr', omar],
  ] as const) {
    const top = (await owner.post(at('teams'), { name: 'Top', view, member_ids: [boss.id] })).body.data
    await owner.post(at('teams'), { name: 'Below', parent_team_id: top.id, member_ids: [below.id] })
  }
  const leads = (view?: TeamView) =>
    database.tenant(tenant.id, async db => {
      // `led` yields SQL for the right side of `in`, so it is tried inside a query and not through
      // a route.
      const found = await db
        .select()
        .from(members)
        .where(sql`id in ${led(boss.id, view)}`)
      // Sorted as numbers, because the expected lists have a fixed order and a plain `sort()`
      // would put 10 before 9.
      return found.map(({ id }) => id).sort((one, other) => one - other)
    })
  // Without a view the default structure counts. The boss is among those he leads.
  expect(await leads()).toEqual([boss.id, sara.id])
  expect(await leads('hr')).toEqual([boss.id, omar.id])
})

test('a private note is there only for those it names and its author', async () => {
  const { owner, member } = await setUp()
  const [author, reader, other] = [await member(), await member(), await member()]
  const note = { title: 'Raise', description: 'From May', is_private: true, member_ids: [reader.id] }
  const { id } = (await author.post(at('notes'), note)).body.data
  expect((await reader.get(at('notes'))).body.data[0]).toMatchObject({ title: 'Raise', members: [{ id: reader.id }] })
  expect((await other.get(at('notes'))).body.total).toBe(0)
  // The answer is 404 and not 403, which would tell an outsider that the note exists.
  expect((await other.delete(at(`notes/${id}`))).status).toBe(404)
  await author.put(at(`notes/${id}`), { description: 'From June' })
  const [audit] = (await owner.get('modules/common/core/audits')).body.data
  // The audit tells which field of a private note was changed, but masks the old and the new text.
  expect([audit.old_values, audit.new_values]).toEqual([{ description: '••••••' }, { description: '••••••' }])
  const { id: gone } = (await author.post(at('notes'), note)).body.data
  await author.delete(at(`notes/${gone}`))
  // Deleting a private note must not leave its title or text in the audits either.
  expect(JSON.stringify((await owner.get('modules/common/core/audits')).body.data)).not.toMatch(/Raise|From/)
  // Once the note is no longer private, it appears for a member whom it does not name.
  await author.put(at(`notes/${id}`), { is_private: false })
  expect((await other.get(at('notes'))).body.total).toBe(1)
})

test('comments: clean markup, tagged members are told, and only the author changes his own', async () => {
  const { owner, member } = await setUp()
  const [author, tagged] = [await member(), await member()]
  // The key of a thread is the base64 form of a record's id and its model, joined by "~~". This
  // one belongs to the owner's member record.
  const thread = at(`comments/${btoa(`${owner.id}~~${modelClass.member}`)}`)
  const form = (fields: Record<string, string>) => {
    const data = new FormData()
    for (const [name, value] of Object.entries(fields)) data.set(name, value)
    return data
  }
  // Empty strings stand for no files and no tags, as form fields carry text and not empty lists.
  const sent = { body: '<p>See &amp; sign<script>x()</script></p>', 'files_ids[]': '', 'tagged_member_ids[]': '' }
  const { data } = (await author.post(thread, form({ ...sent, 'tagged_member_ids[]': String(tagged.id) }))).body
  // The script is dropped along with its content, while the paragraph and the escaped ampersand
  // stay.
  expect(data).toMatchObject({ body: '<p>See &amp; sign</p>', member: { id: author.id }, files: [] })
  // A notification is plain text: the tags are gone and `&amp;` has become a bare ampersand.
  expect((await tagged.get('modules/common/resources/notifications')).body.data).toMatchObject([
    { body: 'Mona Adel: See & sign' },
  ])

  // Neither being tagged nor owning the company lets anybody change or delete another's comment.
  expect((await tagged.post(`${thread}/${data.id}`, form(sent))).status).toBe(403)
  expect((await owner.delete(`${thread}/${data.id}`)).status).toBe(403)
  const changed = await author.post(`${thread}/${data.id}`, form({ ...sent, body: 'Done' }))
  // The edit sent an empty tag field, yet the member tagged before is still there.
  expect(changed.body.data).toMatchObject({ body: 'Done', tagged: [{ id: tagged.id }] })
  const elsewhere = at(`comments/${btoa(`${author.id}~~${modelClass.member}`)}`)
  // The comment exists, but under another record. Its id alone does not open it through a
  // different thread.
  expect((await author.get(`${elsewhere}/${data.id}`)).status).toBe(404)
  expect((await author.get(at(`comments/${btoa(`999~~${modelClass.member}`)}`))).status).toBe(404)
  expect((await author.delete(`${thread}/${data.id}`)).status).toBe(200)
})
