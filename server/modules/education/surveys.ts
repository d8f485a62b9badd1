/*
 * Serves surveys to two audiences: staff write them with their questions and read the ratings, and
 * students read and rate those of their groups. On a staff save the row is completed and checked
 * first; then the `saved` hook tells the students and matches the sent questions with the stored
 * ones. A student's ratings go through `rate`, which keeps one value for each question and
 * student, and staff get them back as averages or as single answers. `told_at` links the steps: it
 * stops a second notice and is cleared when a survey moves to another group.
 */
import { isRating, matchingQuestions } from '@contract/education'
import { and, asc, avg, desc, eq, inArray, isNotNull, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { put } from '../../core/endpoint'
import { raise } from '../../core/events'
import { asId, asList, asNumber, asObject, asText } from '../../core/query'
import { idsOf, many, one, only, record, withheld, type RecordFrom } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { resource } from '../../core/resource'
import { filled, knownLabel } from '../../core/texts'
import { notify } from '../common/notify'
import { customers } from '../customers/tables'
import { shortMember } from '../team/members'
import { portalPath, staffPath } from './access'
import { portalMember, shortGroup, shortStudent } from './record'
import { groupStudents, surveyAnswers, surveyQuestions, surveys, type SurveyRow } from './tables'
import { texts } from './texts'

/**
 * Without a closing time a survey stays open. The comparison is strict, so at the exact moment of
 * `close_at` it is already closed.
 */
const isOpen = (context: Context, { close_at }: Pick<SurveyRow, 'close_at'>) => !close_at || close_at > now(context)

/** The students' average ratings. */
const averages = async ({ db }: Context, rows: { id: number }[]) => {
  const found = await db
    .select({ id: surveyAnswers.question_id, value: avg(surveyAnswers.value) })
    .from(surveyAnswers)
    .where(among(surveyAnswers.question_id, idsOf(rows)))
    .groupBy(surveyAnswers.question_id)
  // The average is converted with `Number` before it is rounded to two decimals: ratings of 4, 4
  // and 5 give 4.333…, then 433 after rounding, then 4.33.
  const byId = new Map(found.map(({ id, value }) => [id, Math.round(Number(value) * 100) / 100]))
  // The values must follow the order of `rows`, one for each. A question without ratings has no
  // group in the query and gets 0, so 0 means "not rated yet".
  return rows.map(({ id }) => byId.get(id) ?? 0)
}

const inOrder = ({ position }: typeof surveyQuestions) => [asc(position)]
/**
 * For the students: these questions carry no average.
 */
const questions = many(() => only(record(surveyQuestions), ['id', 'label']), 'survey_id', inOrder)
const ratedQuestions = many(
  () => only(record(surveyQuestions, { answers_avg_value: averages }), ['id', 'label', 'answers_avg_value']),
  'survey_id',
  inOrder,
)

const surveyRecord = record(surveys, {
  told_at: withheld,
  member: one('member_id', () => shortMember),
  group: one('group_id', () => only(shortGroup, ['id', 'name'])),
  questions: ratedQuestions,
})

export type Survey = RecordFrom<typeof surveyRecord>

const storedQuestions = ({ db }: Context, survey: number) =>
  db.select().from(surveyQuestions).where(eq(surveyQuestions.survey_id, survey)).orderBy(asc(surveyQuestions.position))

/** Questions that are gone are deleted with their ratings. */
const saveQuestions = async (context: Context, survey_id: number, sent: ReturnType<typeof questionsIn>) => {
  const { db } = context
  // Read before anything is written, because both the matching and the reported change need the
  // former questions.
  const former = await storedQuestions(context, survey_id)
  const found = matchingQuestions(sent, former)
  const labels = sent.map(({ label }) => label)
  // A stored question that no sent one was matched with is gone.
  const gone = former.filter(question => !found.includes(question))
  if (gone.length) await db.delete(surveyQuestions).where(among(surveyQuestions.id, idsOf(gone)))
  for (const [position, label] of labels.entries()) {
    const question = found[position]
    // `found` runs parallel to `sent`. A matched question is updated in place, so it keeps its id
    // and with it its ratings. Say A and B are stored and B and C are sent: if only B is matched,
    // A is deleted, B moves to position 0 and C is inserted at position 1.
    if (!question) await db.insert(surveyQuestions).values({ survey_id, position, label })
    else if (question.label !== label || question.position !== position)
      await db.update(surveyQuestions).set({ position, label }).where(eq(surveyQuestions.id, question.id))
  }
  const before = former.map(({ label }) => label)
  // Both lists are in order of position, so a mere swap of two questions also counts as a change.
  // Equal lists report nothing.
  return before.join('\n') === labels.join('\n') ? {} : { questions: [before, labels] as [string[], string[]] }
}

/** Tells the students of the group once, as soon as they can rate. */
const tellStudents = async (context: Context, survey: SurveyRow) => {
  // A survey that is saved when already closed leaves `told_at` empty, so a later save with a new
  // closing time still tells the students.
  if (survey.told_at || !isOpen(context, survey)) return
  await context.db
    .update(surveys)
    .set({ told_at: now(context) })
    .where(eq(surveys.id, survey.id))
  // Customers without a user are left out here, which is why `user_id!` holds below.
  const students = await context.db
    .select({ user_id: customers.user_id })
    .from(groupStudents)
    .innerJoin(customers, eq(customers.id, groupStudents.customer_id))
    .where(and(eq(groupStudents.group_id, survey.group_id), isNotNull(customers.user_id)))
  await notify(
    context,
    students.map(({ user_id }) => user_id!),
    {
      body: filled(texts.survey_opened, { survey: survey.title }),
      action: { modal: 'LmsSurveyForm', context: survey.id },
    },
  )
}

const changing = { own: 'lms_modify_student_surveys', all: 'lms_modify_surveys_all' } as const
const view = 'lms_view_student_surveys'

/** The form sends each question with its id. Programs may send only the texts. */
const questionsIn = (sent: unknown) =>
  asList(sent)
    .map(entry =>
      typeof entry === 'object' && entry
        ? { id: asId(entry.id), label: asText(entry.label) }
        : { label: asText(entry) },
    )
    .filter(({ label }) => label)

const surveyResource = resource(`${staffPath}/surveys`, surveyRecord, {
  fields: ['group_id', 'title', 'description', 'close_at'],
  rights: { view, create: Object.values(changing), update: changing, delete: changing },
  // A new survey belongs to the member who creates it. Moving it from group 3 to group 5 clears
  // `told_at`, so that `tellStudents` reaches the new group; changing only the title leaves the
  // mark alone.
  complete({ member }, values, before) {
    if (!before) values.member_id = member!.id
    else if (values.group_id && values.group_id !== before.group_id) values.told_at = null
  },
  // An update may leave the questions out and then keeps them. If they are sent, or the survey is
  // new, at least one must have a text, so an empty list cannot remove them all.
  check: ({ body }, _values, before) =>
    (before && body.questions === undefined) || questionsIn(body.questions).length
      ? undefined
      : { questions: 'required' },
  // Runs with the stored row, whose id the questions need. What it returns is the change of the
  // questions, or nothing if none were sent.
  async saved(context, survey, body) {
    await tellStudents(context, survey)
    return body.questions === undefined ? {} : saveQuestions(context, survey.id, questionsIn(body.questions))
  },
})

const questionRecord = record(surveyQuestions, {
  survey: one('survey_id', () => only(record(surveys), ['id', 'title'])),
  answers_avg_value: averages,
})

const answerRecord = record(surveyAnswers, { customer: one('customer_id', () => shortStudent) })

export type SurveyQuestion = RecordFrom<typeof questionRecord>
export type SurveyAnswer = RecordFrom<typeof answerRecord>

const reading = { methods: ['list'], fields: [], rights: { view } } as const

const rated = resource(`${staffPath}/surveys-questions`, questionRecord, {
  ...reading,
  order: [desc(surveyQuestions.survey_id), asc(surveyQuestions.position)],
})

const ratings = resource(`${staffPath}/surveys-questions/{question_id}/answers`, answerRecord, {
  ...reading,
  // An id that cannot be read becomes 0, so the list stays limited to one question id instead of
  // losing its condition.
  scope: ({ params }) => eq(surveyAnswers.question_id, asId(params.question_id) ?? 0),
})

// A student can rate the surveys of his own groups.

const ownAnswers = async ({ db, customer }: Context, rows: SurveyRow[]) => {
  // An answer knows only its question, so the join is what leads to the survey. One query covers
  // all the rows.
  const found = await db
    .select({
      survey_id: surveyQuestions.survey_id,
      question_id: surveyAnswers.question_id,
      value: surveyAnswers.value,
    })
    .from(surveyAnswers)
    .innerJoin(surveyQuestions, eq(surveyQuestions.id, surveyAnswers.question_id))
    .where(and(eq(surveyAnswers.customer_id, customer?.id ?? 0), among(surveyQuestions.survey_id, idsOf(rows))))
  // One list for each survey, in the order of `rows`; it is empty where the student has rated
  // nothing.
  return rows.map(({ id }) =>
    found.filter(({ survey_id }) => survey_id === id).map(({ question_id, value }) => ({ question_id, value })),
  )
}

const portalRecord = record(surveys, {
  told_at: withheld,
  member: one('member_id', () => portalMember),
  group: one('group_id', () => only(shortGroup, ['id', 'name'])),
  questions,
  answers: ownAnswers,
  /** As text, because the list prints it. */
  is_active: (context, rows: SurveyRow[]) =>
    rows.map(row => knownLabel(context.locale, isOpen(context, row) ? 'yes' : 'no') ?? ''),
})

export type PortalSurvey = RecordFrom<typeof portalRecord>

const portalSurveys = resource(`${portalPath}/surveys`, portalRecord, {
  for: 'user',
  methods: ['list', 'get'],
  fields: [],
  // Closed surveys stay visible, since only the group counts here. Without a customer the
  // condition is false and nothing is found.
  scope: ({ db, customer }) =>
    customer
      ? inArray(
          surveys.group_id,
          db
            .select({ id: groupStudents.group_id })
            .from(groupStudents)
            .where(eq(groupStudents.customer_id, customer.id)),
        )
      : sql`false`,
})

const rate = put(
  `${portalPath}/surveys/{id}`,
  async context => {
    const { db, body, params } = context
    // Read through the resource that is limited to the student's groups. A plain select by id
    // would lose that limit.
    const survey = await portalSurveys.row(context, params.id, 'update')
    if (!isOpen(context, survey)) throw new Refusal(409, texts.survey_closed)
    const asked = new Set(idsOf(await storedQuestions(context, survey.id)))
    // The map keeps the last value if a question is sent twice: 3 and then 5 for question 7 leaves
    // 5. PostgreSQL refuses an upsert that touches the same row twice, so the duplicates must go
    // before the insert.
    const given = new Map(
      asList(body.answers)
        .map(asObject)
        .map(({ question_id, value }) => [asId(question_id), asNumber(value)]),
    )
    if (!given.size) throw invalid({ answers: 'required' })
    // One wrong entry refuses the whole request before anything is written. A question of another
    // survey counts as wrong, but leaving out some questions is allowed.
    if ([...given].some(([question, value]) => !asked.has(question) || !isRating(value)))
      throw invalid({ answers: 'wrong' })

    // Must be read before the upsert, or the event would show the new ratings as the former ones.
    const [before] = await ownAnswers(context, [survey])
    // Rating again replaces the value of the same question and student, and `excluded.value` is
    // the one just sent. Questions that are not sent keep their earlier rating.
    await db
      .insert(surveyAnswers)
      .values(
        [...given].map(([question, value]) => ({
          question_id: question!,
          customer_id: context.customer!.id,
          value: value!,
        })),
      )
      .onConflictDoUpdate({
        target: [surveyAnswers.tenant_id, surveyAnswers.question_id, surveyAnswers.customer_id],
        set: { value: sql`excluded.value`, updated_at: now(context) },
      })
    // Completed after the write, so `record.answers` already holds the new ratings for the event
    // and the reply.
    const [record] = await portalRecord.complete(context, [survey])
    await raise(context, { name: 'updated', table: surveys, record, changes: { answers: [before, record.answers] } })
    return done(context, 'updated', record)
  },
  { for: 'customer' },
)

export default [...surveyResource, ...rated, ...ratings, ...portalSurveys, rate]
