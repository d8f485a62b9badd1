/*
 * Lists ratings, shows one as a sheet to fill in and stores the filled sheet. All three go through
 * `ratingResource`, whose scope decides by the type in the path and by the caller which rows he
 * can reach. Reading and submitting then build the sheet with `sheetOf`: from the present
 * assignments and questions while the rating is pending, from the copy in the row once it is
 * completed. Submitting merges the given scores into that sheet and saves it, which creates the
 * copy.
 */
import { isScore, ratingTypes, type RatingType } from '@contract/ratings'
import { and, desc, eq, inArray, ne, notInArray, or, sql } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { get, post } from '../../core/endpoint'
import { asList, asObject, asText } from '../../core/query'
import { one, only, record, type Field, type RecordFrom, type Sent } from '../../core/record'
import { invalid, notFound, Refusal } from '../../core/refusal'
import { resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { shortEmployee } from '../people'
import { employees } from '../people/tables'
import { shortMember } from '../team/members'
import { inPeriod } from './orders'
import { ratingsPath } from './resources'
import {
  employeeGoals,
  employeeKras,
  employeeSkills,
  kras,
  ratingOrders,
  ratingQuestions,
  ratings,
  skills,
  type AnsweredQuestion,
  type OrderRow,
  type RatedEntry,
  type RatingRow,
} from './tables'
import { texts } from './texts'

const path = `${ratingsPath}/ratings/{type}`

/**
 * The type comes from the path, so an unknown one is answered like a page that does not exist.
 */
const typeOf = ({ params }: Context) => {
  const type = ratingTypes.find(name => name === params.type)
  if (!type) throw notFound()
  return type
}

/** The employee's rating of himself in the same order. */
const ownRatings = async ({ db }: Context, rows: RatingRow[]) => {
  // The two conditions are independent, so this can also find pairs that nobody asked for, such as
  // order 1 of employee 8 when the rows are 1/7 and 2/8.
  const found = await db
    .select()
    .from(ratings)
    .where(
      and(
        eq(ratings.type, 'self'),
        eq(ratings.status, 'completed'),
        among(
          ratings.order_id,
          rows.map(({ order_id }) => order_id),
        ),
        among(
          ratings.employee_id,
          rows.map(({ employee_id }) => employee_id),
        ),
      ),
    )
  // Picks the exact pair for each row. The result has the length and order of `rows`, with
  // undefined where no completed self rating exists; callers rely on that position.
  return rows.map(row => found.find(own => own.order_id === row.order_id && own.employee_id === row.employee_id))
}

/**
 * Gives away the id alone. Whether the content may be seen depends on the order and is decided in
 * `read`.
 */
const employee_rating: Field<{ id: number } | null> = async (context, rows: RatingRow[]) =>
  (await ownRatings(context, rows)).map(own => (own ? { id: own.id } : null))

const ratingRecord = record(ratings, {
  employee: one('employee_id', () => shortEmployee),
  order: one('order_id', () => only(record(ratingOrders), ['id', 'name', 'starts_at', 'ends_at'])),
  reviewer: one('reviewer_id', () => shortMember),
  employee_rating,
})

export type HrRating = RecordFrom<typeof ratingRecord>

const readsAll = 'hr_modify_rating_orders'

/** Ratings that the caller has to give. HR can read all, but nobody can read what others say about him. */
const scope = (context: Context, purpose: Purpose) => {
  const { can, db, member } = context
  const own = eq(ratings.reviewer_id, member!.id)
  // `ratings.employee_id` holds ids of employee rows, not of members, so the caller's own rows
  // have to be looked up first.
  const ofMyself = db.select({ id: employees.id }).from(employees).where(eq(employees.member_id, member!.id))
  // With the right to read all, one of three is enough: the caller gives the rating, it is no
  // review, or it is about somebody else. For purposes other than 'view' the right does not count,
  // so HR cannot submit for others.
  const readable =
    purpose === 'view' && can(readsAll)
      ? or(own, ne(ratings.type, 'review'), notInArray(ratings.employee_id, ofMyself))
      : own
  return and(eq(ratings.type, typeOf(context)), readable)
}

/**
 * Supplies the list only; reading and submitting one rating are added at the end of the file. They
 * fetch their row through this resource, so the same scope holds for them.
 */
const ratingResource = resource(path, ratingRecord, {
  methods: ['list'],
  fields: [],
  scope,
  where: {
    date_range: (range, context) =>
      inArray(
        ratings.order_id,
        context.db.select({ id: ratingOrders.id }).from(ratingOrders).where(inPeriod(range, context)),
      ),
  },
  // Ratings that the caller gives himself come first, since true sorts before false in descending
  // order, then the newest.
  order: ({ member }) => [desc(sql`${ratings.reviewer_id} = ${member!.id}`), desc(ratings.id)],
})

type Unrated = Omit<RatedEntry, 'score' | 'review'>

/** What an order rates for a member, according to the present entries. */
const assignedEntries = async ({ db }: Context, order: OrderRow, member_id: number): Promise<Unrated[]> => {
  // A flag that is off leaves `false` here instead of rows, which is why the lists are joined with
  // `|| []` below. `employee_id` in the assignment tables is compared with the member id, unlike
  // in `ratings`.
  const ofKras =
    order.rate_kra &&
    (await db
      .select({ id: employeeKras.id, title: kras.name, description: kras.description, weight: employeeKras.progress })
      .from(employeeKras)
      .innerJoin(kras, eq(kras.id, employeeKras.kra_id))
      .where(eq(employeeKras.employee_id, member_id))
      .orderBy(employeeKras.id))
  const ofGoals =
    order.rate_goals &&
    (await db
      .select({
        id: employeeGoals.id,
        title: employeeGoals.name,
        description: employeeGoals.description,
        weight: employeeGoals.progress,
      })
      .from(employeeGoals)
      .where(eq(employeeGoals.employee_id, member_id))
      .orderBy(employeeGoals.id))
  const ofSkills =
    order.rate_skills &&
    (await db
      .select({
        id: employeeSkills.id,
        title: skills.name,
        description: skills.description,
        weight: employeeSkills.progress,
        level: employeeSkills.level,
      })
      .from(employeeSkills)
      .innerJoin(skills, eq(skills.id, employeeSkills.skill_id))
      .where(eq(employeeSkills.employee_id, member_id))
      .orderBy(employeeSkills.id))
  // Ids come from three tables and can coincide, so an entry is identified by `kind` and `id`
  // together.
  return [
    ...(ofKras || []).map(entry => ({ kind: 'kra' as const, ...entry })),
    ...(ofGoals || []).map(entry => ({ kind: 'goal' as const, ...entry })),
    ...(ofSkills || []).map(entry => ({ kind: 'skill' as const, ...entry })),
  ]
}

const questionsOf = async ({ db }: Context, type: RatingType) =>
  db
    .select({ id: ratingQuestions.id, content: ratingQuestions.content, description: ratingQuestions.description })
    .from(ratingQuestions)
    .where(eq(type === 'self' ? ratingQuestions.show_in_self : ratingQuestions.show_in_review, true))
    .orderBy(ratingQuestions.id)

/**
 * Covers both states of a rating: score, review and answer are absent while it is pending.
 */
interface Sheet {
  order: OrderRow
  entries: (Unrated & Partial<RatedEntry>)[]
  questions: (Omit<AnsweredQuestion, 'answer'> & Partial<AnsweredQuestion>)[]
}

/** What has to be rated. A rating that was given keeps the names and weights of that moment. */
const sheetOf = async (context: Context, rating: RatingRow): Promise<Sheet> => {
  const { db } = context
  const [order] = await db.select().from(ratingOrders).where(eq(ratingOrders.id, rating.order_id))
  // Has to come before the present data is read, or a later change of a name or weight would alter
  // a rating that was already given.
  if (rating.status === 'completed') return { order, entries: rating.entries ?? [], questions: rating.questions ?? [] }
  const [employee] = await db.select().from(employees).where(eq(employees.id, rating.employee_id))
  return {
    order,
    entries: await assignedEntries(context, order, employee.member_id ?? 0),
    questions: await questionsOf(context, rating.type),
  }
}

/**
 * Both ends belong to the period.
 */
const isOpen = (context: Context, { starts_at, ends_at }: OrderRow) =>
  starts_at <= now(context) && now(context) <= ends_at

const read = async (context: Context) => {
  const rating = await ratingResource.row(context, context.params.id)
  const { order, entries, questions } = await sheetOf(context, rating)
  const [row] = await ratingRecord.complete(context, [rating])
  // Without a review, the order's permission and a completed self rating, `own` stays undefined.
  // The three fields about the self rating depend on it: `can_review_self` is then false,
  // `employeeEntity` and `employee_answer` are null.
  const [own] = rating.type === 'review' && order.review_self_rating ? await ownRatings(context, [rating]) : []
  // May find nothing although there is a self rating, for example if a goal was assigned after it
  // was given. The sheet then shows score 0 and an empty review.
  const ownEntry = ({ kind, id }: Unrated) => own?.entries?.find(entry => entry.kind === kind && entry.id === id)
  return {
    data: {
      ...row,
      can_review_self: Boolean(own),
      can_submit: rating.reviewer_id === context.member!.id && isOpen(context, order),
      entries: entries.map(({ score = 0, review = '', ...entry }) => ({
        ...entry,
        entity: { score, review },
        employeeEntity: own ? { score: ownEntry(entry)?.score ?? 0, review: ownEntry(entry)?.review ?? '' } : null,
      })),
      questions: questions.map(({ answer = '', ...question }) => ({
        ...question,
        answer,
        employee_answer: own?.questions?.find(({ id }) => id === question.id)?.answer ?? null,
      })),
    },
  }
}

export type HrRatingSheet = Sent<Awaited<ReturnType<typeof read>>['data']>

const submit = async (context: Context) => {
  const { params, body } = context
  // The purpose 'update' narrows the scope to ratings that the caller has to give.
  const before = await ratingResource.row(context, params.id, 'update')
  const { order, entries, questions } = await sheetOf(context, before)
  if (!isOpen(context, order)) throw new Refusal(409, texts.not_open)

  const [scores, answers] = [asList(body.entries).map(asObject), asList(body.questions).map(asObject)]
  // Goes through the sheet, not through what was sent: unknown entries are ignored, and titles and
  // weights cannot be set by the caller. In a second submission the stored entries bring their old
  // score and review along, so the new ones must come after the spread.
  const rated = entries.map(entry => {
    const given = scores.find(({ kind, id }) => kind === entry.kind && Number(id) === entry.id)
    return { ...entry, score: Number(given?.score), review: asText(given?.review) }
  })
  // An entry without a score becomes NaN and refuses the whole sheet. With nothing to rate the
  // list is empty and passes. Missing answers are not checked.
  if (!rated.every(({ score }) => isScore(score))) throw invalid({ entries: texts.stars_missing })
  const answered = questions.map(question => ({
    ...question,
    answer: asText(answers.find(({ id }) => Number(id) === question.id)?.answer),
  }))

  // The status and the copy are saved together, because from now on `sheetOf` reads the copy
  // instead of the present data.
  const submitted = { status: 'completed', entries: rated, questions: answered } as const
  return done(context, 'updated', await updateRow(context, ratingRecord, before, submitted))
}

export default [...ratingResource, get(`${path}/{id}`, read), post(`${path}/{id}`, submit, { for: 'person' })]
