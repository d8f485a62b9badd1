/*
 * Registers, when it is loaded, a handler that turns record events into audit entries, and offers
 * these entries to admins through a list and a get endpoint. The handler splits the changed pairs
 * into old and new values, shortens long ones, adds who acted and which parent the record has, and
 * hands the entry to atOnce with a callback that inserts a list of them. A separate task in the
 * app's needs overwrites secret values in entries that are already stored.
 */
import { auditParentKeys } from '@contract/models'
import { and, eq, getTableColumns, inArray, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { defineApp } from '../../core/app-module'
import { kindOf, markOf, tables } from '../../core/columns'
import { atOnce, type Context } from '../../core/context'
import { hiddenChange, onRecordEvent, type RecordEvent } from '../../core/events'
import { asIds, beginningOf } from '../../core/query'
import { record, type RecordFrom } from '../../core/record'
import { during, resource } from '../../core/resource'
import { insertAll } from '../../core/rows'
import { members } from '../team/tables'
import { audits } from './tables'

type Row = typeof audits.$inferSelect

/**
 * The user comes from the entry's own columns, without a look at the users table. An entry without
 * a user_id gives null, so the result has one place for each row.
 */
const auditRecord = record(audits, {
  user: (_, rows: Row[]) => rows.map(({ user_id, user_name }) => (user_id ? { id: user_id, name: user_name } : null)),
})

export type Audit = RecordFrom<typeof auditRecord>

const longest = 1000

/** The beginning of a long text says enough, and whole texts would fill the table. */
const shortened = (value: unknown) => {
  // Values other than strings are measured by their JSON. Up to 1000 characters the value itself
  // is kept; from 1001 on even an object becomes a cut string. Undefined turns into null, because
  // JSON would drop its key.
  const text = typeof value === 'string' ? value : (JSON.stringify(value) ?? '')
  return text.length > longest ? `${beginningOf(text, longest)}…` : (value ?? null)
}

const parentOf = ({ table, record }: RecordEvent) => {
  const key = auditParentKeys[kindOf(table)]
  if (!key) return undefined
  // The column named by the key tells through its reference which table the parent is in. Without
  // a reference there is no parent to store.
  const parent = markOf((getTableColumns(table) as Record<string, PgColumn>)[key]).refersTo?.()
  return parent && { parent_model: kindOf(parent), [key]: record[key] }
}

/** What a deleted record held. Its empty fields say nothing. */
const heldBy = ({ table, record }: RecordEvent) =>
  Object.fromEntries(
    Object.keys(getTableColumns(table))
      .filter(name => name !== 'id' && name !== 'tenant_id' && (record[name] ?? null) !== null)
      .map(name => [name, shortened(record[name])]),
  )

onRecordEvent((context, event) => {
  const { user, api_client } = context
  const changes = Object.entries(event.changes)
  // Somebody who saves a form without changes has done nothing.
  if (event.name === 'updated' && !changes.length) return
  // Each pair holds the old value at 0 and the new one at 1.
  const values = (index: 0 | 1) => Object.fromEntries(changes.map(([name, pair]) => [name, shortened(pair[index])]))
  const isGone = event.name === 'deleted'
  const entry: typeof audits.$inferInsert = {
    user_id: user?.id,
    user_name: user?.name,
    api_client_id: api_client?.id,
    event: event.name,
    auditable_type: kindOf(event.table),
    auditable_id: event.record.id,
    auditable: parentOf(event),
    old_values: isGone ? { ...heldBy(event), ...values(0) } : values(0),
    new_values: isGone ? {} : values(1),
  }
  atOnce(context, 'audits', entry, entries => insertAll(context, audits, entries))
})

const endpoints = resource('modules/common/core/audits', auditRecord, {
  methods: ['list', 'get'],
  fields: [],
  rights: { view: 'admin' },
  where: {
    date_range: (value, context) => during(audits.created_at, value, context),
    member_id: (value, { db }) => {
      const ids = asIds(value)
      if (!ids.length) return undefined
      // Entries store user ids, but the filter receives member ids, so a subquery translates them.
      return inArray(audits.user_id, db.select({ id: members.user_id }).from(members).where(inArray(members.id, ids)))
    },
  },
})

/** Only for data from before 2026-12-30: removes the values of secret columns. */
const hideSecrets = async ({ db }: Context) => {
  for (const [table] of tables)
    for (const [name, column] of Object.entries(getTableColumns(table))) {
      if (!markOf(column).secret) continue
      // The pair gives one object for the old and one for the new values. Merged with ||, its key
      // replaces the stored one and leaves the others.
      const [old_values, new_values] = hiddenChange.map(hidden => JSON.stringify({ [name]: hidden }))
      await db
        .update(audits)
        .set({
          old_values: sql`${audits.old_values} || ${old_values}::jsonb`,
          new_values: sql`${audits.new_values} || ${new_values}::jsonb`,
        })
        .where(and(eq(audits.auditable_type, kindOf(table)), sql`jsonb_exists(${audits.old_values}, ${name})`))
    }
}

export default defineApp({ endpoints, needs: { hidden_secrets: hideSecrets } })
