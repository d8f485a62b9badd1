import { mayRepeat } from '@contract/customers'
import { plainLetters } from '@contract/letters'
import { and, eq, ne, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { repeats } from '../../core/import'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { plainOf } from '../../core/search'
import { filled, type Words } from '../../core/texts'
import { settingValue } from '../settings/values'
import { openableCustomers } from './access'
import { customerContacts, customers } from './tables'
import { texts } from './texts'

/** Which values may repeat in this company. Also makes checks for duplicates run one after the other. */
const duplicationRule = async (context: Context) => {
  const allowed = mayRepeat(await settingValue(context, 'shared', 'customer_duplication'))
  if (!allowed.phone) await takeTurns(context, 'customers')
  return allowed
}

/** Where a kind of companies has its names and numbers. */
export interface Named {
  id: PgColumn
  name: PgColumn
  /** The column of its contacts that refers to it. */
  owner: PgColumn
  number: PgColumn
}

export const ofCustomers: Named = {
  id: customers.id,
  name: customers.company_name,
  owner: customerContacts.customer_id,
  number: customerContacts.number,
}

interface Sought {
  names: string[]
  numbers: string[]
  /** The one who asks. */
  except?: number
}

/**
 * Who has names and numbers that the company lets nobody share: of all, or only of those that are `sought`. Names are in
 * plain letters.
 */
export const holdersOf = async (context: Context, { id, name, owner, number }: Named, sought?: Sought) => {
  const { db } = context
  const allowed = await duplicationRule(context)
  const names = sought?.names.map(plainLetters)
  const plain = plainOf(name)
  const find = async (value: PgColumn | typeof plain, holder: PgColumn, wanted: string[] | undefined) =>
    wanted?.length === 0
      ? []
      : ((await db
          .select({ value: sql<string>`${value}`, id: sql<number>`${holder}` })
          .from(holder.table)
          .where(
            and(wanted && among(value as PgColumn, wanted), sought?.except ? ne(holder, sought.except) : undefined),
          )
          .orderBy(holder)) as { value: string; id: number }[])
  const held = (rows: { value: string; id: number }[]) => new Map(rows.toReversed().map(row => [row.value, row.id]))
  return {
    /** Which of them may repeat. */
    allowed,
    byName: held(allowed.name ? [] : await find(plain, id, names)),
    // Contacts without a number do not share one.
    byNumber: held(
      allowed.phone ? [] : (await find(number, owner, sought?.numbers.filter(Boolean))).filter(({ value }) => value),
    ),
  }
}

/** What of a new name or number somebody else has. What the record itself had already stays allowed. */
export const takenFrom = async (
  context: Context,
  kind: Named,
  { name, numbers }: { name?: string; numbers: string[] },
  before?: { id: number; name: string },
): Promise<{ field: 'name' | 'number'; id: number } | undefined> => {
  const had = before
    ? await context.db
        .select({ number: sql<string>`${kind.number}` })
        .from(kind.number.table)
        .where(eq(kind.owner, before.id))
    : []
  const { byName, byNumber } = await holdersOf(context, kind, {
    names: name && name !== before?.name ? [name] : [],
    numbers: numbers.filter(number => !had.some(own => own.number === number)),
    except: before?.id,
  })
  for (const [field, holders] of [['name', byName] as const, ['number', byNumber] as const])
    for (const id of holders.values()) return { field, id }
}

/** Refuses a name or number that another customer has. */
export const refuseDuplicate = async (
  context: Context,
  given: { name?: string; numbers: string[] },
  before?: Pick<typeof customers.$inferSelect, 'id' | 'company_name'>,
) => {
  const taken = await takenFrom(context, ofCustomers, given, before && { id: before.id, name: before.company_name })
  if (!taken) return
  const field = taken.field === 'name' ? 'company_name' : 'contact_phone'
  if (context.customer) throw invalid({ [field]: 'taken' })
  // The form offers to open the other customer instead, if the member may do so.
  if (!(await context.db.$count(customers, and(eq(customers.id, taken.id), openableCustomers(context)))))
    throw invalid({ [field]: texts.of_another_member })
  throw new Refusal(422, 'invalid', { [field]: 'taken' }, { data: { duplicate_customer_id: taken.id } })
}

/** For spreadsheets: notes what a stored record or an earlier row has already. `text` says who has it. */
export const duplicateReader = async (context: Context, kind: Named, text: Words) => {
  const { allowed, byName, byNumber } = await holdersOf(context, kind)
  const guard = (column: string, holders: Map<string, number>) => {
    const standsAbove = repeats()
    return (value: string, wrong: FieldErrors) => {
      const id = holders.get(plainLetters(value))
      if (id) wrong[column] = filled(text, { id })
      else if (value && standsAbove(value)) wrong[column] = texts.repeated_in_file
    }
  }
  const name = allowed.name ? undefined : guard('company_name', byName)
  const phone = allowed.phone ? undefined : guard('contact_phone', byNumber)

  return (company: string, numbers: string[], wrong: FieldErrors) => {
    name?.(company, wrong)
    for (const number of numbers) phone?.(number, wrong)
  }
}
