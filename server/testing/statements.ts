/*
 * Cross-checks the accounting reports against each other through their HTTP answers. The trial
 * balance is walked as a tree and becomes the reference: the ledger, income statement and balance
 * sheet are then compared with the figures collected from it, so it has to be read first. A second
 * check compares whole report bodies between an accountant and the owner.
 */
import { exactSum, sumOf } from '@contract/values'
import { expect } from 'vitest'
import type { Caller, newCompany } from './company'

/**
 * Gives debit and negated credit as two amounts and leaves adding them to exactSum: debit 100 and
 * credit 30 become [100, -30], which is 70.
 */
const net = (sides: Record<string, number>, prefix = '') => [sides[`${prefix}debit`], -sides[`${prefix}credit`]]

/**
 * Reads trial balance, ledger, income statement and balance sheet with the same filters. Checks that each account has
 * the same balance in all of them. Returns the totals of the balance sheet.
 */
export const agreeingStatements = async ({ owner }: { owner: Caller }, filters = '') => {
  const read = async (name: string, more = '') => {
    const { status, body } = await owner.get(`modules/ga/reports/${name}?${filters}&${more}`)
    expect(status, name).toBe(200)
    return body.data
  }

  /** The accounts without sub-accounts that have lines. Debit is above zero. */
  const trial = new Map<number, { closing: number; moved: number }>()
  const mains = new Set<number>()
  // Returns the sum of the closings directly below the parent. An account with sub-accounts must
  // equal what the recursive call returns for it, and only accounts without any enter `trial`, so
  // nothing is counted twice.
  const open = async (parent: number): Promise<number> => {
    const { accounts, balances } = await read('accounts-trial-balance', `account_id=${parent}`)
    const closings: number[] = []
    // Accounts for which the report gives no balance are passed over.
    for (const { id, is_branch } of accounts.filter(({ id }: { id: number }) => balances[id])) {
      const moved = exactSum(net(balances[id].finalBalance, 'total_'))
      const closing = exactSum([moved, ...net(balances[id].startBalance, 'total_')])
      if (is_branch) trial.set(id, { closing, moved })
      else {
        mains.add(id)
        expect(await open(id), `below account ${id}`).toBe(closing)
      }
      closings.push(closing)
    }
    return exactSum(closings)
  }
  await open(-1)

  // Reads small pages, so that some accounts are split between two pages.
  const ledger = new Map<number, number[]>()
  let told = { debit: 0, credit: 0 }
  // The first page is always read; its answer then tells how many follow.
  for (let page = 1, last = 1; page <= last; page++) {
    const { accounts, totals, transactions } = await read('ledger', `page=${page}&per_page=7`)
    told = totals
    // An account that continues on a later page keeps its first opening balance and the lines
    // already collected.
    for (const { id, before_balance } of accounts)
      if (!ledger.has(id)) ledger.set(id, net(before_balance, 'currency_total_'))
    for (const line of transactions.data) ledger.get(line.account_id)!.push(...net(line, 'currency_'))
    last = transactions.last_page
  }
  expect(new Map([...ledger].map(([id, amounts]) => [id, exactSum(amounts)]))).toEqual(
    new Map([...trial].map(([id, { closing }]) => [id, closing])),
  )

  const moved = exactSum([...trial.values()].map(({ moved }) => moved))
  expect(exactSum([told.debit, -told.credit])).toBe(moved)

  const { incomeAccounts, expenseAccounts } = await read('income-statement')
  const { assets, opponents, cnpr, income, expenses } = await read('balance-sheet')
  const expectOf = (accounts: any[], figure: 'closing' | 'moved', sign: number) => {
    // Main accounts are skipped because `trial` lacks them and would yield 0. The final `|| 0`
    // turns -0 into 0, which toBe tells apart.
    for (const { id, code, final_balance } of accounts.filter(account => !mains.has(account.id)))
      expect(final_balance, `account ${code}`).toBe(sign * (trial.get(id)?.[figure] ?? 0) || 0)
  }
  // Income grows on the credit side: a movement of -500 in the trial balance must appear here as
  // 500. Income and expenses are compared by movement, assets and opponents by closing balance,
  // which includes the opening one.
  expectOf(incomeAccounts, 'moved', -1)
  expectOf(expenseAccounts, 'moved', 1)
  expectOf(assets.descendants, 'closing', 1)
  expectOf(opponents.descendants, 'closing', -1)
  expect(sumOf(incomeAccounts, 'final_balance')).toBe(income.final_balance)
  expect(sumOf(expenseAccounts, 'final_balance')).toBe(expenses.final_balance)
  return {
    assets: assets.final_balance,
    liabilities: opponents.final_balance,
    capital: cnpr.final_balance,
    profit: exactSum([income.final_balance, -expenses.final_balance]),
  }
}

/** Checks that an accountant who leads nobody reads in the reports of the accounts what the owner reads. */
export const sameForAccountants = async (here: Awaited<ReturnType<typeof newCompany>>) => {
  const apps = ['ga', 'general-finances']
  const accountant = await here.member({ apps, keys: ['ga_view_reports', 'gf_view_reports'] })
  const names = [
    'overview',
    'tax-details',
    'accounts-trial-balance',
    'ledger',
    'income-statement',
    'balance-sheet',
    'cash-flow',
  ]
  for (const path of [...names.map(name => `ga/reports/${name}`), 'general-finances/reports/overview']) {
    const read = async (reader: Caller) => (await reader.get(`modules/${path}?branch_id=all`)).body
    expect(await read(accountant), path).toEqual(await read(here.owner))
  }
}
