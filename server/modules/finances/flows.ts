import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { decimalsOf } from '@contract/money'
import { expenseTypes } from '@contract/payments'
import { isTruthy } from '@contract/values'
import { and, desc, eq, isNotNull, isNull, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { del, get, post, put } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asId, asList, asNumber } from '../../core/query'
import type { AnyRecordType } from '../../core/record'
import { invalid, notFound } from '../../core/refusal'
import { during, refuseChanged, resource } from '../../core/resource'
import { visibleRecord } from '../../core/visible-record'
import { accountByCode, findAccount, holdBooks, type AccountRef } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import * as payments from '../payments'
import { expenses, revenues } from '../payments/tables'
import { texts } from './texts'

type Body = Context['body']

export const movementFields = [
  'amount',
  'paid_at',
  'method',
  'details',
  'amount_text',
  'notes',
  'treasury_id',
  'bank_account_id',
]
const flowFields = [...movementFields, 'currency', 'type', 'check_status', 'due_date']

/**
 * A form sends each share as a percentage and as an amount. An amount that somebody has typed is booked exactly. An
 * amount that is only the rounded percentage, or is left over from an earlier total, is ignored, so that two halves add
 * up to the whole.
 */
const readShares = (given: unknown, total: number) =>
  asList(given).map(share => {
    const [percentage, amount] = [asNumber(share?.percentage), asNumber(share?.amount)]
    const byAmount = amount === undefined || !(total > 0) ? undefined : (amount / total) * 100
    // Rounding this share and the one before it changes the amount by a cent at most.
    const isRounded = percentage !== undefined && Math.abs((amount ?? 0) - (total * percentage) / 100) < 0.0101
    const stale = byAmount === undefined || (percentage !== undefined && Math.abs(byAmount - percentage) >= 1)
    return { center_id: asId(share?.center_id)!, percentage: stale || isRounded ? (percentage ?? 0) : byAmount }
  })

interface Flow {
  path: string
  table: typeof revenues | typeof expenses
  record: AnyRecordType
  rights: [view: PermissionKey, modify: PermissionKey]
  /** The name of the field that says that the money goes through a bank. */
  bankFlag: string
  usual: AccountRef
  fields: string[]
  types: readonly string[]
  save(context: Context, values: any, body: Body): Promise<{ id: number }>
  collect(context: Context, id: number): Promise<void>
  cancel(context: Context, id: number): Promise<void>
  remove(context: Context, id: number): Promise<void>
}

