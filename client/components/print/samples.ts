/*
 * Builds the data that the template tests print, in English or Arabic, without randomness or the
 * current time, so each run gives the same pages. `sampleDocument` calculates lines and totals
 * from a short list of prices; the quotation and the order are made from it with their own extras.
 * The stock transaction and the cash receipt have other shapes and share just the texts. Amounts
 * of documents are formatted at the end, after all calculations, because templates print them as
 * they are.
 */
import { modelClass } from '@contract/models'
import type { StockTransaction } from '@contract/stock-transactions'
import { valueCasts } from '@contract/values'
import { formatMoney } from '@/core/format'
import type { Locale } from '@/core/i18n'
import type { PrintDocumentData, PrintDocumentItem } from './print-document'
import type { PrintedCashReceipt } from './templates/cash-receipt-template-1'

/* Documents of an invented company for tests. */

export const logo =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAANwAAABIAgMAAADgw3NHAAAADFBMVEX////////wpTHf5+zeKm2eAAAABHRSTlMA////sy1AiAAAARFJREFUeNrtl8ENwjAMRWukXrhnCZYgI/RA9mGUHpGnYDMgKUnbFCH/L0BUqk859NX2VxL/NM0W/xQuhEBg7QMLJxiTkKKj0hEJwzM8VSZcqMtc4MoEC5WR63A1HayoGxIJ2mDeY+hey30JJoyUNA4SRoocLcSNX+c/HG9v41qq82OnEDdRFuVUzyCXmtqrXlKrHuMOqgpzXSwzFioAJ5HbRa4f1nbOx/ZSg7/ioixRmHVx1mPUFM5BHJtvPdx8v3ybq8+D9dqtz5+Vq8/7oFId/Studr/YuOV9hnDTpZmr7msbt5wPNm45j8wcNf/YeUvPd9ZPsP6F9UusP6P9IOs/Wb9L+2vWz7PvB/q9ssWH4g7ZQ8DFcg7d9AAAAABJRU5ErkJggg=='
export const signature =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAMgAAAB9AQMAAADdkb4bAAAABlBMVEX///8bK2aXEKbrAAAAAnRSTlMA/1uRIrUAAAH4SURBVHja7dYxcuowEADQFfJYFB6b0gUzcASXqT4cxTMp0rpMlShNTpHDOJM+/wo+At1P4cF/tesljiUlQ4o0YWewgQe2WK20AFzit0UZlXVU/tBR2Zjo1pe7qNywdL5c09EE5IWOaePLM0vlywONNwuIZfFToViWAQGWZUDoN5Yh2bvTKvNEj5J4sviWbN1pm3qSjrLwJPlS9Fmycqe98iSLylLEni8QkDH/JNM6WbFYnqZDSFxi1dtn0nlSu2nsQZ0uWMn9SZ4mF9xCIk9QctAzUfzlNAXTh8WAOa3OWsQVaaIhz0X2Iu6zmbZ5+i6LiSi7nglG4ZKIomWwLQk+it6lty1PYkXM0Y2ivVI2kR1CZHCp6hplMxHFogeL0gREoVTQdHgrqhxNI5ZtpIKdyM6w0K9tMVW7FmqS+7/vgnO2hQ0KTcz9kWsj4RTWsLHQkAxTaVAwExUV0NBPpMJUYdauXCWo7k0qbRSMTUcDrSh1XCUl19zGHbXldIvQy8KJgalko9iT1CK8HujN/IPkk5WylkqjlZKq+f5eieh5TxDRnpQij9MlMgolUb8GugntFuo4l1ykn0sxCnhiWlpWALeeHDj94PUGXJ37cD/DMbWRVjdEZfdgI1I8x0T/i4kaot02LndfdOjzuvpZYQY/Dpd/U5f42fgPbSSEBkXt108AAAAASUVORK5CYII='
const itemPicture =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAEAAAABAAgMAAADXB5lNAAAACVBMVEX////JjUuKWiTdIIJnAAAAA3RSTlMA//9EUNYhAAAAIElEQVR42mNgGAWUA6ZVcLBgcAswhsJBwKjAIBYYIgAA1pejqICobiwAAAAASUVORK5CYII='

/**
 * Both languages need the same keys and four item names, because lines pick theirs with `index %
 * 4`. Long addresses and terms force wrapping, and the Arabic texts mix in digits, brackets and
 * Latin letters to exercise the order of writing.
 */
