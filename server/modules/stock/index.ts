/*
 * Gathers what other apps may call to read, move, cancel and revalue stock, and to define
 * documents as sources of notes. The work is done in the neighbouring files; the app registered
 * here adds no endpoints of its own.
 */
import { defineApp } from '../../core/app-module'

// What other apps use of the stock. Screens and endpoints belong to the warehouses.
export { isOutgoing } from './kinds'
export { freeStockIn, serialsInStock, stockLevels, stockLots } from './levels'
export {
  automaticNoteOf,
  cancelAutomaticNote,
  cancelStock,
  concernsStock,
  deleteStock,
  moveStock,
  moveWhatIsOpen,
  revalue,
  setReceiptCosts,
  type StockLine,
  type StockMove,
} from './notes'
export { keptOf, openGoodsOf, quantityOf } from './limits'
export { onRevalued } from './replay'
export {
  defineStockSource,
  leftOfLines,
  loadSource,
  movedFor,
  movedForEach,
  notesOf,
  processedQuantities,
  withProcessed,
  type StockSource,
} from './sources'
export { texts } from './texts'

export default defineApp({ endpoints: [] })