/** Revenues and expenses are read like other records, but only the payments engine writes them. */
const flowEndpoints = (flow: Flow) => {
  const { path, table, record, rights, bankFlag, usual, fields, types } = flow
  const modifying = { can: rights[1] }
  const held = async (context: Context) => {
    await holdBooks(context)
    return visibleRecord(context, kindOf(table), context.params.id)
  }

  const save = async (context: Context, body: Body, before?: Awaited<ReturnType<typeof held>>) => {
    if (before) refuseChanged(body, before)
    if (body.type && body.type !== before?.type && !types.includes(body.type)) throw invalid({ type: 'wrong' })
    const values = await readInput(context, table, fields, body, { partial: true })
    const total = (values.amount ?? before?.amount) as number
    const code = body.ga_account_code
    const { id } = await flow.save(
      context,
      {
        ...values,
        id: before?.id,
        is_bank: isTruthy(body[bankFlag]),
        currency_rate: asNumber(body.currency_rate),
        account: code ? (await accountByCode(context, 'ga_account_code', code)).id : undefined,
        shares: 'centralized_costs' in body ? readShares(body.centralized_costs, total) : undefined,
      },
      body,
    )
    return done(context, before ? 'updated' : 'created', await record.find(context, id))
  }

  const saveField = async (context: Context) => {
    const { field } = context.params
    if (!fields.includes(field)) throw notFound()
    return save(context, { [field]: context.body.value }, await held(context))
  }

  const action = (work: Flow['cancel'], text: Parameters<typeof done>[1]) => async (context: Context) => {
    const { id } = await held(context)
    await work(context, id)
    return done(context, text, await record.find(context, id))
  }

  /** Where money is booked that names no account. */
  const usualAccount = async (context: Context) => ({
    data: { name: (await findAccount(context, usual)).name[context.locale] },
  })

  const live = isNull(table.canceled_at)
  const states = new Map([
    ['published', and(live, eq(table.is_collected, true))],
    ['pending', and(live, eq(table.is_collected, false))],
    ['canceled', isNotNull(table.canceled_at)],
  ])
  const wallets = new Map([
    ['0', isNotNull(table.treasury_id)],
    ['1', isNotNull(table.bank_account_id)],
  ])

  return [
    ...resource(path, record, {
      methods: ['list', 'get'],
      fields: [],
      rights: { view: rights },
      order: [desc(table.paid_at), desc(table.id)],
      filters: ['id', 'method', 'member_id', 'treasury_id', 'bank_account_id'],
      where: {
        date_range: (range, context) => during(table.paid_at, range, context),
        account_type: type => wallets.get(String(type)),
        status: status => states.get(String(status)),
      },
      extra: async (context, where) => {
        const decimals = decimalsOf(await baseCurrency(context))
        const worth = sql`round(${table.amount} * ${table.currency_rate}, ${decimals}::int)`
        // The list also shows canceled money, which is not in the books. It is added up only if the list shows nothing
        // else.
        const counted = context.query.status === 'canceled' ? sql`true` : live
        const [total] = await context.db
          .select({ totalAmount: sql`coalesce(sum(${worth}) filter (where ${counted}), 0)`.mapWith(Number) })
          .from(table)
          .where(where)
        return total
      },
    }),
    get(`${path}/usual-account`, usualAccount, { can: rights }),
    post(path, context => save(context, context.body), modifying),
    put(`${path}/{id}`, async context => save(context, context.body, await held(context)), modifying),
    put(`${path}/{id}/{field}`, saveField, modifying),
    post(`${path}/{id}/collect`, action(flow.collect, texts.collected), modifying),
    post(`${path}/cancel/{id}`, action(flow.cancel, texts.canceled), modifying),
    del(`${path}/{id}`, action(flow.remove, 'deleted'), modifying),
  ]
}

/** A document needs both type and id. Otherwise the money would settle nothing. */
const payableIn = ({ payable_type, payable_id }: Body) => {
  if (!payable_type && !payable_id) return undefined
  if (!payable_type || !payable_id) throw invalid({ [payable_type ? 'payable_id' : 'payable_type']: 'required' })
  return { type: String(payable_type), id: asId(payable_id) ?? 0 }
}

export default [
  ...flowEndpoints({
    path: 'modules/general-finances/revenues',
    table: revenues,
    record: payments.revenueRecord,
    rights: ['gf_view_revenues', 'gf_modify_revenues'],
    bankFlag: 'is_bank_revenue',
    usual: payments.incoming.account,
    fields: [...flowFields, 'name'],
    types: ['none'],
    save: (context, values, body) => payments.saveRevenue(context, { ...values, payable: payableIn(body) }),
    collect: payments.collectRevenue,
    cancel: payments.cancelRevenue,
    remove: payments.deleteRevenue,
  }),
  ...flowEndpoints({
    path: 'modules/general-finances/expenses',
    table: expenses,
    record: payments.expenseRecord,
    rights: ['gf_view_expenses', 'gf_modify_expenses'],
    bankFlag: 'is_bank_expense',
    usual: payments.outgoing.account,
    fields: flowFields,
    types: expenseTypes,
    save: (context, values, { supplier_id, payable_type, payable_id }) => {
      // Documents are paid through payments, not through expenses.
      if (payable_type || payable_id) throw invalid({ payable_type: 'wrong' })
      // A supplier has no account until something is booked on him, so the form can name only the supplier.
      const account = supplier_id && { type: modelClass.supplier, id: asId(supplier_id) ?? 0 }
      return payments.saveExpense(context, { ...values, ...(account && { account }) })
    },
    collect: payments.collectExpense,
    cancel: payments.cancelExpense,
    remove: payments.deleteExpense,
  }),
]
