import type { Caller, Answer } from './company'

const resources = 'modules/common/resources'

/** The seeds that TRADE_SEEDS names, such as 1-40, for a long run. */
export const isLongRun = Boolean(process.env.TRADE_SEEDS)
export const seedsOr = (usual: number) => {
  const [first, last = first] = (process.env.TRADE_SEEDS ?? `${usual}`).split('-').map(Number)
  return Array.from({ length: last - first + 1 }, (_, index) => first + index)
}

/** The API paths of the records in the random trade. An app adds its own in its `proof.ts`. */
export const paths = {
  orders: `${resources}/sales-orders`,
  invoices: 'modules/invoices/invoices',
  installments: 'modules/common/sales/scheduled-payments',
  purchases: 'modules/pms/invoices',
  purchaseReturns: 'modules/pms/bounce-invoices',
  notes: 'modules/wsm/transactions',
  revenues: 'modules/general-finances/revenues',
  expenses: 'modules/general-finances/expenses',
  payments: 'modules/general-finances/payments',
  journals: 'modules/ga/journals',
  purchaseOrders: 'modules/pms/purchase-orders',
  stockRequests: 'modules/wsm/requests',
  assets: 'modules/ams/assets',
  depreciations: 'modules/ams/assets',
  assetOperations: 'modules/ams/assets',
  quotations: 'modules/crm/customer-quotations',
  openingBalances: `${resources}/customers/import-opening-balance`,
}

type Kind = keyof typeof paths

/** A record as the API returned it last. */
export type Made = Answer['body']

/** Returns nothing if there is no record yet that it could work on. */
export type Operation = () => Promise<Answer | undefined> | undefined

/**
 * What the operations of the random trade work with: the company, the random numbers, all records so far, and a
 * function for requests.
 */
export interface Tools<Own extends string = never> {
  owner: Caller
  /** The company's currency. */
  base: string
  /** There are two of each, and the warehouses are in different branches. */
  branches: { id: number }[]
  warehouses: Made[]
  customers: { id: number; currency: string | null }[]
  /** The codes of their accounts. */
  parties: string[]
  /** The codes of the accounts of all guests together, and of a lender. */
  others: string[]
  suppliers: { id: number }[]
  items: Made[]
  /** Ids of the standard accounts. */
  chart: Record<string, number>
  /** The latest answer for each record, by its id. */
  made: Record<Kind | Own, Map<number, Made>>

  chance: (share: number) => boolean
  pick: <T>(choices: readonly T[]) => T
  some: <T>(make: () => T) => T[]
  figure: (most: number, decimals?: number) => number
  date: () => Date
  quantity: () => number
  money: (currency?: any) => { currency: string; currency_rate: number }
  method: () => object
  /** A random line for an order or invoice. */
  soldLine: () => Made

  /** Sends a request as the owner, in any branch. */
  send: (verb: 'post' | 'put' | 'delete', kind: Kind | Own, below: unknown[], body?: object) => Promise<Answer>
  /** Does something to one of the newest records of a kind, so that much happens to each of them. */
  on: (kind: Kind | Own, work: (record: Made) => Promise<Answer>, fits?: (record: Made) => unknown) => Operation
}
