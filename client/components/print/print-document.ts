import { safeJsonParse } from '@contract/values'
import type { t } from '@/core/i18n'
import type { PdfDocumentHelper } from './pdf-document'

/** A text in both languages, the same as JSON text, or a plain text for both. */
export type LocalisedText = { en?: string | null; ar?: string | null } | string | number | null

/** A sales or purchase document for the drawn templates. Amounts are already formatted. */
export interface PrintDocumentData {
  id?: string
  type?: string
  companyName?: string
  /** Pictures are data URLs. */
  logo?: string | null
  /** The same if the company has chosen one for its invoices, for paper that may have its own letterhead. */
  chosenLogo?: string | null
  date?: string
  issuerName?: string
  issuerEmail?: string
  issuerPhone?: string
  issuerAddress?: string
  issuerGovernorate?: string
  issuerCity?: string
  vatNo?: string
  clientName?: string
  clientContactName?: string
  clientPhone?: string
  clientEmail?: string
  clientAddress?: string
  clientTaxNumber?: string
  items?: PrintDocumentItem[]
  taxType?: 'no' | 'percentage' | 'flat_rate'
  discountType?: 'no' | 'percentage' | 'flat_rate' | 'flat'
  discountValue?: number | string
  subtotal?: string
  discount?: string
  tax?: string
  total?: string
  signature?: string | null
  /** The content of the QR code. */
  qrcode?: string
  terms?: LocalisedText
  notes?: LocalisedText
  extra?: PrintDocumentExtra
}

export interface PrintDocumentItem {
  name?: string
  description?: string | null
  image?: string | null
  code?: string | null
  qty?: number | string
  unit?: string | null
  price?: string
  amount?: string
  itemTotal?: string
  taxRatio?: string
  taxAmount?: string
  discountRatio?: string
  discountAmount?: string
  extra?: { unit_capacity?: number | string | null; unit_amount?: number | string | null }
}

export interface ScheduledPayment {
  pay_at: string
  amount: number | string
  completed_at?: string | null
}

interface PrintDocumentExtra {
  hideItemTax?: boolean
  hideItemDiscount?: boolean
  hideItemUnit?: boolean
  /** A typed signature that replaces the picture. */
  signature_text?: string
  showItemTax?: boolean
  showItemDiscount?: boolean
  hideTotals?: boolean
  itemsTotal?: string
  /** Additional rows before the total, such as shipping. */
  adjustments?: { label: string; value: string }[]
  clientVatNo?: string
  customerArea?: string
  saleableType?: string | null
  saleableId?: number | string | null
  saleable?: { id: number | string; client_received_at?: string | null } | null
  showPrivate?: boolean
  collection?: string
  collection_due?: string
  payments?: ScheduledPayment[]
}

export interface DocumentTexts {
  title?: string
  subtitle?: string
}

export interface DocumentStyle {
  primaryColor?: string
}

/** The export `templateSetup` of a template module. `setupDocument` draws the whole document. */
export type TemplateSetup<Data = PrintDocumentData> = (
  writer: PdfDocumentHelper,
  translate: typeof t,
  data: Data,
  texts?: DocumentTexts,
  style?: DocumentStyle,
) => { setupDocument: () => void | Promise<void> }

export const localisedText = (given: LocalisedText | undefined, language: 'en' | 'ar'): string => {
  const read = typeof given === 'string' ? safeJsonParse<LocalisedText>(given) : given
  if (read && typeof read === 'object' && (read === given || 'en' in read || 'ar' in read)) return read[language] ?? ''
  return String(given ?? '')
}
