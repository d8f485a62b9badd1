/*
 * Connects the endpoints for folders and files to one table that holds both as rows. Listing,
 * reading, renaming and deleting are limited by `seenFiles`, and the last two also pass
 * `refuseProtected`. Uploads get their file from `receive` and insert its row inside `keepFile`.
 * The view endpoints look a row up by its slug alone.
 */
import { and, desc, eq, inArray, isNull, like, or, type SQL } from 'drizzle-orm'
import { bodySizes } from '../../core/body'
import { defineApp } from '../../core/app-module'
import { transaction, type Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asNumber } from '../../core/query'
import { forbidden, invalid, notFound } from '../../core/refusal'
import { resource, type ResourceOptions } from '../../core/resource'
import { raiseCreated } from '../../core/rows'
import { countTraffic } from '../../core/traffic'
import { inUse, protectedFiles, seenFiles } from './access'
import { answerFile, keepFile, newSlug, receive, removeFiles } from './disk'
import { fileRecord } from './record'
import { fileEntries } from './tables'
import { deleteForgotten, keepUpload, takesUploads } from './uploads'

type Row = typeof fileEntries.$inferSelect

const entries = 'modules/common/fm/entries'

/**
 * The root has no row of its own: entries there have a null `folder_id`, which an equality test in
 * SQL would never match. A missing or zero `folder_id` therefore lists the root.
 */
const openFolder = ({ query }: Context) => {
  const folder = asNumber(query.folder_id)
  return and(
    folder ? eq(fileEntries.folder_id, folder) : isNull(fileEntries.folder_id),
    eq(fileEntries.disk, String(query.disk || 'default')),
  )
}

const folderOf = async ({ db }: Context, id: unknown) => {
  if (!id) return undefined
  const [folder] = await db
    .select()
    .from(fileEntries)
    .where(and(eq(fileEntries.id, Number(id)), eq(fileEntries.is_folder, true)))
  if (!folder) throw invalid({ folder_id: 'missing_record' })
  return folder
}

/**
 * The path consists of slugs, so a later renaming leaves it valid. With the slug `b`, a folder
 * under `/a` gets `/a/b` and one in the root gets `/b`. `remove` relies on this form.
 */
const completeFolder = async (context: Context, values: Partial<Row>) => {
  const slug = newSlug()
  const parent = await folderOf(context, values.folder_id)
  const virtual_path = `${parent?.virtual_path ?? ''}/${slug}`
  Object.assign(values, { is_folder: true, slug, virtual_path, member_id: context.member?.id })
}

const refuseProtected = async (context: Context, entries: SQL | undefined) => {
  // One protected entry is enough to refuse the whole set. An undefined condition would drop out
  // of `and`, and then all protected files would count.
  if (await context.db.$count(fileEntries, and(entries, await protectedFiles(context)))) throw forbidden()
}

const renaming: ResourceOptions<typeof fileEntries> = {
  methods: ['update'],
  fields: ['name', 'description'],
  scope: seenFiles,
  check: (context, _values, before) => refuseProtected(context, eq(fileEntries.id, before!.id)),
}

/**
 * Deletes a folder with its content, if the caller may delete all of that. The files are deleted from the disk only
 * after the commit.
 */
const remove = async (context: Context, entry: Row) => {
  const { db, tenant, afterCommit } = context
  // Not awaited, because it becomes a subquery of `going` and runs anew in each statement. The
  // slash before the wildcard keeps siblings out: for `/a` it matches `/a/b` but not `/ab`.
  const within = db
    .select({ id: fileEntries.id })
    .from(fileEntries)
    .where(or(eq(fileEntries.id, entry.id), like(fileEntries.virtual_path, `${entry.virtual_path}/%`)))
  const going = or(eq(fileEntries.id, entry.id), inArray(fileEntries.folder_id, within))
  await refuseProtected(context, going)
  // Files of records stay, even if they were uploaded while this folder happened to be open.
  if (entry.is_folder)
    await db
      .update(fileEntries)
      .set({ folder_id: null })
      .where(and(eq(fileEntries.is_folder, false), going, await inUse(context)))
  // Files just moved to the root no longer match `going`, so they stay on the disk. The slugs must
  // be read now, because the delete below also takes the rows inside the folder through the
  // cascade on `folder_id`.
  const files = await db
    .select({ slug: fileEntries.slug })
    .from(fileEntries)
    .where(and(eq(fileEntries.is_folder, false), going))
  await db.delete(fileEntries).where(eq(fileEntries.id, entry.id))
  afterCommit(() =>
    removeFiles(
      tenant.id,
      files.map(({ slug }) => slug),
    ),
  )
}

/** The answer has no message, because the list of uploads already shows each result. */
const stored = async (context: Context, row: Row) => {
  const [data] = await raiseCreated(context, fileRecord, [row])
  return { data }
}

const upload = async (context: Context) =>
  keepFile(context, await receive(context.body.file), async (inner, insert) => {
    const values = await readInput(inner, fileEntries, ['folder_id', 'disk', 'description', 'of_record'], context.body)
    // Called only for its refusal: the id must belong to an existing folder, not to a file.
    await folderOf(inner, values.folder_id)
    return stored(inner, await insert(values))
  })

const uploadPublic = async (context: Context) => ({ data: await keepUpload(context, context.body.file) })

const findBySlug = async ({ db, params }: Context) =>
  (await db.select().from(fileEntries).where(eq(fileEntries.slug, params.slug)))[0]

const view = async (context: Context) => answerFile(context, await transaction(context, findBySlug))

/** The address contains the tenant, because the browser sends no headers for an image tag. */
const viewByAddress = async (context: Context) => {
  // `abc` becomes NaN and `1.5` is no integer: both are answered as not found before a tenant's
  // database is opened.
  const tenant = Number(context.params.tenant)
  if (!Number.isSafeInteger(tenant)) throw notFound()
  const found = await context.inLine!(() => context.database.tenant(tenant, db => findBySlug({ ...context, db })))
  const file = await answerFile(context, found)
  countTraffic(context.database, tenant, [file])
  return file
}

const endpoints = [
  ...resource(entries, fileRecord, {
    methods: ['list'],
    fields: [],
    // Only the list depends on the open folder. Reading and deleting by id are defined separately,
    // so they work without `folder_id`.
    scope: async context => and(openFolder(context), await seenFiles(context)),
    order: [desc(fileEntries.is_folder), desc(fileEntries.created_at), desc(fileEntries.id)],
    perPage: 25,
  }),
  ...resource(entries, fileRecord, { methods: ['get', 'delete'], fields: [], scope: seenFiles, remove }),
  post(entries, upload, { ownTransactions: true, largestBody: bodySizes.upload }),
  post(`${entries}/public`, uploadPublic, takesUploads),
  ...resource(`${entries}/files`, fileRecord, renaming),
  ...resource(`${entries}/folders`, fileRecord, {
    methods: ['create'],
    fields: ['name', 'description', 'folder_id', 'disk'],
    complete: completeFolder,
  }),
  ...resource(`${entries}/folders`, fileRecord, renaming),
  get('modules/common/fm/view/{slug}', view, { for: 'anyone', ownTransactions: true }),
  get('files/{tenant}/{slug}/{name}', viewByAddress, { central: true }),
]

/**
 * Uploads become due after one day without a record. With an hourly run, one can therefore stay
 * for about 25 hours.
 */
const routines = { delete_forgotten_uploads: { everyMinutes: 60, run: deleteForgotten } }

export default defineApp({ endpoints, routines })
