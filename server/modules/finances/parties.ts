import { modelClass } from '@contract/models'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { asDay, noonOf, now } from '../../core/dates'
import { post as postTo, type Access } from '../../core/endpoint'
import { finderOf, repeats, spreadsheetImport } from '../../core/import'
import { asNumber } from '../../core/query'
import { invalid } from '../../core/refusal'
import { visibleRecord } from '../../core/visible-record'
import { credit, debit, openAccounts, post, changeJournalDates, requiredRate } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { customers } from '../customers/tables'
import { balanceOf } from './statements'
import { texts } from './texts'

const customersPath = 'modules/common/resources/customers'
/** Opening balances say what customers owe, so only those who keep the money set them. */
const keepingBalances: Access = { app: ['general-finances', 'ga'], can: 'common_update_customers' }

const readDate = async (context: Context, given: unknown) => {
  const day = asDay(given, context)
  if (given && !day) throw invalid({ date: 'wrong' })
  return day && noonOf(context, day)
}

/** Gives every customer an account. With a date, all opening balances begin on that date. */
const adjustOpeningBalances = async (context: Context) => {
  const date = await readDate(context, context.body.date)
  await openAccounts(context, modelClass.customer)
  if (date) await changeJournalDates(context, modelClass.customer, 'opening_balance', date)
  return done(context, 'updated')
}

/**
 * In the customer's currency. Amounts above zero are owed by the customer. Importing a customer again replaces his
 * amount.
 */
const importOpeningBalances = spreadsheetImport(`${customersPath}/import-opening-balance`, {
  ...keepingBalances,
  required: ['customer', 'opening_balance'],
  optional: ['date'],
  reader: async context => {
    const { id, client_code, company_name, currency } = customers
    const known = await context.db.select({ id, client_code, company_name, currency }).from(customers)
    const byCode = finderOf(known, customer => [customer.client_code])
    const byId = finderOf(known, customer => [customer.id])
    const [firstNamed, lastNamed] = [known, known.toReversed()].map(all =>
      finderOf(all, customer => [customer.company_name]),
    )
    const [base, isRepeated] = [await baseCurrency(context), repeats()]

    return async cells => {
      const unique = byCode(cells.customer) ?? byId(cells.customer)
      const customer = unique ?? firstNamed(cells.customer)
      if (!customer) throw invalid({ customer: 'missing_record' })
      if (!unique && customer !== lastNamed(cells.customer)) throw invalid({ customer: texts.namesakes })
      if (isRepeated(String(customer.id))) throw invalid({ customer: 'only_once' })
      await visibleRecord(context, modelClass.customer, customer.id, { toChange: true })
      const amount = asNumber(cells.opening_balance)
      if (amount === undefined) throw invalid({ opening_balance: 'wrong' })
      const [date, currency] = [(await readDate(context, cells.date)) || now(context), customer.currency ?? base]
      const owner = { type: modelClass.customer, id: customer.id }
      return { owner, amount, date, currency, rate: await requiredRate(context, currency, date) }
    }
  },
  store: async (context, balances) => {
    for (const { owner, amount, ...posting } of balances)
      await post(context, owner, 'opening_balance', {
        ...posting,
        lines: [debit(owner, amount), credit('opening', amount)],
      })
  },
})

export default [
  balanceOf('modules/common/resources/suppliers', modelClass.supplier, { app: ['pms', 'general-finances', 'ga'] }),
  balanceOf(customersPath, modelClass.customer, { app: ['invoices', 'general-finances', 'ga'] }),
  postTo(`${customersPath}/bb-completion`, adjustOpeningBalances, keepingBalances),
  importOpeningBalances,
]