const texts = {
  en: {
    company: 'Nour Trading & Supplies',
    address: '14 El Tahrir Street, 3rd floor, Dokki, Giza, next to the metro station, opposite the main post office',
    city: 'Dokki',
    governorate: 'Giza',
    client: 'Delta Office Furniture (New Cairo branch)',
    contact: 'Mona Fathy',
    clientAddress: 'Plot 27, Industrial Zone 3, Fifth Settlement, New Cairo, gate 4 beside the fire station, Egypt',
    area: 'New Cairo',
    unit: 'box',
    items: ['Copy paper A4, 80 g', 'Toner cartridge (black)', 'Desk lamp with a USB socket, 12 W', 'Office chair'],
    description:
      'Delivered in cartons of five, with a warranty of 24 months against faults of material and workmanship.',
    terms:
      'Payment within 30 days of the invoice date. Goods stay the property of the seller until they are paid in full. Complaints are accepted within 7 days of delivery, in writing and with the number of this document.',
    notes: 'Please call an hour before delivery.',
  },
  ar: {
    company: 'شركة النور للتجارة والتوريدات',
    address: '14 شارع التحرير، الدور الثالث، الدقي، الجيزة، بجوار محطة المترو وأمام مكتب البريد الرئيسي',
    city: 'الدقي',
    governorate: 'الجيزة',
    client: 'الدلتا للأثاث المكتبي (فرع القاهرة الجديدة)',
    contact: 'منى فتحي',
    clientAddress: 'قطعة 27، المنطقة الصناعية الثالثة، التجمع الخامس، القاهرة الجديدة، بوابة 4 بجوار محطة الإطفاء، مصر',
    area: 'القاهرة الجديدة',
    unit: 'علبة',
    items: ['ورق تصوير A4 وزن 80 جم', 'حبر طابعة (أسود)', 'مصباح مكتب بمنفذ USB قدرة 12 وات', 'كرسي مكتب'],
    description: 'يُسلَّم في كراتين بكل منها خمس قطع، مع ضمان لمدة 24 شهرًا ضد عيوب الخامات والصناعة.',
    terms:
      'السداد خلال 30 يومًا من تاريخ الفاتورة. تظل البضاعة ملكًا للبائع حتى سداد قيمتها بالكامل. تُقبل الشكاوى خلال 7 أيام من التسليم، كتابةً ومع ذكر رقم هذا المستند.',
    notes: 'يرجى الاتصال قبل التسليم بساعة.',
  },
}

/**
 * Applied after every step, so that sums stay free of binary fractions and the printed lines add
 * up to the printed totals.
 */
const round = (amount: number) => valueCasts.number(amount, 2)

/**
 * `count` also falls back to 4 when a caller passes undefined on, as the quotation and the order
 * do. `changes` are applied last and are not calculated in: other items leave the totals as they
 * were.
 */
export const sampleDocument = (
  language: Locale,
  count = 4,
  changes: Partial<PrintDocumentData> = {},
): PrintDocumentData => {
  const own = texts[language]
  const money = (amount: number) => formatMoney(amount, 'EGP')
  // Filled in by the callback below while the items are created, so they are complete only after
  // `Array.from` has returned.
  let [subtotal, discount, tax] = [0, 0, 0]
  const items = Array.from({ length: count }, (_, index): PrintDocumentItem => {
    // Four prices and five quantities repeat at different intervals, so a pair comes back only
    // after 20 lines.
    const price = [149.5, 1250.75, 389.99, 4100][index % 4]
    const qty = (index % 5) + 1
    // Discount is taken first, then tax on the rest. For index 2: 389.99 × 3 = 1169.97, 5% of it
    // is 58.50, and 14% of the remaining 1111.47 is 155.61.
    const total = round(price * qty)
    const reduced = round(total * 0.05)
    const taxed = round((total - reduced) * 0.14)
    subtotal = round(subtotal + total)
    discount = round(discount + reduced)
    tax = round(tax + taxed)
    // Lines differ on purpose: every second one has a picture and every fourth a description, so
    // cells with and without them stand in one table. `amount` and `itemTotal` are both the sum
    // before discount and tax.
    return {
      name: own.items[index % 4],
      description: index % 4 === 2 ? own.description : null,
      image: index % 2 ? null : itemPicture,
      code: `NT-${1001 + index}`,
      qty,
      unit: own.unit,
      price: money(price),
      amount: money(total),
      itemTotal: money(total),
      taxRatio: formatMoney(14, '%'),
      taxAmount: money(taxed),
      discountRatio: formatMoney(5, '%'),
      discountAmount: money(reduced),
      extra: { unit_capacity: 12, unit_amount: qty * 12 },
    }
  })
  const total = round(subtotal - discount + tax)

  // Terms are given as an object and notes as JSON text, two of the forms that `LocalisedText`
  // allows. Both carry the two languages, whichever one is printed. A key that `changes` sets to
  // undefined removes that field from the document.
  return {
    id: '1042',
    type: 'invoice',
    companyName: own.company,
    logo,
    date: '2026/05/12',
    issuerName: own.company,
    issuerEmail: 'sales@nour-trading.example',
    issuerPhone: '+20 2 3760 0142',
    issuerAddress: own.address,
    issuerGovernorate: own.governorate,
    issuerCity: own.city,
    vatNo: '318-442-907',
    clientName: own.client,
    clientContactName: own.contact,
    clientPhone: '+20 100 555 0101',
    clientEmail: 'orders@delta-office.example',
    clientAddress: own.clientAddress,
    clientTaxNumber: '204-118-556',
    items,
    taxType: 'percentage',
    discountType: 'percentage',
    discountValue: 5,
    subtotal: money(subtotal),
    discount: money(discount),
    tax: money(tax),
    total: money(total),
    signature,
    qrcode: 'AQtOb3VyIFRyYWRpbmcCCzMxOC00NDItOTA3AwoyMDI2LTA1LTEyBAcxMjM0LjUwBQUxNTAuMA==',
    terms: { en: texts.en.terms, ar: texts.ar.terms },
    notes: JSON.stringify({ en: texts.en.notes, ar: texts.ar.notes }),
    ...changes,
  }
}

