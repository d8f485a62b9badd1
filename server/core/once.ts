import { and, eq, getTableName, gt, lt, sql } from 'drizzle-orm'
import { text, type PgTable } from 'drizzle-orm/pg-core'
import { gunzipSync, gzipSync } from 'node:zlib'
import { countAsRead } from './asking'
import { json, table } from './columns'
import { takeTurns, transaction, type Context } from './context'
import { withMade } from './events'
import { Refusal } from './refusal'
import { fingerprint, seal, unseal } from './sealed'
import { SentFile } from './sent-file'
import { allStand, type Named } from './standing'

/** Stores fingerprints only: keys can have any length, and contents may hold passwords. */
const givenAnswers = table(
  'given_answers',
  {
    request: text().notNull(),
    contents: text().notNull(),
    answer: text().notNull(),
    /** The records that the answer is about. */
    made: json<Named[]>(),
  },
  { unique: [['request']], indexes: [['created_at']] },
)

const aDayAgo = sql`now() - interval '1 day'`

export const forgetAnswers = ({ db }: Context) => db.delete(givenAnswers).where(lt(givenAnswers.created_at, aDayAgo))

const callerOf = ({ user, api_client }: Context) =>
  user ? `user ${user.id}` : api_client ? `program ${api_client.id}` : 'visitor'

/** A file counts by its bytes. */
const printOf = async (value: unknown) => {
  const files: SentFile[] = []
  const text = JSON.stringify(value, (_, entry) =>
    entry instanceof SentFile ? files.push(entry) && entry.name : entry,
  )
  return fingerprint([text, ...files.map(({ bytes }) => bytes)])
}

/** What an answer is about: the record that it holds, or else everything that was created. */
const subjectOf = (answer: any, made: Awaited<ReturnType<typeof withMade>>['made']): Named[] => {
  const told = made.find(({ record }) => record === answer?.data)
  const ids = new Map<PgTable, number[]>()
  for (const { table, record } of told ? [told] : made) {
    if (!ids.has(table)) ids.set(table, [])
    ids.get(table)!.push(record.id)
  }
  return [...ids].map(([table, all]) => [getTableName(table), all])
}

const savedOtherwise = (_given: unknown) => new Refusal(409, 'saved_otherwise')

const answerOnce = async <T>(
  context: Context,
  key: string,
  contents: string,
  work: () => T | Promise<T>,
  refusal: (given: T) => Refusal = savedOtherwise,
) => {
  const { db, path } = context
  const request = fingerprint([JSON.stringify([callerOf(context), path, key])])
  await takeTurns(context, request)
  const [given] = await db
    .select()
    .from(givenAnswers)
    .where(and(eq(givenAnswers.request, request), gt(givenAnswers.created_at, aDayAgo)))
  // Whoever has called off what he had sent, and sends it again, means it.
  if (given && (await allStand(context, given.made ?? []))) {
    const answer = JSON.parse(String(gunzipSync(Buffer.from(unseal(given.answer) as string, 'base64')))) as T
    if (given.contents !== contents) throw refusal(answer)
    countAsRead(context.body)
    return answer
  }

  const { result: answer, made } = await withMade(work)
  // Files and calls to other hosts change nothing here, so they need not be remembered.
  if (typeof answer === 'function' || answer instanceof Response) return answer
  const kept = {
    contents,
    answer: seal(gzipSync(JSON.stringify(answer ?? null)).toString('base64')),
    made: subjectOf(answer, made),
  }
  await db
    .insert(givenAnswers)
    .values({ request, ...kept })
    .onConflictDoUpdate({
      target: [givenAnswers.tenant_id, givenAnswers.request],
      set: { ...kept, created_at: sql`now()` },
    })
  return answer
}

/**
 * Does the work only once for a key that came with the request. Sending the same again within a day gets the first
 * answer, as long as what was made then still stands. Sending something else with that key is refused; `refusal` may say what was saved. Without a key the work is
 * simply done.
 */
export const onceByKey = async <T>(
  context: Context,
  key: unknown,
  work: () => T | Promise<T>,
  refusal?: (given: T) => Refusal,
) => (key ? answerOnce(context, String(key), await printOf(context.body), work, refusal) : work())

/**
 * Reads the key that every form sends in a header. Must run before the body is changed. The captcha does not count,
 * because each try has a new one.
 */
export const readKey = async (context: Context) => {
  const { header, query, branch } = context
  const { recaptcha: _, ...body } = context.body
  const key = header('idempotency-key')
  if (key) context.once = { key, contents: await printOf([query, branch, body]) }
}

/** Answers a request in its transaction, or gives the earlier answer if it was sent before. */
const once = <T>(context: Context, work: () => T | Promise<T>) =>
  context.once ? answerOnce(context, context.once.key, context.once.contents, work) : work()

/**
 * The same for any request. Those of strangers are not remembered, or they could fill the disk: what they store goes
 * through `storeOnce`, and is limited.
 */
export const onceForUsers = <T>(context: Context, work: () => T | Promise<T>) =>
  context.user || context.api_client ? once(context, work) : work()

/** The transaction in which an endpoint with `ownTransactions` stores the change. */
export const storeOnce = <T>(context: Context, store: (context: Context) => T | Promise<T>) =>
  transaction(context, async inside => once(inside, () => store(inside)))
