/*
 * Groups documents that follow one another into chains and offers these for reading. Other modules
 * register a `describe` function for their table; each record event of such a table then runs
 * through it and ends in `link` or `unlink`. A document is found by its type and id, so saving it
 * again updates its link instead of adding a second one. A chain that loses its last link is
 * deleted.
 */
import { and, asc, desc, eq, notExists } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { numbersOf } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { many, one, record, type AnyRow, type RecordFrom } from '../../core/record'
import { during, resource } from '../../core/resource'
import type { Reference } from '../books'
import { shortCustomer } from '../customers'
import { chainLinks, transactionChains, type LinkState } from './tables'

interface ChainedDocument {
  document: Reference
  /** The default is the customer of the document that it follows. */
  customer_id?: number | null
  member_id: number | null
  /** The document from which it was created. Without one, it begins a new chain. */
  follows?: Reference | null
  state?: LinkState
}

type Describe = (record: AnyRow) => ChainedDocument | undefined

/**
 * A second registration for the same table replaces the first.
 */
const descriptions = new Map<PgTable, Describe>()

/**
 * Adds the records of a table to the chains, by their events. Records for which `describe` returns nothing are left
 * out.
 */
export const defineChainedDocument = (table: PgTable, describe: Describe) => void descriptions.set(table, describe)

const linkOf = async ({ db }: Context, { type, id }: Reference) => {
  const named = and(eq(chainLinks.reference_type, type), eq(chainLinks.reference_id, id))
  return (await db.select().from(chainLinks).where(named)).at(0)
}

/**
 * The delete itself tests for remaining links, so callers need not know whether the chain is
 * empty. They must move or delete their link first, or it would still hold the chain.
 */
const dropIfEmpty = ({ db }: Context, id: number) => {
  const links = db.select().from(chainLinks).where(eq(chainLinks.chain_id, id))
  return db.delete(transactionChains).where(and(eq(transactionChains.id, id), notExists(links)))
}

const unlink = async (context: Context, document: Reference) => {
  const link = await linkOf(context, document)
  if (!link) return
  await context.db.delete(chainLinks).where(eq(chainLinks.id, link.id))
  await dropIfEmpty(context, link.chain_id)
}

const link = async (context: Context, chained: ChainedDocument, created_at?: Date) => {
  const { document, follows, member_id, state = {} } = chained
  const { db } = context
  const own = await linkOf(context, document)
  const earlier = follows ? await linkOf(context, follows) : undefined
  // Only undefined falls back to the earlier document's customer; null is kept and means that
  // there is none.
  const customer_id = chained.customer_id === undefined ? earlier?.customer_id : chained.customer_id
  const head = { customer_id, member_id }
  // The followed document's chain wins over the document's own. If a document in chain 7 now
  // follows one in chain 4, its link moves to 4, and 7 is dropped if nothing else is in it. Other
  // links in 7 stay there.
  const chain_id =
    earlier?.chain_id ??
    own?.chain_id ??
    (
      await db
        .insert(transactionChains)
        .values({ ...head, created_at })
        .returning()
    )[0].id
  const values = { chain_id, customer_id, reference: state, reference_type: document.type, reference_id: document.id }
  if (!own) return db.insert(chainLinks).values({ ...values, created_at })

  await db.update(chainLinks).set(values).where(eq(chainLinks.id, own.id))
  if (own.chain_id !== chain_id) return dropIfEmpty(context, own.chain_id)
  // The link with the lowest id decides the customer and member of the whole chain, so changes to
  // later documents leave these alone.
  const [first] = await db.select().from(chainLinks).where(eq(chainLinks.chain_id, chain_id)).orderBy(chainLinks.id)
  if (first.id === own.id) await db.update(transactionChains).set(head).where(eq(transactionChains.id, chain_id))
}

onRecordEvent((context, { name, table, record }) => {
  const described = descriptions.get(table)?.(record)
  return (
    described &&
    (name === 'deleted' ? unlink(context, described.document) : link(context, described, record.created_at))
  )
})

const customer = one('customer_id', () => shortCustomer)
const linkRecord = record(chainLinks, {
  customer,
  // Takes all rows at once, so the numbers are looked up in one call and not per link.
  number: (context: Context, rows: (typeof chainLinks.$inferSelect)[]) =>
    numbersOf(
      context,
      rows.map(({ reference_type: type, reference_id: id }) => ({ type, id })),
    ),
})
const chainRecord = record(transactionChains, {
  customer,
  links: many(
    () => linkRecord,
    'chain_id',
    ({ created_at, id }) => [asc(created_at), asc(id)],
  ),
})

export type TransactionChain = RecordFrom<typeof chainRecord>

export default resource('modules/common/core/transaction-chains', chainRecord, {
  methods: ['list', 'get'],
  fields: [],
  member: 'member_id',
  order: [desc(transactionChains.created_at), desc(transactionChains.id)],
  filters: ['customer_id'],
  where: { date_range: (range, context) => during(transactionChains.created_at, range, context) },
})
