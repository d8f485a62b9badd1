/*
 * Fills a sample company with task management data: rights, resources, three members with hourly
 * rates, and four projects of ten tasks each that reach from about three months ago to today.
 * Nearly everything is posted to the module's own routes in a member's name and at a past date,
 * while recorded times are collected in `times` and inserted directly at the end. Ids from earlier
 * answers feed later requests, so resources and members have to exist before projects, groups and
 * tasks. A task's position in its project decides its age, column and status.
 */
import type { BillableMethod } from '@contract/tasks'
import { asc, isNotNull } from 'drizzle-orm'
import { kindOf } from '../../core/columns'
import type { SampleMember, Seeding } from '../../core/seeding'
import { customers } from '../customers/tables'
import { timers } from '../timers/tables'
import { tasks } from './tables'

const tm = 'modules/tm'

/**
 * Tasks pick from this list and the two below by position modulo 3, so each needs at least three
 * entries; a shorter one would give undefined ids.
 */
const priorities = [
  ['High', '#D03050'],
  ['Normal', '#409EFF'],
  ['Low', '#8A9BA8'],
]
const statuses = [
  ['Waiting for the customer', '#F0A020'],
  ['In Progress', '#409EFF'],
  ['Ready for review', '#18A058'],
]
const tags = [
  ['Showroom', '#7C5CBF'],
  ['Printing', '#2A9D8F'],
  ['Supplier', '#E76F51'],
]

/**
 * The position carries the meaning in both languages: tasks that are not begun go to 0, those in
 * progress to 1 and completed ones to 2.
 */
const columns = { en: ['To Do', 'In Progress', 'Done'], ar: ['قيد الانتظار', 'قيد التنفيذ', 'تم الإنجاز'] }

/** The first tasks of each project are the oldest, and the last one is from today. */
const projects: [string, BillableMethod, keyof typeof columns, object, string[]][] = [
  [
    'Second showroom in Alexandria',
    'project_based_rate',
    'en',
    { project_rate: 300, budget: 'total_billable_hours', total_budget: 60, reminder_at: 80 },
    [
      'Compare rents along the Corniche',
      'Sign the lease',
      'Measure the rooms',
      'Draw the floor plan',
      'Order the shop sign',
      'Have the power lines checked',
      'Choose the furniture on display',
      'Hire two salespeople',
      'Invite customers to the opening',
      'Plan the delivery of the first goods',
    ],
  ],
  [
    'Office of a new customer',
    'team_member_based_rate',
    'en',
    { budget: 'total_billable_amount', total_budget: 20000, reminder_at: 75 },
    [
      'Visit the empty floor',
      'Count the workplaces',
      'Suggest three sets of desks',
      'Agree on colors and fabrics',
      'Check what is in stock',
      'Order the missing chairs',
      'Book the fitters',
      'Clear the old furniture',
      'Hand the meeting room over',
      'Ask how the first week went',
    ],
  ],
  [
    'كتالوج المنتجات الجديد',
    'task_based_rate',
    'ar',
    {},
    [
      'اختيار الأصناف',
      'تصوير المكاتب',
      'تصوير الكراسي',
      'كتابة الأوصاف',
      'ترجمة النصوص',
      'مراجعة الأسعار',
      'تصميم الغلاف',
      'طلب عروض المطابع',
      'اعتماد النسخة النهائية',
      'توزيع الكتالوج على العملاء',
    ],
  ],
  [
    'Tidy warehouse',
    'not_billable',
    'en',
    {},
    [
      'Label the shelves',
      'Sort out damaged goods',
      'Mark the escape routes',
      'Repair the second lift truck',
      'Count slow-moving items',
      'Give the returns a place of their own',
      'Replace the lamps in aisle 4',
      'Write down the rules for loading',
      'Show them to the drivers',
      'Sweep before the yearly count',
    ],
  ],
]

/**
 * `as const` keeps the names as literal types, so that `hourlyRates[name]` type-checks, and
 * `satisfies` rejects a name that is no SampleMember.
 */
const workers = ['layla', 'karim', 'sara'] as const satisfies SampleMember[]
const hourlyRates = { layla: 90, karim: 150, sara: 100 }

