import { sql } from 'drizzle-orm'
import { defineProof, none, repostsAlike } from '../../testing/proof'
import { bookExchangeDifferences } from './exchange'

export default defineProof({
  invariants: {
    'every journal balances': none(sql`
    select journal_id from journal_lines group by 1 having sum(currency_debit) <> sum(currency_credit)`),
    'lines stand on leaves, with the date and branch of their journal': none(sql`
    select line.id from journal_lines line join accounts on accounts.id = account_id join journals on journals.id = journal_id
    where not is_branch or line.date <> journals.date or line.branch_id <> journals.branch_id`),
    'what is settled in a foreign currency is settled in the company’s too': none(sql`
    select account_id, currency_code from journal_lines line join accounts on accounts.id = account_id
    where targetable_id is not null group by 1, 2
    having sum(debit - credit) = 0 and sum(currency_debit - currency_credit) <> 0`),
    'booking all exchange differences again changes nothing': repostsAlike(bookExchangeDifferences),
  },
})
