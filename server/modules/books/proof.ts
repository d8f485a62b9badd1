/*
 * States the rules that the stored books must keep, for the proof tools to check. Most are queries
 * passed to `none`, which select whatever breaks a rule, so an empty result is the good case. The
 * last rule books the exchange differences again instead of reading rows.
 */
import { sql } from 'drizzle-orm'
import { baseCode, defineProof, none, repostsAlike } from '../../testing/proof'
import { bookExchangeDifferences } from './exchange'

/**
 * An account without a currency drops out wherever `currency` is compared bare, because a
 * comparison with null is not true. Example for the third rule: a debit of 100 worth 5000 and a
 * credit of 100 worth 5200 leave 0 in the account's currency but -200 in the company's, so the
 * account is selected until a further line adds 200 there and 0 here.
 */
export default defineProof({
  invariants: {
    'every journal balances': none(sql`
    select journal_id from journal_lines group by 1 having sum(currency_debit) <> sum(currency_credit)`),
    'lines stand on leaves, with the date and branch of their journal': none(sql`
    select line.id from journal_lines line join accounts on accounts.id = account_id join journals on journals.id = journal_id
    where not is_branch or line.date <> journals.date or line.branch_id <> journals.branch_id`),
    'whoever owes nothing in his own currency owes nothing in the company’s': none(sql`
    select account_id from journal_lines line join accounts on accounts.id = account_id
    where currency <> ${baseCode} group by 1, currency
    having sum(case when currency_code = currency then debit - credit else account_amount end) = 0
      and sum(currency_debit - currency_credit) <> 0`),
    'nor does anybody owe in a foreign currency that he has settled': none(sql`
    select account_id, currency_code from journal_lines line join accounts on accounts.id = account_id
    where (targetable_id is not null or role = 'walkIn') and coalesce(currency, ${baseCode}) = ${baseCode}
      and currency_code <> ${baseCode}
    group by 1, 2 having sum(debit - credit) = 0 and sum(currency_debit - currency_credit) <> 0`),
    'all that an account has counts in its currency': none(sql`
    select line.id from journal_lines line join accounts on accounts.id = account_id
    where currency not in (currency_code, ${baseCode}) and account_amount is null and debit + credit > 0`),
    'booking all exchange differences again changes nothing': repostsAlike(bookExchangeDifferences),
  },
})
