import type { Caller, Answer } from './company'

const resources = 'modules/common/resources'

/** Where the records of the random trade are kept. An app adds its own in its `proof.ts`. */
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
}

type Kind = keyof typeof paths

/** A record as the API last answered it. */
export type Made = Answer['body']

/** Answers nothing where there is no record yet on which it could be done. */
export type Operation = () => Promise<Answer | undefined> | undefined

/** What the random trade lends to its parts: its company, its dice, what it has made, and its way of sending. */
export interface Tools<Own extends string = never> {
  owner: Caller
  /** Two of each; every warehouse stands in another branch. */
  branches: { id: number }[]
  warehouses: Made[]
  customers: { id: number }[]
  suppliers: { id: number }[]
  items: Made[]
  /** Ids of the standard accounts. */
  chart: Record<string, number>
  /** The latest answer of each record, by its id. */
  made: Record<Kind | Own, Map<number, Made>>

  chance: (share: number) => boolean
  pick: <T>(choices: readonly T[]) => T
  some: <T>(make: () => T) => T[]
  figure: (most: number, decimals?: number) => number
  date: () => Date
  quantity: () => number
  money: (currency?: any) => { currency: string; currency_rate: number }
  method: () => object
  /** A line of an order or invoice. */
  soldLine: () => Made

  /** In any branch, as the owner. */
  send: (verb: 'post' | 'put' | 'delete', kind: Kind | Own, below: unknown[], body?: object) => Promise<Answer>
  /** Does something to one of the latest records of a kind, so that much happens to each. */
  on: (kind: Kind | Own, work: (record: Made) => Promise<Answer>, fits?: (record: Made) => unknown) => Operation
}
