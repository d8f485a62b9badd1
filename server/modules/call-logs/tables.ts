import { integer, text } from 'drizzle-orm/pg-core'
import { code, completeRef, moment, ref, table } from '../../core/columns'
import { calls } from '../calls/tables'
import { customers } from '../customers/tables'
import { members } from '../team/tables'

/** Only the trace of a phone call. Its result is in the call that refers to this log. */
export const callLogs = table(
  'call_logs',
  {
    member_id: ref(() => members).notNull(),
    /** The number as it was dialled. */
    phone_number: code().notNull(),
    /** The same number in the form by which contacts are found. */
    number: text().notNull(),
    /** The country's dial code, as "20". */
    country_code: text(),
    /** In seconds. */
    duration: integer().notNull(),
    called_at: moment().notNull(),
    customer_id: ref(() => customers, 'set null'),
  },
  { indexes: [['called_at']] },
)

completeRef(calls.link_call_log_id, callLogs)
