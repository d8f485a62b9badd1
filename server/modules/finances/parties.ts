/*
 * Serves the balances of suppliers and customers and sets the opening balances of customers. These
 * are kept as journals of the kind opening_balance, one posting for each customer, against the
 * account for openings. A spreadsheet import checks its rows first and then hands all good ones to
 * a single function that posts them and announces the changes. A separate endpoint opens missing
 * accounts and can move all opening balances to one day.
 */
import { modelClass } from '@contract/models'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { asDay, noonOf, now } from '../../core/dates'
import { post, type Access } from '../../core/endpoint'
import { raise } from '../../core/events'
import { named, repeats, spreadsheetImport } from '../../core/import'
import { asNumber } from '../../core/query'
import { invalid, notFound, type Refusal } from '../../core/refusal'
import { visibleRecords } from '../../core/visible-record'
import { changeJournalDates, credit, datesOfJournals, debit, holdBooks, openAccounts, postJournals } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { customerFinder, customerRecord } from '../customers'
import { customers } from '../customers/tables'
import { balanceOf } from './statements'

const customersPath = 'modules/common/resources/customers'
/** Opening balances say what customers owe, so only those who keep the money set them. */
const keepingBalances: Access = { app: ['general-finances', 'ga'], can: 'common_update_customers' }

interface OpeningBalance {
  id: number
  amount: number
  date?: Date
}

/**
 * A value that is not a day is refused, but a missing one is not, so callers must expect an empty
 * result. A valid day becomes its noon.
 */
const readDate = async (context: Context, given: unknown) => {
  const day = asDay(given, context)
  if (given && !day) throw invalid({ date: 'wrong' })
  return day && noonOf(context, day)
}

/** Gives every customer an account. With a date, all opening balances begin on that date. */
const adjustOpeningBalances = async (context: Context) => {
  // Read before anything is changed, so a wrong date is refused with the accounts untouched.
  const date = await readDate(context, context.body.date)
  await openAccounts(context, modelClass.customer)
  if (date) await changeJournalDates(context, modelClass.customer, 'opening_balance', date)
  return done(context, 'updated')
}

const storeOpeningBalances = async (
  context: Context,
  all: OpeningBalance[],
  refused: (index: number, refusal: Refusal) => void,
) => {
  // Comes before the earlier dates are read, because the new postings are built on them.
  await holdBooks(context)
  const ids = all.map(({ id }) => id)
  const changeable = await visibleRecords(context, modelClass.customer, ids, { toChange: true })
  const posted = await datesOfJournals(context, modelClass.customer, 'opening_balance', ids)
  const [base, present] = [await baseCurrency(context), now(context)]
  // A customer whom the member may not change is answered like one who does not exist.
  for (const [index, { id }] of all.entries()) if (!changeable.has(id)) refused(index, notFound())
  const known = all.filter(({ id }) => changeable.has(id))
  const postings = known.map(({ id, amount, date }) => ({
    id,
    // A corrected amount stays on its day.
    date: date ?? posted.get(id) ?? present,
    currency: (changeable.get(id)!.currency as string | null) ?? base,
    lines: [debit({ type: modelClass.customer, id }, amount), credit('opening', amount)],
  }))
  // The index counts within the known rows, but refusals are reported by the place in all. If the
  // second of three is unknown, the third has index 1 here and must be reported as 2.
  await postJournals(context, modelClass.customer, 'opening_balance', postings, (index, refusal) =>
    refused(all.indexOf(known[index]), refusal),
  )
  // The records must keep the order of the known rows, since the loop below pairs them by index.
  const records = await customerRecord.complete(
    context,
    known.map(({ id }) => changeable.get(id) as typeof customers.$inferSelect),
  )
  for (const [index, { amount }] of known.entries()) {
    const changes = { opening_balance: [null, amount] as [null, number] }
    await raise(context, { name: 'updated', table: customers, record: records[index], changes })
  }
}

/**
 * In the customer's currency. Amounts above zero are owed by the customer. Importing a customer again replaces his
 * amount.
 */
const importOpeningBalances = spreadsheetImport(`${customersPath}/import-opening-balance`, {
  ...keepingBalances,
  required: ['customer', 'opening_balance'],
  optional: ['date'],
  // The finder and the memory for repeats are made once for the import and shared by its rows;
  // made anew for each row, they would never notice a customer listed twice.
  reader: async context => {
    const customerNamed = await customerFinder(context, undefined)
    const isRepeated = repeats()

    return async (cells, wrong) => {
      const customer = named(cells, 'customer', customerNamed, wrong)
      if (!cells.customer) wrong.customer = 'required'
      // A second row for the same customer is refused, so which amount counts never depends on the
      // order of rows.
      if (customer && isRepeated(String(customer.id))) wrong.customer = 'only_once'
      const amount = asNumber(cells.opening_balance)
      // Zero and negative amounts pass; 1e12 itself is already too large in either direction.
      if (amount === undefined || Math.abs(amount) >= 1e12) wrong.opening_balance = 'wrong'
      const date = (await readDate(context, cells.date)) || undefined
      // One wrong cell drops the row. The amount is certain here, because a missing one has been
      // marked as wrong above.
      return customer && !Object.keys(wrong).length ? { id: customer.id, amount: amount!, date } : undefined
    }
  },
  into: { saveAll: storeOpeningBalances },
})

export default [
  balanceOf('modules/common/resources/suppliers', modelClass.supplier, { app: ['pms', 'general-finances', 'ga'] }),
  balanceOf(customersPath, modelClass.customer, { app: ['invoices', 'general-finances', 'ga'] }),
  post(`${customersPath}/bb-completion`, adjustOpeningBalances, keepingBalances),
  importOpeningBalances,
]
