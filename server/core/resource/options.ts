import type { AppKey, PermissionKey } from '@contract/apps'
import type { Carriers } from '@contract/carriers'
import type { SQL } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Purpose } from '../access'
import type { Context } from '../context'
import type { Access } from '../endpoint'
import type { Changes } from '../events'
import type { LineKinds, LinesRead, LinesStored } from '../lines'
import type { Offered } from '../pickers'
import type { Query } from '../query'
import type { AnyRow } from '../record'
import type { FieldErrors } from '../refusal'

// What an app can say about a resource.

type RowOf<T extends PgTable> = PgTable extends T ? AnyRow : T['$inferSelect']
type Name<T extends PgTable> = keyof RowOf<T> & string

type Keys = PermissionKey | PermissionKey[]

/**
 * The keys that an action needs. As an object they also say whose records it reaches: with a key of `all` everybody's
 * among those that he sees, with one of `own` only the caller's own, with one of `led` also those of the members whom he
 * leads. Without `own` and `led` everybody can change his own records. For viewing, `all` adds to what the caller sees
 * anyway.
 */
export type Right = Keys | { own?: Keys; all: Keys } | { led: Keys; all: Keys }

export interface Rights {
  view?: Right
  create?: Keys
  update?: Right
  delete?: Right
  /** Needed for spreadsheets, in addition to the right to view. */
  export?: Keys
}

/** Limits a list by the value of one query field. */
export type ListFilter = (value: any, context: Context) => SQL | undefined | Promise<SQL | undefined>

export interface ListPart {
  where: SQL
  order: SQL[]
}

/** The endpoints that a resource serves for each of its methods. */
export const endpointsOf = {
  list: ['list', 'export'],
  get: ['get'],
  create: ['create'],
  update: ['update', 'updateField'],
  delete: ['delete', 'deleteAll'],
} as const

type Method = keyof typeof endpointsOf
export type EndpointName = (typeof endpointsOf)[Method][number]

export interface ResourceOptions<
  T extends PgTable = PgTable,
  L extends LineKinds = Record<never, never>,
  Column = never,
> extends Pick<Access, 'for' | 'app'> {
  /** Not allowed here, use `rights`. A `can` that came from a spread would have no effect. */
  can?: never
  orIn?: never
  /** The only fields that a request can write. */
  fields: readonly Name<T>[]
  /** The lines of a document, by the names of their fields in the request. */
  lines?: L
  /** Fields that forms also send, but the server works out itself or has no use for. */
  ignores?: readonly string[]
  /** What the resource serves. The default is everything. */
  methods?: readonly Method[]
  rights?: Rights
  /**
   * A list to which records of several apps refer. Whoever may change those records may also change this one, unless
   * `rights` name another right.
   */
  carriers?: Carriers

  /** The columns that are searched for the query field `search`. */
  search?: readonly Name<T>[]
  /** The columns by which people call a record, if they are not those of `search`: see `isOther`. */
  called?: readonly Name<T>[]
  /** Columns by which a list can be filtered, under their own names. Of several values one has to match. */
  filters?: readonly Name<T>[]
  /** Further filters, by the name of the query field. */
  where?: Record<string, ListFilter>
  /** Limits the records for all requests. For the purpose "update" it must leave out what the caller can only read. */
  scope?: (context: Context, purpose: Purpose) => SQL | undefined | Promise<SQL | undefined>
  /**
   * What a list shows if its caller picks members, or asks only for what his team does: the column with the member, or a
   * condition. Who may see the records at all does not depend on it. The default is `member`.
   */
  narrowed?: Name<T> | ((context: Context) => SQL | undefined)
  /** The column with the member to whom the record belongs. Callers then see only the records of members whom they may see. */
  member?: Name<T>
  /** Further records that the caller reads, although they belong to members whom he does not lead. */
  alsoRead?: (context: Context) => SQL | undefined
  /**
   * The records that say what the caller himself earns. Only somebody else sets them, or the owner; he can read them like
   * any other.
   */
  earnings?: (context: Context) => SQL
  /** The column with the member whose own record it is, for `rights` that tell own records from others. The default is `member`. */
  author?: Name<T>
  /** Some callers can only read records: approvers, and members without the right to change any. */
  hasReaders?: true
  /** Members who work in this app can read these records too, without any right. */
  readIn?: AppKey
  /** For records that belong to all branches, such as people: what is read does not depend on the working branch. */
  everyBranch?: boolean

  /** A function can take the sorting of the request into account. */
  order?: SQL[] | ((context: Context) => SQL[])
  /** Divides a list into parts that follow each other. Each has its own order, so that an index can serve it. */
  parts?: (context: Context) => ListPart[] | undefined
  /** Without pages the answer is the whole list. */
  paged?: boolean | ((context: Context) => boolean)
  perPage?: number
  extra?: (context: Context, where: SQL | undefined) => Promise<unknown>
  /** Pickers ask for no page of the list. They get these query fields, unless they send them: `{ archived: false }`. */
  inPickers?: Query
  /** Members who may not view these records, but refer to them in others, get these fields of them in their pickers. */
  alsoForPickers?: Offered

  /**
   * Offers the list as a spreadsheet: all of it with `exportable`, or the 500 records of the part `should_export`. Only
   * `resource` knows the fields of its record, so options that are declared apart from it have no sheet.
   */
  sheet?: Column[] | ((context: Context) => Promise<Column[]>)
  /**
   * Also serves the sheet at `…/export`, with this method: the records `from` … `to` under these `filters`, with the chosen
   * `columns`.
   */
  rangedExport?: 'GET' | 'POST'

  /** The form sends files, so it sends its changes by POST and not by PUT. */
  postsChanges?: boolean
  /**
   * The rules look at no other record of this table, but for what no two may have. So the rows of a spreadsheet are all
   * stored at once.
   */
  apart?: true
  /** False for measurements: nobody waits for their events. */
  events?: boolean
  /** Completes the values and the lines before they are checked. The `former` lines are those that are stored. */
  complete?: (
    context: Context,
    values: Partial<RowOf<T>>,
    before: RowOf<T> | undefined,
    lines: LinesRead<L>,
    former: LinesStored<L>,
  ) => unknown
  /** More rules than those of the columns. */
  check?: (
    context: Context,
    values: Readonly<Partial<RowOf<T>>>,
    before: RowOf<T> | undefined,
    lines: LinesRead<L>,
    former: LinesStored<L>,
  ) => FieldErrors | void | Promise<FieldErrors | void>
  /** Stores what belongs to the record but lies in other tables. It can return what has changed there, as `tie` does. */
  saved?: (
    context: Context,
    row: RowOf<T>,
    body: AnyRow,
    before: RowOf<T> | undefined,
    lines: LinesRead<L>,
    /** What has changed in the lines. */
    changes: Changes,
    former: LinesStored<L>,
  ) => Promise<Changes | void>
  /** Replaces the deletion of the row. */
  remove?: (context: Context, row: RowOf<T>) => unknown
  /** What the audit log tells of a deleted record otherwise than its row does. */
  removed?: (row: RowOf<T>) => Changes
}
