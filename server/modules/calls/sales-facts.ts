/*
 * Ties calls to the facts of sales: a call's representative is named as the member to credit, and
 * the asked tags become a condition on the call.
 */
import { sql } from 'drizzle-orm'
import { askedTags, ofTags } from '../customers/report-filters'
import { creditCallsTo } from '../sales'
import { calls, callTags } from './tables'

// What the facts of sales learn from the calls.

creditCallsTo({ table: calls, id: calls.id, member: calls.representative_id })

ofTags.add((scope, { call_id }) => {
  const asked = askedTags(scope)
  // Without asked tags or a `call_id` this yields no condition.
  return (
    asked &&
    call_id &&
    sql`${call_id} in (select ${callTags.call_id} from ${callTags} where ${callTags.tag_id} in ${asked})`
  )
})
