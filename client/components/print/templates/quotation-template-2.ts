import { quotation } from './quotation'

/** For a page that already has a picture as its header. */
export const templateSetup = quotation({ header: 0, itemsGap: 0, unitColumns: 'crm', signatureX: 350 })
