/*
 * Passes on every export of five report files and gathers them into one default list.
 */
import * as balances from './balances'
import * as customers from './customers'
import * as documents from './documents'
import * as items from './items'
import * as payments from './payments'

export * from './balances'
export * from './customers'
export * from './documents'
export * from './items'
export * from './payments'

/**
 * Each exported value lands here, so helpers stay unexported.
 */
export default [balances, customers, documents, items, payments].flatMap(file => Object.values(file))
