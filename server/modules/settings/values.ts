import { findSettingDefinition, settingGroups, type SettingDefinition } from '@contract/settings'
import { and, eq } from 'drizzle-orm'
import { among } from '../../core/columns'
import { readOnce, type Context } from '../../core/context'
import { refusalOf } from '../../core/endpoint'
import { idsOf, record, type RecordFrom } from '../../core/record'
import { seal, unseal } from '../../core/sealed'
import { opensRecords } from '../../core/visible-record'
import { attachedFiles } from '../files/record'
import { settings } from './tables'

type Row = typeof settings.$inferSelect

/** The value in the form in which the database stores it. */
export const storable = ({ private: hidden }: SettingDefinition, value: unknown) =>
  hidden && value !== null ? { sealed: seal(value) } : value

const definition = ({ group, key }: Pick<Row, 'group' | 'key'>) => findSettingDefinition(group, key)

/**
 * Decrypts only settings that are defined as private. Otherwise somebody could copy an encrypted value into another
 * setting and read it there.
 */
const open = (row: Row) => {
  const sealed = (row.value as { sealed?: string } | null)?.sealed
  return sealed && definition(row)?.private ? unseal(sealed) : row.value
}

export const settingRecord = record(settings, {
  value: (_, rows: Row[]) => rows.map(open),
  attachable: (_, rows: Row[]) => rows.map(row => Boolean(definition(row)?.attachable)),
  private: (_, rows: Row[]) => rows.map(row => Boolean(definition(row)?.private)),
  files: attachedFiles(settings),
})

export type Setting = RecordFrom<typeof settingRecord>

const named = ({ group, key }: Pick<Row, 'group' | 'key'>) => and(eq(settings.group, group), eq(settings.key, key))

export const storedSetting = async (context: Context, name: Pick<Row, 'group' | 'key'>) =>
  (await settingRecord.select(context, named(name))).at(0)

export const mayRead = ({ user, member, can }: Context, { read }: SettingDefinition) => {
  if (read === 'public') return true
  if (read === 'user') return Boolean(user)
  if (read === 'member') return Boolean(member)
  return read === 'owner' ? Boolean(member?.is_owner) : can(read)
}

export const mayWrite = (context: Context, { write }: SettingDefinition) => {
  const { member } = context
  if (typeof write !== 'string') return Boolean(member) && !refusalOf(context, { path: 'modules/settings', ...write })
  return write === 'owner' ? Boolean(member?.is_owner) : context.can(write)
}

// Everybody can see the company's logo, but not everybody can delete it.
opensRecords(settings, async (context, purpose) => {
  const may = purpose === 'view' ? mayRead : mayWrite
  const rows = await context.db.select({ id: settings.id, group: settings.group, key: settings.key }).from(settings)
  const open = rows.filter(row => {
    const defined = definition(row)
    return defined && may(context, defined)
  })
  return among(settings.id, idsOf(open))
})

/** All stored settings that the caller may read. Visitors get the public ones. */
export const readableSettings = async (context: Context) => {
  const rows = await context.db.select().from(settings).orderBy(settings.id)
  const readable = rows.filter(row => {
    const defined = definition(row)
    return defined && mayRead(context, defined)
  })
  return settingRecord.complete(context, readable)
}

/** For some groups the screens use another name than the database. Both names find the setting. */
export const findDefinition = (group: unknown, key: unknown) =>
  findSettingDefinition(settingGroups[group as keyof typeof settingGroups] ?? group, String(key))

/** A setting for use by the server itself: the stored value, or else the default. */
export const settingValue = async <T = any>({ db }: Pick<Context, 'db'>, group: string, key: string): Promise<T> => {
  const { value, cast = (given: unknown) => given } = findSettingDefinition(group, key)!
  const [row] = await readOnce(db, `setting ${group}.${key}`, () =>
    db.select().from(settings).where(named({ group, key })),
  )
  return cast(row ? open(row) : value) as T
}
