/*
 * Builds the endpoints that the kinds of purchase document share, from a description of each kind.
 * A save first goes through `complete`, which fills in rate, lines and totals, then through
 * `check`, which relies on those values, and finally through `saved`, which calls the kind's
 * `follow`. Canceling sets a date and ends in the same `follow`, so journals and whatever else
 * depends on a document are updated in one place. The helpers before that turn a stored document
 * into a posting or into goods for a note.
 */
import { branchNumber } from '@contract/branch-number'
import { appRegistry, type PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { sumMoney } from '@contract/money'
import { landedLines } from '@contract/purchases'
import { hasOpenGoods, type LineOfGoods } from '@contract/stock-transactions'
import { isTruthy } from '@contract/values'
import { and, eq, max, sql } from 'drizzle-orm'
import { adding, done } from '../../core/answers'
import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { del, get, type Endpoint } from '../../core/endpoint'
import { asId } from '../../core/query'
import type { AnyRecordType, RecordType } from '../../core/record'
import { notFound, Refusal, type FieldErrors } from '../../core/refusal'
import { byTextOf, during, resource, type ResourceOptions } from '../../core/resource'
import { updateRow } from '../../core/rows'
import type { Words } from '../../core/texts'
import { baseCurrency } from '../common/exchange-rates'
import { credit, debit, holdBooks } from '../books'
import { documentRate } from '../common/exchange-rates'
import { attachFiles } from '../files/record'
import { movedFor, quantityOf, type StockSource } from '../stock'
import { suppliers } from '../suppliers/tables'
import { ofPaidStatus } from './debts'
import { stateOf, type Kind } from './kinds'
import { completeLines, completeTotals, faultsOfTotals, type PurchaseLine } from './lines'
import type { DocumentRow, DocumentTable } from './tables'
import { texts } from './texts'

export const base = 'modules/pms'

const mostDueDays = 3650

/**
 * What a request may set on every kind of document. `total` is not among these fields, as totals
 * are worked out on the server.
 */
const commonFields = [
  'supplier_id',
  'invoice_number',
  'start_date',
  'is_draft',
  'notes',
  'terms',
  'currency',
  'currency_rate',
  'percentage_discount',
  'discount_value',
  'shipping_cost',
  'other_cost',
  'extra_tax',
  'percentage_adv_payment',
  'adv_payment_value',
  'adv_payment_paid',
  'adv_payment_details',
]

/**
 * Looks only at the id, so canceled documents and drafts are found too, and callers have to check
 * the state themselves. Without a row the result is undefined.
 */
export const findDocument = async <Table extends DocumentTable>({ db }: Context, table: Table, id: number) =>
  (
    await db
      .select()
      .from(table as DocumentTable)
      .where(eq(table.id, id))
  ).at(0) as Table['$inferSelect'] | undefined

export const supplierOf = ({ supplier_id }: DocumentRow) => ({ type: modelClass.supplier, id: supplier_id })

/** What an invoice books while it is published. A return books the opposite. */
export const postingOf = (document: DocumentRow) => {
  const { total, total_tax, extra_tax_amount, currency } = document
  // Purchases take what is left after both taxes, so that the debits equal the credit: a total of
  // 115 with 14 of tax and 1 of extra tax gives 100 + 14 + 1 against 115.
  const lines = [
    debit('purchases', sumMoney([total, -total_tax, -extra_tax_amount], currency)),
    debit('vatIn', total_tax),
    debit('taxPrepaid', extra_tax_amount),
    credit(supplierOf(document), total),
  ]
  // A document that is not open still gets a posting, but with no lines. So callers can post after
  // every save or cancellation without telling the cases apart.
  return {
    date: document.start_date,
    branch_id: document.branch_id,
    number: branchNumber(document),
    currency,
    rate: document.currency_rate,
    lines: stateOf(document) === 'open' ? lines : [],
  }
}

/** A document's goods, for notes that are created from it. A canceled document allows no notes. */
export const stockSourceOf = async (
  context: Context,
  kind: Kind,
  moves: StockSource['moves'],
  document?: DocumentRow,
) => {
  // A document that was not found is treated like a canceled one, so callers can pass on the
  // result of `findDocument` as it is.
  if (!document || document.canceled_at) return
  const items = await kind.lines.stored(context, document.id)
  const lines = landedLines({ ...document, items }, await baseCurrency(context))
  // `cost` and `price` are both the landed cost of one unit, while `worth` belongs to the whole
  // line.
  return {
    moves,
    party_id: document.supplier_id,
    lines: lines.map(({ id, item_id, quantity, unit_cost, worth, expires_at }) => ({
      id,
      item_id,
      quantity,
      expires_at,
      worth,
      cost: unit_cost,
      price: unit_cost,
    })),
  }
}

/**
 * What sets one kind of document apart. When only tracking fields change, `complete` and `check`
 * are skipped, but `follow` still runs, so it must cope with a document whose amounts are the same
 * as before.
 */
interface Description<Table extends DocumentTable, Row = Table['$inferSelect']> {
  path: string
  kind: Kind
  record: Pick<AnyRecordType, 'complete'> & { table: Table }
  /**
   * `update` also allows viewing and canceling; there is no separate right for either.
   */
  rights: Record<'view' | 'create' | 'update', PermissionKey>
  /** Rights that allow opening a single document, but not the list. */
  openedBy?: PermissionKey[]
  /** The field under which the form gets a proposed number for a new document. */
  proposes: 'invoice_id' | 'order_id'
  fields?: (keyof Row & string)[]
  /** Fields that can still be changed when all others cannot. */
  tracking?: readonly (keyof Row & string)[]
  /** By which note the goods move. Whoever saves a published document is told so, as long as they wait for it. */
  movedBy?: Words
  /** Without the warehouses app, a published document can still be edited. */
  staysEditable?: boolean
  /**
   * These are added after the shared filters, so one with the same name replaces the shared one.
   */
  where?: ResourceOptions['where']
  /** May set values on the document; they are stored. */
  complete?(context: Context, document: Row, before?: Row): Promise<unknown>
  /** Additional rules for this kind of document. */
  check?(context: Context, document: Row, before: Row | undefined, lines: PurchaseLine[]): Promise<FieldErrors | void>
  /** Called after a document was saved or canceled. Updates what depends on it, such as journals and stock. */
  follow(context: Context, document: Row, before?: Row): Promise<unknown>
}

/** The endpoints for one kind of purchase document. Such documents are canceled and never deleted. */
export const documentEndpoints = <Table extends DocumentTable>(described: Description<Table>): Endpoint[] => {
  const { kind, rights, proposes, fields = [], tracking = [], ...own } = described
  // Queries here use the table of `kind`, while reading and saving go through `record`, so both
  // must name the same table.
  const { table } = kind
  const record = described.record as unknown as RecordType<DocumentTable>
  const ofKind = own as Pick<Description<DocumentTable>, 'follow' | 'complete' | 'check'>
  const { follow } = ofKind
  const path = `${base}/${own.path}`
  // The quantity moved so far for each item, according to the notes for this document. An empty
  // result means that no goods have moved.
  const movedOn = (context: Context, { id }: DocumentRow) => movedFor(context, [{ type: kind.type, id }])

  const checkEditable = async (context: Context, document: DocumentRow, before: DocumentRow, lines: PurchaseLine[]) => {
    const moved = await movedOn(context, before)
    if (!before.is_draft && moved.size) throw new Refusal(409, texts.has_notes)
    if (!before.is_draft && !own.staysEditable && !context.tenant.apps.includes(appRegistry.WSM.key))
      throw new Refusal(409, texts.published)
    // Only a draft gets here with moved goods, as a published document was refused above. If 8
    // pieces have moved, the draft may go down to 8 but not to 7, and its supplier has to stay.
    for (const [item, quantity] of moved)
      if (quantityOf(lines, item) < quantity || document.supplier_id !== before.supplier_id)
        throw new Refusal(409, texts.received)
  }

  // Sending items or files counts as more than tracking, even if they are the same as before. A
  // request that changes nothing passes, as `every` is true for an empty list.
  const onlyTracks = ({ body }: Context, values: object) =>
    [body.items, body.file_ids].every(sent => sent === undefined) &&
    Object.keys(values).every(name => (tracking as string[]).includes(name))

  const documents = resource(path, record, {
    methods: ['list', 'get', 'create', 'update'],
    fields: [...commonFields, ...fields] as (keyof DocumentRow)[],
    lines: { items: kind.lines },
    rights: { ...rights, view: [rights.view, rights.update] },
    search: ['display_id', 'invoice_number'],
    filters: ['supplier_id', 'is_draft'],
    where: {
      date_range: (range, context) => during(table.start_date, range, context),
      supplier: byTextOf(table.supplier_id, [suppliers.name]),
      paid_status: ofPaidStatus(kind),
      ...own.where,
    },
    async complete(context, values, before, { items: lines }) {
      // Comes before the early return because `follow` runs after every save, even if only
      // tracking fields have changed.
      await holdBooks(context)
      if (before && onlyTracks(context, values)) return
      // Later entries win: the current member is only the default for a new document, stored
      // values replace it, and sent values replace those.
      const document = { member_id: context.member!.id, ...before, ...values } as DocumentRow
      // The rate is passed as it was sent and not from the merged document, where a stored rate
      // would look like a new one.
      document.currency_rate = await documentRate(
        context,
        document.currency,
        values.currency_rate,
        before,
        document.start_date,
      )
      // Lines come before totals, and the kind's own `complete` comes last, so it can still
      // overrule calculated amounts.
      await completeLines(context, document, lines)
      await completeTotals(context, document, lines)
      await ofKind.complete?.(context, document, before)
      // Copies the whole document back, so that calculated values are stored and `check` sees a
      // full row instead of only what was sent.
      Object.assign(values, document)
    },
    async check(context, values, before, { items: lines }) {
      // Comes before the test for tracking fields, so a canceled document does not accept even
      // those.
      if (before?.canceled_at) throw new Refusal(409, texts.canceled)
      // Decides as `complete` did: the values are either still those that were sent, or the whole
      // row, which has more than tracking fields.
      if (before && onlyTracks(context, values)) return
      const document = values as DocumentRow
      if (before) await checkEditable(context, document, before, lines)
      const errors: FieldErrors = {
        ...(await ofKind.check?.(context, document, before, lines)),
        ...faultsOfTotals(document),
      }
      // Only some kinds have this field. The range includes 0 and the maximum, and it is negated
      // as a whole so that a text that is not a number, which fails both comparisons, is refused
      // as well.
      if ('due_days' in document && !(Number(document.due_days) >= 0 && Number(document.due_days) <= mostDueDays))
        errors.due_days = 'wrong'
      return errors
    },
    async saved(context, document, body, before) {
      await attachFiles(context, { type: table, id: document.id }, body.file_ids)
      await follow(context, document, before)
    },
  })

  // Allowed only as long as no goods have moved, for drafts too. `follow` gets the canceled row
  // and the one before, just as after a save, so the posting loses its lines.
  const cancel = async (context: Context) => {
    const before = await documents.row(context, context.params.id, 'update')
    await holdBooks(context)
    if (before.canceled_at) throw new Refusal(409, texts.canceled)
    if ((await movedOn(context, before)).size) throw new Refusal(409, texts.has_notes)
    const canceled = { canceled_at: now(context) }
    const saved = await updateRow(context, record, before, canceled, after => follow(context, after, before))
    return done(context, 'updated', saved)
  }

  // Numbers count within a branch: the one in the query, or else the branch the user works in.
  const inBranch = async (context: Context) =>
    eq(table.branch_id, asId(context.query.branch_id) ?? (await workingBranch(context)))

  const propose = async (context: Context) => {
    // Canceled documents count too, so their numbers are not proposed again. After 41 comes 42,
    // and a branch without documents starts at 1. Nothing is reserved by asking.
    const [{ last }] = await context.db
      .select({ last: max(table.display_id) })
      .from(table)
      .where(await inBranch(context))
    return { data: { [proposes]: (last ?? 0) + 1 } }
  }

  /** With `branched_id`, the path contains the document's number within its branch and not its id. */
  const byNumberToo = (show: Endpoint): Endpoint => ({
    ...show,
    can: [rights.view, rights.update, ...(own.openedBy ?? [])],
    async answer(context) {
      if (!isTruthy(context.query.branched_id)) return show.answer(context)
      // An id that cannot be read becomes 0, which is below the first proposed number.
      const numbered = and(sql`${table.display_id} = ${asId(context.params.id) ?? 0}`, await inBranch(context))
      const [found] = await context.db.select({ id: table.id }).from(table).where(numbered)
      if (!found) throw notFound()
      // Goes on with the id that was found, so the usual answer applies whatever limits it has to
      // this document as well.
      return show.answer({ ...context, params: { id: String(found.id) } })
    },
  })

  // Wraps create and update without changing what they save. The hint is added to the finished
  // answer, and only for an open document that still has goods to move.
  const telling = (save: Endpoint): Endpoint => ({
    ...save,
    async answer(context) {
      const answer = (await save.answer(context)) as { data: DocumentRow & { items: LineOfGoods[] }; message: string }
      const isOpen = stateOf(answer.data) === 'open' && context.tenant.apps.includes(appRegistry.WSM.key)
      return own.movedBy && isOpen && hasOpenGoods(answer.data.items) ? adding(context, answer, own.movedBy) : answer
    },
  })

  return [
    ...documents.served({ get: byNumberToo, create: telling, update: telling }),
    get(`${path}/form`, propose, { can: rights.create }),
    del(`${path}/{id}`, cancel, { can: rights.update }),
  ]
}
