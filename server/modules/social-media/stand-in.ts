/*
 * Simulates a company's pages in the database, so that messaging works without another host. The
 * pages themselves are not stored: they are worked out from the company's id and name, so company
 * 7 has the pages 701 and 702. People write through `receiveMessage`, members answer through
 * `reply`, and both add rows to one table. Conversations are not stored either, but are the rows
 * that share a page and a person.
 */
import { createHash } from 'node:crypto'
import { pageChannelName, pageMessageEvent, privateChannel } from '@contract/realtime'
import { and, desc, eq, lt } from 'drizzle-orm'
import { text } from 'drizzle-orm/pg-core'
import { flag, table } from '../../core/columns'
import { transaction, type Context } from '../../core/context'
import { asId } from '../../core/query'
import { publish } from '../../core/realtime'
import { notFound } from '../../core/refusal'
import type { Tenant } from '../../core/tenants'
import { serverSettings } from '../../settings'
import {
  messagesInPage,
  type ConnectedPage,
  type Conversation,
  type ConversationGroup,
  type PageMessageReceived,
} from './messaging'

/** All messages on the simulated pages. */
const standInMessages = table(
  'stand_in_page_messages',
  {
    page_id: text().notNull(),
    person_id: text().notNull(),
    person_name: text().notNull(),
    from_page: flag(),
    message: text().notNull(),
  },
  { indexes: [['page_id', 'person_id']] },
)

type Row = typeof standInMessages.$inferSelect

/** Channels are named after pages, so two companies must never have the same page id. */
export const standInGroups = ({ id, name }: Tenant): ConversationGroup[] =>
  (serverSettings.PAGES_STAND_IN ? [name, `${name} Support`] : []).map((title, place) => ({
    id: `${id}0${place + 1}`,
    name: title,
    picture: { data: { url: null } },
    simulated: true,
  }))

const personOf = ({ person_id: id, person_name: name }: Row) => ({ id, name })
const messageId = ({ id }: Row) => `m_${id}`

const simulated = (context: Context, group: ConversationGroup): ConnectedPage => {
  const page = { id: group.id, name: group.name }
  const onPage = eq(standInMessages.page_id, page.id)
  // The newest row comes first. `before` is the id of the last row already shown and is itself
  // left out; without it, reading starts at the newest.
  const writtenWith = ({ db }: Context, personId: string, before?: number) =>
    db
      .select()
      .from(standInMessages)
      .where(and(onPage, eq(standInMessages.person_id, personId), before ? lt(standInMessages.id, before) : undefined))
      .orderBy(desc(standInMessages.id))

  return {
    group,
    async conversations() {
      // PostgreSQL keeps the first row for each person, so the descending id makes that the latest
      // message. The order must begin with the same column as the distinct.
      const latest = await transaction(context, ({ db }) =>
        db
          .selectDistinctOn([standInMessages.person_id])
          .from(standInMessages)
          .where(onPage)
          .orderBy(standInMessages.person_id, desc(standInMessages.id)),
      )
      // The query had to sort by person, so the conversations are put in order of their latest
      // message only here.
      return latest
        .sort((a, b) => b.id - a.id)
        .map((row): Conversation => ({
          id: `t_${row.person_id}`,
          participants: { data: [personOf(row), page] },
          snippet: row.message,
          updated_time: row.created_at.toISOString(),
        }))
    },
    async messages(conversationId, after) {
      // `slice(2)` removes the `t_` that `conversations` has put before the person's id. One row
      // more than a page holds is read, just to learn whether older ones exist: of 26 found, 25
      // are shown and the id of the 25th becomes the cursor.
      const found = await transaction(context, inside =>
        writtenWith(inside, conversationId.slice(2), asId(after)).limit(messagesInPage + 1),
      )
      const rows = found.slice(0, messagesInPage)
      return {
        data: rows.map(row => ({
          id: messageId(row),
          message: row.message,
          from: row.from_page ? page : personOf(row),
          created_time: row.created_at.toISOString(),
        })),
        ...(found.length > rows.length && { paging: { cursors: { after: String(rows.at(-1)!.id) } } }),
      }
    },
    reply: (personId, message) =>
      transaction(context, async inside => {
        // A page can answer only people who have written to it.
        const [last] = await writtenWith(inside, personId).limit(1)
        if (!last) throw notFound()
        // The name is copied from the person's latest row, because `conversations` takes it from
        // whichever row is newest, and that may be the page's own answer.
        const { page_id, person_id, person_name } = last
        const answer = { page_id, person_id, person_name, from_page: true, message }
        return messageId((await inside.db.insert(standInMessages).values(answer).returning())[0])
      }),
  }
}

export const standInPages = (context: Context) => standInGroups(context.tenant).map(group => simulated(context, group))

/** Lets a person with this name write to a simulated page. */
export const receiveMessage = async (context: Context, page_id: string, person_name: string, message: string) => {
  if (!standInGroups(context.tenant).some(({ id }) => id === page_id)) throw notFound()
  // The same name on the same page gives the same id, so "Dalia" and "dalia" continue one
  // conversation. On another page that name is another person.
  const person_id = createHash('sha256').update(`${page_id} ${person_name.toLowerCase()}`).digest('hex').slice(0, 16)
  // This writes with the caller's `context.db` and opens no transaction of its own, unlike the
  // functions of a page.
  const [row] = await context.db
    .insert(standInMessages)
    .values({ page_id, person_id, person_name, message })
    .returning()
  const told: PageMessageReceived = {
    message: { sender: { id: person_id }, recipient: { id: page_id }, message: { mid: messageId(row), text: message } },
  }
  // Published only after the commit, so that listeners do not hear of a message that is then
  // rolled back. Nothing waits for the publishing to finish.
  context.afterCommit(() => void publish(privateChannel(pageChannelName(page_id)), pageMessageEvent, told))
  return row
}
