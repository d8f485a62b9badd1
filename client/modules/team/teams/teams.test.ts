/*
 * Checks the functions that turn stored teams into the tree of the chart and back into changes,
 * and then the panel that uses them. The tree tests build teams with `team`, change the nodes in
 * place as the user would, and compare them in the short notation of `shape`. The last test mounts
 * the panel with a server whose first load fails.
 */
import { expect, it } from 'vitest'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { useMessageStore } from '@/core/stores/message'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { everyTeam, newTeam, nodesOf, removeTeam, teamChanges } from './team-tree'
import TeamsPanel from './TeamsPanel.vue'

const path = 'modules/team/teams'

/**
 * Children are copied with their parent's id, so nested calls link each level. The depth stays 0
 * at every level.
 */
const team = (id: number, name: string, ...children: any[]): any => {
  const below = children.map(child => ({ ...child, parent_id: id }))
  return { id, name, view: 'default', depth: 0, parent_id: null, members: [], children: below }
}
/**
 * Writes a tree as names with the children in brackets, such as 'Company(Sales Field)'.
 */
const shape = (nodes: any[]): string =>
  nodes.map(({ name, children }) => name + (children.length ? `(${shape(children)})` : '')).join(' ')

it('a fresh load keeps closed branches and what is being typed', () => {
  const stored = [team(1, 'Company', team(2, 'Sales'), team(3, 'Field'))]
  const shown = nodesOf(stored)
  shown[0].collapsed = true
  // This card has `editing`, so its typed name outlasts the load. The next one has none, and the
  // stored name Field replaces what it shows.
  Object.assign(shown[0].children[0], { editing: { name: 'Sales', members: [] }, name: 'Sales and' })
  Object.assign(shown[0].children[1], { name: 'Typed and saved' })
  const fresh = nodesOf(stored, shown)
  expect([shape(fresh), fresh[0].collapsed]).toEqual(['Company(Sales and Field)', true])
})

it('what hung below a team that goes takes its place', () => {
  const tree = nodesOf([team(1, 'Company', team(2, 'Sales', team(3, 'Field'), team(4, 'Shop')), team(5, 'Stock'))])
  // Field and Shop take the index of Sales, ahead of Stock, and their parent changes from 2 to 1.
  // The array is changed in place, so the next removal works on this result.
  removeTeam(tree, tree[0].children[0])
  expect([shape(tree), everyTeam(tree).map(({ parent_id }) => parent_id)]).toEqual([
    'Company(Field Shop Stock)',
    [null, 1, 1, 1],
  ])
  removeTeam(tree, tree[0])
  expect([shape(tree), tree[0].parent_id]).toEqual(['Field Shop Stock', null])
  expect(newTeam('hr', tree[0])).toMatchObject({ parent_id: 3, view: 'hr' })
})

it('of a card goes out who was added or taken out, over what others have done to its team', () => {
  const people = (...ids: number[]) => ids.map(id => ({ id })) as any[]
  const editing = { name: 'Sales', members: people(1, 2) }
  const card = { ...newTeam('default'), name: 'Sales', members: people(2, 3), editing }
  // Member 1 was taken out in the card, 4 was added by others and stays, and 3 is new, hence 2, 4,
  // 3. The name is the same as before and is left out.
  expect(teamChanges(card, { members: people(1, 2, 4) })).toEqual({ member_ids: [2, 4, 3] })
  // Others have removed 2 meanwhile. It was there when editing began, so it does not count as
  // added and is not brought back.
  expect(teamChanges({ ...card, name: 'Field' }, { members: people(1) })).toEqual({ name: 'Field', member_ids: [3] })
})

it('nothing is sent before the teams have come; a saved card leaves the others as they are', async () => {
  // Read anew at each load, so the same reply first fails and later succeeds.
  let fails = true
  const { sent } = fakeServer({
    [`GET ${path}`]: () => {
      if (fails) throw failure(500)
      return { data: [team(1, 'Company')] }
    },
    [`POST ${path}`]: { data: team(7, 'Sales') },
  })
  const { root } = mount(TeamsPanel, {}, {}, { install: installMixin })
  useAuthStore().member = { id: 1, is_owner: true }
  const settle = () => new Promise(resolve => setTimeout(resolve, 20))
  const press = async (text: string) => {
    const buttons = [...root.querySelectorAll<HTMLElement>('button')]
    // Takes the last match, which is the newest card when several have the same button.
    buttons.findLast(({ textContent, title }) => [textContent!.trim(), title].includes(text))!.click()
    await settle()
  }
  const changes = () => sent.filter(({ method }) => method !== 'GET')
  await settle()
  await press('team.add_root_team')
  await press('team.update_teams_structure')
  expect([changes(), root.querySelectorAll('article').length]).toEqual([[], 0])

  fails = false
  await press('shared.try_again')
  await press('team.add_root_team')
  // Falls on the unsaved card, which has no id yet that a team below it could name as its parent.
  await press('team.add_sub_team')
  expect(useMessageStore().items.map(({ message }) => message)).toEqual(['shared.requires_save_first'])
  await press('team.add_root_team')
  await press('shared.save')
  expect(changes()[0].data).toEqual({ name: '', view: 'default', member_ids: [] })
  // The middle card is still being edited and has no heading. The saved one shows the name from
  // the reply, not the empty one that was sent.
  expect([...root.querySelectorAll('article')].map(card => card.querySelector('h2')?.textContent)).toEqual([
    'Company',
    undefined,
    'Sales',
  ])
})
