/*
 * Fills a demo database with a permission set, a tree of teams, users with their member records,
 * and notes. `sample` works on the list of member ids that it is given: its first entry must
 * already exist, and each new member is appended to it. The teams are created on the way, when the
 * first member of a department comes up, so the order of `staff` shapes the tree.
 */
import type { PermissionKey } from '@contract/apps'
import { firstDay, type Seeding } from '../../core/seeding'
import { users } from '../auth/tables'
import { members, permissionSets, teamMembers, teamNotes, teams } from './tables'

/**
 * Sales has to come before Representatives, whose team takes the Sales team as its parent. In the
 * other order the parent would be undefined.
 */
const staff = [
  ['Mona', 'Adel', 'female', 'Sales Manager', 'Sales'],
  ['Karim', 'Fathy', 'male', 'Sales Representative', 'Representatives'],
  ['Sara', 'Mostafa', 'female', 'Sales Representative', 'Representatives'],
  ['Youssef', 'Nabil', 'male', 'Accountant', 'Finance'],
  ['Huda', 'Salem', 'female', 'HR Specialist', 'Human Resources'],
  ['Tarek', 'Zaki', 'male', 'Storekeeper', 'Warehouse'],
  ['Layla', 'Ibrahim', 'female', 'Support Agent', 'Support'],
] as const

const notes = [
  ['Year-end stocktaking', 'Stock is counted in both branches on 30 December. No deliveries on that day.'],
  ['مواعيد العمل في رمضان', 'تبدأ المواعيد من التاسعة صباحًا حتى الثالثة عصرًا.'],
]

/**
 * Used three times: for the shared permission set, for Sales, and for Support, which keeps the
 * `crm` app but with an empty list of rights.
 */
const selling: Record<string, PermissionKey[]> = {
  crm: ['crm_view_reports'],
  common: ['common_create_customers', 'common_update_customers'],
}

/** The rights with which each member begins. The apps add those for his job. */
const rights: Record<string, Record<string, PermissionKey[]>> = {
  Sales: selling,
  Finance: { common: ['common_update_customers', 'common_modify_currency_exchange_rates'] },
  'Human Resources': {
    common: [
      'team_view_other_members',
      'team_create_other_members',
      'team_update_other_members',
      'team_create_members',
      'team_view_teams',
      'team_create_teams',
      'team_update_teams',
    ],
  },
  Warehouse: { common: [] },
  Support: { ...selling, crm: [] },
}

export const sample = async ({ db, members: ids, branches, daysAgo, password }: Seeding) => {
  const [set] = await db
    .insert(permissionSets)
    .values({ name: 'Sales team', apps: Object.keys(selling), permissions: selling })
    .returning()
  // The root of the tree. Departments hang below it, except Representatives.
  const [company] = await db.insert(teams).values({ name: 'Nile Trading' }).returning()
  await db.insert(teamMembers).values({ team_id: company.id, member_id: ids[0] })

  const departments = new Map<string, number>()
  for (const [index, [first_name, last_name, gender, title, department]] of staff.entries()) {
    const email = `${first_name.toLowerCase()}@demo.example`
    // The index keeps the phone numbers apart: they end in 1000 for the first person and in 1006
    // for the seventh.
    const [user] = await db
      .insert(users)
      .values({ first_name, last_name, gender, email, password, phone_number: `+20100000${1000 + index}` })
      .returning()
    // Representatives get the set instead of rights of their own. They have no entry in `rights`,
    // so the other branch would fail for them. The acceptance date is filled in, and
    // `inviteMember` skips members who have one.
    const [member] = await db
      .insert(members)
      .values({
        user_id: user.id,
        title,
        ...(department === 'Representatives'
          ? { permission_set_id: set.id }
          : { apps: Object.keys(rights[department]), permissions: rights[department] }),
        branch_id: branches[first_name === 'Karim' ? 1 : 0],
        accepted_invite_at: daysAgo(firstDay + 10 - index),
      })
      .returning()
    // This changes the caller's own array, so whoever holds it sees the new members too.
    ids.push(member.id)
    // Karim and Sara share a department, so the team is created for Karim and only looked up for
    // Sara.
    if (!departments.has(department)) {
      const parent_id = department === 'Representatives' ? departments.get('Sales') : company.id
      // The position is the number of departments so far, counted over the whole tree: Sales gets
      // 0, Representatives 1 and Finance 2.
      const [team] = await db
        .insert(teams)
        .values({ name: department, parent_id, position: departments.size })
        .returning()
      departments.set(department, team.id)
    }
    await db.insert(teamMembers).values({ team_id: departments.get(department)!, member_id: member.id })
  }
  // The first note is dated 40 days back and the second 10.
  await db
    .insert(teamNotes)
    .values(notes.map(([title, description], index) => ({ title, description, created_at: daysAgo(40 - index * 30) })))
}
