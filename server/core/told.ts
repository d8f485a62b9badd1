import type { PermissionKey } from '@contract/apps'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Context } from './context'
import type { Field } from './record'

/** Columns that only callers with one of these rights receive. */
export const toldTo = <T extends PgTable, Name extends keyof T['$inferSelect'] & string>(
  _table: T,
  names: readonly Name[],
  ...keys: PermissionKey[]
) =>
  Object.fromEntries(
    names.map(name => [
      name,
      ({ can }: Context, rows: T['$inferSelect'][]) => rows.map(row => (can(...keys) ? row[name] : undefined)),
    ]),
  ) as unknown as { [N in Name]: Field<T['$inferSelect'][N]> }
