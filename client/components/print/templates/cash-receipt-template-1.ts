/*
 * Prints a cash receipt as a centred title and number, followed by one column of lines. The column
 * hangs on the writer's shared `pdfDocLastYPos`: it is set once below the number, then read again
 * for each line, so the lines must be added from top to bottom.
 */
import { formatDate, formatMoney } from '@/core/format'
import { settingOf } from '@/core/stores/settings'
import { drawnTemplate } from '../drawing'

export interface PrintedCashReceipt {
  id: number | string
  member?: { name?: string | null } | null
  amount: number | string
  contents?: string | null
  company_name?: string | null
  date?: string | null
  receiver_name?: string | null
  receiver_number?: string | null
}

export const templateSetup = drawnTemplate<PrintedCashReceipt>(({ writer, t, data }) => {
  const { pageStartY: top, pdfDocLastYPos, addTextBlock } = writer
  const owner = settingOf('general.app_name') || t('shared.unknown')
  addTextBlock(t('shared.cash_receipt_title'), 300, top + 40, { size: 20, align: 'center' })
  addTextBlock(String(data.id), 300, top + 65, { size: 16, align: 'center' })

  // This height is the origin for the loop below, whose first gap is 0, so the first line is
  // placed at `top + 85`.
  pdfDocLastYPos.value = top + 85
  for (const [gap, text] of [
    [0, t('shared.crp_received', { name: data.member?.name })],
    [20, t('shared.crp_amount', { amount: formatMoney(data.amount) })],
    [20, data.contents],
    [20, t('shared.crp_client', { client: data.company_name })],
    [5, t('shared.crp_date', { date: formatDate(data.date) })],
    [20, t('shared.crp_owner', { owner })],
    [20, t('shared.crp_name', { name: data.receiver_name })],
    [5, t('shared.crp_id', { id: data.receiver_number })],
    [5, t('shared.crp_signature')],
    [5, t('shared.crp_signature_date')],
  ] as const) {
    // A line without text is skipped together with its gap, so missing `contents` leaves no hole
    // of 20.
    if (text) addTextBlock(text, 20, pdfDocLastYPos.value + gap)
  }
})
