/*
 * Fills the sample company with skills, KRAs, questions, assignments and one running order,
 * posting everything through the endpoints as the people who would do it. The steps depend on each
 * other: rights come before their use, lists before assignments, and the order before the self
 * rating that it creates.
 */
import type { PermissionKey } from '@contract/apps'
import type { SampleMember, Seeding } from '../../core/seeding'
import { hrPath } from '../people'
import { ratingsPath } from './resources'

const personnel: PermissionKey[] = ['hr_modify_rating_orders', 'hr_modify_employee_performance']

const skills = [
  ['English', 'Speaks and writes with customers abroad'],
  ['Negotiation', 'Comes to terms that last, without giving away the margin'],
  ['Spreadsheets', 'Keeps lists and figures that others can go on with'],
  ['Driving', 'Holds a license and knows the city'],
]
const kras = [
  ['Sales', 'Reaches the monthly target with customers who pay on time'],
  ['Customer care', 'Answers within a day and keeps what was promised'],
  ['Accuracy', 'Documents and stock need no second look'],
]
const questions: [content: string, self: boolean, review: boolean][] = [
  ['What went well since the last round?', true, true],
  ['What would help you to do better?', true, false],
  ['What should come next?', false, true],
]
/**
 * The numbers are positions in `kras` and `skills` above, so reordering those lists changes who is
 * assigned what.
 */
const assigned: [member: SampleMember, kras: number[], skill: number, level: number][] = [
  ['karim', [0, 1], 1, 70],
  ['sara', [0, 1], 0, 85],
  ['layla', [1], 0, 60],
  ['tarek', [2], 2, 50],
  ['youssef', [2], 2, 90],
]

/** An order in progress: Mona rates those who have goals, and Karim has already rated himself. */
export const sample = async ({ as, grant, memberId, daysAgo }: Seeding) => {
  await grant('huda', { 'human-resources': personnel })
  const omar = as('omar', { on: daysAgo(120) })
  const huda = as('huda', { on: daysAgo(110) })

  // Filled one after the other, so that position n holds the id of entry n of the list.
  const skillIds: number[] = []
  for (const [name, description] of skills)
    skillIds.push((await omar.post(`${hrPath}/skills`, { name, description, levels: 5 })).id)
  const kraIds: number[] = []
  for (const [name, description] of kras)
    kraIds.push((await omar.post(`${ratingsPath}/kras`, { name, description })).id)
  for (const [content, show_in_self, show_in_review] of questions)
    await omar.post(`${ratingsPath}/questions`, { content, show_in_self, show_in_review })

  // The KRAs of one person share 100 evenly: two get 50 each, a single one gets 100.
  for (const [member, areas, skill, level] of assigned) {
    const employee_id = await memberId(member)
    for (const area of areas)
      await huda.post(`${ratingsPath}/employees/kras`, {
        kra_id: kraIds[area],
        employee_id,
        progress: 100 / areas.length,
      })
    await huda.post(`${ratingsPath}/employees/skills`, { skill_id: skillIds[skill], employee_id, progress: 100, level })
  }

  // Created after the assignments, and open from ten days ago until twenty days ahead, as a
  // negative `daysAgo` lies in the future. It rates KRAs and skills, so the people in `assigned`
  // take part.
  await as('huda', { on: daysAgo(12) }).post(`${ratingsPath}/orders`, {
    name: 'Half-Year Talks',
    description: 'Please rate yourself first. Your reviewer then goes through it with you.',
    starts_at: daysAgo(10),
    ends_at: daysAgo(-20),
    self_rating: true,
    review_self_rating: true,
    rate_kra: true,
    rate_skills: true,
    reviewers_ids: [await memberId('mona')],
  })

  // Four days ago lies within the period of the order; outside of it the rating would be refused.
  const karim = as('karim', { on: daysAgo(4) })
  const [{ id }] = await karim.get(`${ratingsPath}/ratings/self`)
  // The sheet supplies the ids to answer. Its entries come as KRAs first, then skills.
  const sheet = await karim.get(`${ratingsPath}/ratings/self/${id}`)
  const notes = ['Three new wholesale customers', 'Two complaints took me too long', 'Better prices at the last fair']
  // Scores and notes go by position: 4 for Sales, 3 for Customer care, 5 for Negotiation. They
  // must cover each entry of the sheet, because one missing score refuses all of it. The two
  // answers belong to the two questions that are shown in self ratings.
  await karim.post(`${ratingsPath}/ratings/self/${id}`, {
    entries: sheet.entries.map((entry: { kind: string; id: number }, index: number) => ({
      kind: entry.kind,
      id: entry.id,
      score: [4, 3, 5][index],
      review: notes[index],
    })),
    questions: sheet.questions.map((question: { id: number }, index: number) => ({
      id: question.id,
      answer: ['The showroom days in Alexandria', 'A car on Thursdays'][index],
    })),
  })
}