export const sample = async ({ db, as, grant, memberId, daysAgo, random }: Seeding) => {
  const [view, modify] = [['tm_view_task_groups', 'tm_view_resources'] as const, ['tm_modify_tasks'] as const]
  await grant('karim', { 'task-management': [...view, ...modify, 'tm_view_reports'] })
  await grant('layla', { 'task-management': [...view, 'tm_view_reports'] })
  await grant('mona', {
    'task-management': [
      ...view,
      ...modify,
      'tm_view_projects',
      'tm_modify_projects',
      'tm_modify_task_groups',
      'tm_modify_resources',
      'tm_view_members_info',
      'tm_modify_members_info',
      'tm_view_reports',
      'tm_view_others_reports',
    ],
  })

  // This is before the oldest task, which is created 88 days ago, so nothing refers to a resource
  // younger than itself.
  const mona = as('mona', { on: daysAgo(92) })
  // Waits for each answer before the next request, so that the ids come back in the order of the
  // list; tasks pick them by position.
  const named = async (path: string, list: string[][]) => {
    const ids: number[] = []
    for (const [name, color] of list) ids.push((await mona.post(`${tm}/${path}`, { name, color })).id)
    return ids
  }
  const [priorityIds, statusIds, tagIds] = [
    await named('priorities', priorities),
    await named('statuses', statuses),
    await named('tags', tags),
  ]
  const ids: Record<string, number> = {}
  for (const name of workers) {
    ids[name] = await memberId(name)
    // The rate is addressed by the id of the `tm` entry in the answer, not by the member's id.
    const { tm: rate } = await mona.post(`${tm}/members`, { member_id: ids[name] })
    await mona.put(`${tm}/members/${rate.id}`, { hourly_rate: hourlyRates[name] })
  }
  const members_ids = Object.values(ids)
  const buyers = await db
    .select({ id: customers.id })
    .from(customers)
    .where(isNotNull(customers.member_id))
    .orderBy(asc(customers.id))
    .limit(2)

  const times: (typeof timers.$inferInsert)[] = []
  for (const [number, [name, billable_method, language, values, titles]] of projects.entries()) {
    // Projects 1 and 2 take buyers 0 and 1, so moving a project in the list changes its customer.
    // Without one the value is false or undefined, and the spread below adds no field.
    const customer_id =
      ['team_member_based_rate', 'task_based_rate'].includes(billable_method) && buyers[number - 1]?.id
    const { id: project_id } = await mona.post(`${tm}/projects`, {
      name,
      billable_method,
      members_ids,
      ...values,
      ...(customer_id && { customer_id }),
    })
    const groupIds: number[] = []
    for (const column of columns[language])
      groupIds.push((await mona.post(`${tm}/task_groups`, { name: column, project_id })).id)

    for (const [index, title] of titles.entries()) {
      // Tasks are nine days apart. In project 2, task 0 is 86 days old and task 8 is 14. For task
      // 9 the project's number cancels out: 88 - 2 - 81 - 5 = 0.
      const days = 88 - number - index * 9 - (index === 9 ? 7 - number : 0)
      const on = daysAgo(Math.max(0, days), 8)
      const [done, begun] = [index < 5, index < 8]
      const estimated_time = 60 * (1 + Math.floor(random() * 5))
      const worker = workers[(index + number) % 3]
      // Tasks 3 and 7 get the next worker as a second assignee. Time is recorded only for the
      // first.
      const shared = index % 4 === 3
      // The deadline lies six days after the creation, so it is still ahead for task 9, while the
      // open tasks 5 to 8 are overdue. Tasks 5, 6 and 7 take the statuses 2, 0 and 1.
      const { id } = await as('mona', { on }).post(`${tm}/tasks`, {
        name: title,
        group_id: groupIds[done ? 2 : begun ? 1 : 0],
        members_ids: shared ? [ids[worker], ids[workers[(index + number + 1) % 3]]] : [ids[worker]],
        priority_id: priorityIds[index % 3],
        tag_ids: index % 2 ? [tagIds[(index + number) % 3]] : [],
        deadline: daysAgo(days - 6, 15),
        estimated_time,
        archived: index === 0,
        ...(begun && !done && { status_id: statusIds[index % 3] }),
        ...(billable_method === 'task_based_rate' && { hourly_rate: 120 }),
        // Omar still has to approve the final version for printing.
        ...(title === 'اعتماد النسخة النهائية' && { approvers_ids: [await memberId('omar')] }),
      })
      if (begun) {
        const started_at = daysAgo(Math.max(0, days - 2), 9)
        // Minutes become seconds, scaled around the estimate: 120 minutes and a random 0.25 give
        // 120 * 60 * 0.75 = 5400 seconds. `stopped_at` is derived from the rounded value, so the
        // two agree.
        const duration = Math.round(estimated_time * 60 * (0.5 + random()))
        const stopped_at = new Date(+started_at + duration * 1000)
        times.push({
          target_type: kindOf(tasks),
          target_id: id,
          member_id: ids[worker],
          started_at,
          stopped_at,
          duration,
        })
      }
      // Tasks 0 to 4 are completed three to seven days after their creation, so only task 4 misses
      // its deadline, by a day.
      if (done)
        await as(worker, { on: daysAgo(Math.max(0, days - 3 - index), 14) }).put(`${tm}/tasks/${id}/toggle-complete`, {
          completed: true,
        })
      // The worker's request is awaited before Mona answers, which keeps the two comments in the
      // order of the talk.
      if (index === 6) {
        const comment = '<p>I need two more days for this: the supplier has not answered yet.</p>'
        await as(worker, { on: daysAgo(days - 3, 11) }).post(`${tm}/tasks/${id}/comments`, { comment })
        await as('mona', { on: daysAgo(days - 3, 12) }).post(`${tm}/tasks/${id}/comments`, { comment: '<p>Fine.</p>' })
      }
    }
  }
  await db.insert(timers).values(times)
}
