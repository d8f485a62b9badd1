import type { Seeding } from '../../core/seeding'
import { users } from '../auth/tables'
import { members, permissionSets, teamMembers, teamNotes, teams } from './tables'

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

const rights = {
  crm: ['crm_view_reports'],
  common: ['common_create_customers', 'common_update_customers'],
}

export const sample = async ({ db, members: ids, branches, pick, daysAgo, password }: Seeding) => {
  const [set] = await db
    .insert(permissionSets)
    .values({ name: 'Sales team', apps: Object.keys(rights), permissions: rights })
    .returning()
  const [company] = await db.insert(teams).values({ name: 'Nile Trading' }).returning()
  await db.insert(teamMembers).values({ team_id: company.id, member_id: ids[0] })

  const departments = new Map<string, number>()
  for (const [index, [first_name, last_name, gender, title, department]] of staff.entries()) {
    const email = `${first_name.toLowerCase()}@demo.example`
    const [user] = await db
      .insert(users)
      .values({ first_name, last_name, gender, email, password, phone_number: `+20100000${1000 + index}` })
      .returning()
    const [member] = await db
      .insert(members)
      .values({
        user_id: user.id,
        title,
        ...(department === 'Representatives'
          ? { permission_set_id: set.id }
          : { apps: ['crm', 'common'], permissions: rights }),
        branch_id: pick(branches),
        accepted_invite_at: daysAgo(300 - index * 20),
      })
      .returning()
    ids.push(member.id)
    if (!departments.has(department)) {
      const parent_id = department === 'Representatives' ? departments.get('Sales') : company.id
      const [team] = await db
        .insert(teams)
        .values({ name: department, parent_id, position: departments.size })
        .returning()
      departments.set(department, team.id)
    }
    await db.insert(teamMembers).values({ team_id: departments.get(department)!, member_id: member.id })
  }
  await db
    .insert(teamNotes)
    .values(notes.map(([title, description], index) => ({ title, description, created_at: daysAgo(40 - index * 30) })))
}
