import { defineApp } from '../../core/app-module'

// What other apps use of the stock. Screens and endpoints belong to the warehouses.
export * from './kinds'
export * from './levels'
export * from './notes'
export { onRevalued } from './replay'
export {
  defineStockSource,
  movedFor,
  movedForEach,
  notesOf,
  processedQuantities,
  withProcessed,
  type StockSource,
} from './sources'

export default defineApp({ endpoints: [] })
