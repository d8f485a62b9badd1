import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'

export default defineProof({
  invariants: {
    'every journal balances': none(sql`
    select journal_id from journal_lines group by 1 having sum(currency_debit) <> sum(currency_credit)`),
    'lines stand on leaves, with the date and branch of their journal': none(sql`
    select line.id from journal_lines line join accounts on accounts.id = account_id join journals on journals.id = journal_id
    where not is_branch or line.date <> journals.date or line.branch_id <> journals.branch_id`),
  },
})
