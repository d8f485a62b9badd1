import { ratingTypes } from '@contract/ratings'
import { integer, text } from 'drizzle-orm/pg-core'
import { flag, json, moment, quantity, ref, secret, table } from '../../core/columns'
import { employees } from '../people/tables'
import { members } from '../team/tables'

export const skills = table('hr_skills', {
  name: text().notNull(),
  levels: integer().notNull().default(1),
  description: text().notNull(),
})

/** Key result areas: the things for which somebody is responsible. */
export const kras = table('hr_kras', { name: text().notNull(), description: text() })

export const ratingQuestions = table('hr_rating_questions', {
  content: text().notNull(),
  description: text(),
  show_in_self: flag(),
  show_in_review: flag(),
})

/** What a member is rated on, with its weight from 0 to 100. */
const assigned = () => ({
  /** Refers to a member, although the same name refers to an employee elsewhere in HR. */
  employee_id: ref(() => members, 'cascade').notNull(),
  assigned_by_id: ref(() => members, 'set null'),
  progress: quantity().notNull().default(0),
})

export const employeeKras = table(
  'employee_kras',
  { ...assigned(), kra_id: ref(() => kras).notNull() },
  { indexes: [['employee_id']] },
)

export const employeeSkills = table(
  'employee_skills',
  { ...assigned(), skill_id: ref(() => skills).notNull(), level: quantity().notNull().default(0) },
  { indexes: [['employee_id']] },
)

export const employeeGoals = table(
  'employee_goals',
  { ...assigned(), name: text().notNull(), description: text() },
  { indexes: [['employee_id']] },
)

export const ratingOrders = table('rating_orders', {
  name: text().notNull(),
  description: text(),
  starts_at: moment().notNull(),
  ends_at: moment().notNull(),
  self_rating: flag(),
  multi_rater: flag(),
  /** Reviewers can see how the employee rates himself. */
  review_self_rating: flag(),
  rate_kra: flag(),
  rate_goals: flag(),
  rate_skills: flag(),
})

export const orderReviewers = table(
  'rating_order_reviewers',
  {
    order_id: ref(() => ratingOrders, 'cascade').notNull(),
    member_id: ref(() => members, 'cascade').notNull(),
  },
  { unique: [['order_id', 'member_id']] },
)

export type EntryKind = 'kra' | 'goal' | 'skill'

/** An entry with its name and weight at the time of the rating. */
export interface RatedEntry {
  kind: EntryKind
  /** The id of the assignment. */
  id: number
  title: string
  description: string | null
  weight: number
  /** Only for skills. */
  level?: number
  score: number
  review: string
}

export interface AnsweredQuestion {
  id: number
  content: string
  description: string | null
  answer: string
}

export const ratings = table(
  'employee_ratings',
  {
    order_id: ref(() => ratingOrders, 'cascade').notNull(),
    type: text({ enum: ratingTypes }).notNull(),
    employee_id: ref(() => employees, 'cascade').notNull(),
    reviewer_id: ref(() => members, 'cascade').notNull(),
    status: text({ enum: ['pending', 'completed'] })
      .notNull()
      .default('pending'),
    entries: secret(json<RatedEntry[]>()),
    questions: secret(json<AnsweredQuestion[]>()),
  },
  { unique: [['order_id', 'employee_id', 'type', 'reviewer_id']], indexes: [['reviewer_id'], ['employee_id']] },
)

export type RatingRow = typeof ratings.$inferSelect
export type OrderRow = typeof ratingOrders.$inferSelect
