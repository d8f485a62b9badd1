import { exactSum } from '@contract/values'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import { baseCurrency } from '../modules/common/exchange-rates'
import type { Caller } from './company'

const resources = 'modules/common/resources'

interface Line {
  debit: number
  credit: number
}

interface Statement {
  startBalance: number
  transactions: { data: Line[]; last_page: number }
}

/** Tells how a page names an account, for messages about it. */
type Named = { id: number; name?: string; company_name?: string; currency?: string | null }
const nameOf = ({ id, name, company_name, currency }: Named) => `${company_name ?? name} (${id}, ${currency ?? 'base'})`

/**
 * Checks for each customer, supplier and wallet that all pages show one balance, and that each line of its statements
 * ends in the balance before it and itself.
 */
export const agreeingAccounts = async (here: { owner: Caller } & Parameters<typeof asOwner>[0]) => {
  const { owner } = here
  const read = async (path: string) => {
    const { status, body } = await owner.get(`${path}${path.includes('?') ? '&' : '?'}branch_id=all`)
    expect(status, path).toBe(200)
    return body
  }
  /** Reads a statement in small pages, line by line as somebody would who checks it, and returns its last balance. */
  const followed = async (path: string, within: (body: any) => Statement, sign = 1) => {
    let balance = 0
    for (let page = 1, last = 1; page <= last; page++) {
      const { startBalance, transactions } = within(
        await read(`${path}${path.includes('?') ? '&' : '?'}per_page=7&page=${page}`),
      )
      expect(startBalance, `the balance before page ${page} of ${path}`).toBe(balance)
      for (const { debit, credit } of transactions.data) balance = exactSum([balance, sign * debit, -sign * credit])
      last = transactions.last_page
    }
    return balance
  }
  /** The balance on somebody's card and after the last line below it. */
  const onCard = async (path: string, id: number, sign = 1) => {
    const card = `${path}/${id}/balance`
    const { balance } = (await read(card)).data
    return [balance?.total_amount ?? 0, await followed(card, body => body.data, sign)]
  }
  const everything = 'per_page=500'
  const told: Record<string, number[]> = {}

  const { records } = await read(`modules/invoices/reports/balances?${everything}`)
  for (const { targetable, total_amount } of records.data) {
    const statement = `modules/invoices/reports/${targetable.id}/balance-transactions`
    told[`customer ${nameOf(targetable)}`] = [
      total_amount,
      await followed(statement, body => body),
      ...(await onCard(`${resources}/customers`, targetable.id)),
    ]
  }
  const base = await asOwner(here, baseCurrency)
  const owed = (await read(`modules/pms/reports/supplier-balance?${everything}`)).records.data
  for (const supplier of (await read(`${resources}/suppliers?${everything}`)).data)
    told[`supplier ${nameOf(supplier)}`] = [
      ...(await onCard(`${resources}/suppliers`, supplier.id, -1)),
      // The report is in the company's currency.
      ...(supplier.currency === base
        ? [owed.find(({ targetable_id }: any) => targetable_id === supplier.id)?.total_amount ?? 0]
        : []),
    ]
  for (const kind of ['treasuries', 'bank-accounts'])
    for (const wallet of (await read(`${resources}/${kind}?${everything}`)).data)
      told[`${kind} ${nameOf(wallet)}`] = [
        wallet.account?.total_amount ?? 0,
        ...(await onCard(`${resources}/${kind}`, wallet.id)),
        ...(kind === 'treasuries' && wallet.account
          ? [
              await followed(
                `modules/general-finances/reports/treasury-statement?treasury_id=${wallet.id}`,
                body => body.transactions,
              ),
            ]
          : []),
      ]
  const disagreeing = Object.entries(told).filter(([, balances]) => new Set(balances).size > 1)
  expect(Object.fromEntries(disagreeing)).toEqual({})
}
