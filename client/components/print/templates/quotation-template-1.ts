import { quotation } from './quotation'

/** With a bar that contains the company's name and logo. */
export const templateSetup = quotation({
  header: 80,
  itemsGap: 5,
  unitColumns: 'shared',
  signatureX: 20,
  withBand: true,
})
