import { amountVariable, customerPhone, type SourceKey } from '@contract/automation'
import { decimalsOf, roundMoney } from '@contract/money'
import { and, eq, getTableColumns, sql } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { tables } from '../../core/columns'
import type { Context } from '../../core/context'
import type { RecordEvent } from '../../core/events'
import { customers } from '../customers/tables'
import { leads } from '../leads/tables'
import { addressees, type Addressee } from '../messages'
import { scheduledPayments, type InstallmentRow } from '../payments/tables'

/** What the record of an event offers to the event's actions, by the names that they use. */
export interface Happening {
  variables?: Record<string, string>
  recipients?: Record<string, Addressee | undefined>
}

interface Source {
  /** The event that a change stands for, if any. Called for every change, so it must not read the database. */
  eventOf(change: RecordEvent): string | false
  /** Called only if somebody waits for the event. Returns nothing if a closer look shows that it is none. */
  read?(context: Context, change: RecordEvent): Promise<Happening | undefined>
}

/** Works for any kind of paid document that names a customer. */
const payer = async (context: Context, { payable_type, payable_id }: InstallmentRow) => {
  const [documents] = [...tables].find(([, { model }]) => model === payable_type) ?? []
  const { id, customer_id } = documents ? getTableColumns(documents) : ({} as Record<string, undefined>)
  if (!id || !customer_id) return
  const named = sql`(select ${customer_id} from ${documents as PgTable} where ${id} = ${payable_id})`
  return (await addressees(context, 'sms', eq(customers.id, named))).at(0)
}

/**
 * A paid installment that is split between documents creates another row with its own date, but no additional money.
 */
const isSplitOff = async ({ db }: Context, id: number) =>
  !(await db.$count(scheduledPayments, and(eq(scheduledPayments.id, id), eq(scheduledPayments.created_at, sql`now()`))))

const paidText = ({ amount, discount, currency }: InstallmentRow) => {
  const minimumFractionDigits = decimalsOf(currency)
  return `${roundMoney(amount - discount, currency).toLocaleString('en', { minimumFractionDigits })} ${currency}`
}

export const sources: Record<SourceKey, Source> = {
  'crm-lead': { eventOf: ({ table, name }) => table === leads && name === 'created' && name },
  'scheduled-payment': {
    eventOf: ({ table, name, record, changes }) =>
      table === scheduledPayments &&
      record.status === 'completed' &&
      (name === 'created' || 'status' in changes) &&
      'completed',
    async read(context, { name, record }) {
      const installment = record as InstallmentRow
      if (name === 'created' && (await isSplitOff(context, installment.id))) return
      return {
        variables: { [amountVariable]: paidText(installment) },
        recipients: { [customerPhone]: await payer(context, installment) },
      }
    },
  },
  // The attendance app raises these two events by name.
  'hr-employee-attendance': { eventOf: ({ name }) => ['checked_in', 'checked_out'].includes(name) && name },
}
