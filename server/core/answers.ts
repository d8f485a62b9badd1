import { randomUUID } from 'node:crypto'
import type { Context } from './context'
import { asNumber } from './query'
import { say, type ServerText, type Words } from './texts'

export const paging = ({ query }: Context, standard = 15) => {
  const page = Math.min(1_000_000, Math.max(1, Math.floor(asNumber(query.page) ?? 1)))
  const per_page = Math.min(500, Math.max(1, Math.floor(asNumber(query.per_page) ?? standard)))
  return { page, per_page, offset: (page - 1) * per_page }
}

export const paged = <T>(
  data: T[],
  total: number,
  { page, per_page, offset }: ReturnType<typeof paging>,
  extra?: unknown,
) => ({
  data,
  current_page: page,
  last_page: Math.max(1, Math.ceil(total / per_page)),
  per_page,
  total,
  from: data.length ? offset + 1 : null,
  to: data.length ? offset + data.length : null,
  ...(extra !== undefined && { extra }),
})

/** An answer that is JSON already. */
export class Written {
  constructor(readonly json: string) {}
}

/**
 * An answer with a list that the database has already written as JSON. The list is passed on unread, because parsing
 * and writing thousands of entries again would take longer than everything else.
 */
export const withWritten = <T, Entry>(answer: (list: Entry[]) => T, entries: string) => {
  const place = randomUUID()
  const around = JSON.stringify(answer(place as never))
  return new Written(around.replace(`"${place}"`, () => `[${entries}]`)) as T
}

/** The answer to a change: the client shows its title for a moment. */
export const done = ({ locale }: Context, text: ServerText, data?: unknown) => ({
  status: 'success',
  title: say(locale, text),
  message: null,
  ...(data !== undefined && { data }),
})

/** The same answer with one more sentence. */
export const adding = <Answer extends { message: string }>({ locale }: Context, answer: Answer, text: Words) => ({
  ...answer,
  message: `${answer.message}. ${say(locale, text)}.`,
})