/**
 * In a quotation the subtotal is already reduced by the discount, and the sum before it moves to
 * `itemsTotal`. The total stays valid: subtotal plus tax.
 */
export const sampleQuotation = (language: Locale, count?: number) => {
  const quotation = sampleDocument(language, count)
  const extra = {
    itemsTotal: quotation.subtotal,
    clientVatNo: '204-118-556',
    showItemTax: true,
    showItemDiscount: true,
  }
  // Reads the numbers back from formatted text by keeping digits and dots: '1,250.75 EGP' becomes
  // 1250.75. This relies on Latin digits, a dot for decimals and no other dot in the format. A
  // minus sign would be lost.
  const [before, discount] = [quotation.subtotal, quotation.discount].map(text => Number(text!.replace(/[^\d.]/g, '')))
  return { ...quotation, subtotal: formatMoney(before - discount, 'EGP'), extra }
}

/**
 * Notes are a plain string here, the remaining text form. The 23 payments fall on the first of
 * consecutive months from June 2026; `Date.UTC` carries months above 11 into the next year, so
 * index 7 is January 2027. The first four are marked as completed.
 */
export const sampleOrder = (language: Locale, count?: number) =>
  sampleDocument(language, count, {
    notes: texts[language].notes,
    extra: {
      customerArea: texts[language].area,
      saleableType: modelClass.orderTrack,
      saleable: { id: 88, client_received_at: '2026-05-14T09:30:00Z' },
      showPrivate: true,
      collection: formatMoney(12000),
      collection_due: formatMoney(4250.5),
      payments: Array.from({ length: 23 }, (_, index) => ({
        pay_at: new Date(Date.UTC(2026, 5 + index, 1, 10)).toISOString(),
        amount: 706.54,
        completed_at: index < 4 ? '2026-06-01T10:00:00Z' : null,
      })),
    },
  })

/**
 * Serial numbers come as JSON text on odd lines and as an empty array on even ones, so a template
 * has to handle both. The bounced quantity runs 0, 1, 2 and starts over, and stays below the
 * quantity of its line, which is `index + 1`.
 */
export const sampleTransaction = (language: Locale, count = 4): StockTransaction => ({
  branch_id: 1,
  display_id: 319,
  type: 'refund_note',
  target: { company_name: texts[language].client, address: texts[language].clientAddress },
  warehouse: { name: texts[language].area },
  operator: { name: texts[language].contact },
  state: 'completed',
  out: false,
  created_at: '2026-05-12T08:15:00Z',
  items: Array.from({ length: count }, (_, index) => ({
    name: texts[language].items[index % 4],
    code: `NT-${1001 + index}`,
    transaction: {
      quantity: index + 1,
      bounced_quantity: index % 3,
      serial_numbers: index % 2 ? '["SN-88121","SN-88122","SN-88123"]' : [],
    },
  })),
})

/**
 * The amount is a plain number here, unlike in the other documents, so the template has to format
 * it. The long terms serve as contents to make that text wrap. The date is already in its printed
 * form, and the test looks for it unchanged.
 */
export const sampleReceipt = (language: Locale): PrintedCashReceipt => ({
  id: 77,
  member: { name: texts[language].contact },
  amount: 15250.75,
  contents: texts[language].terms,
  company_name: texts[language].client,
  date: '2026/05/12',
  receiver_name: texts[language].contact,
  receiver_number: '29005121400123',
})
