interface Coded {
  from_name?: string | null
  invoice_date: string
  total: number
  taxes: number
}

const lengthBytes = (length: number): number[] =>
  length < 256 ? [length] : [...lengthBytes(length >> 8), length & 255]

/**
 * The QR code that tax inspectors scan: seller, tax number, date, total and tax, each as tag, length and value, in
 * Base64.
 */
export const buildInvoiceQrCode = (invoice?: Coded | null, appName?: string | null, vatNo?: string | null) => {
  if (!invoice) return ''
  const values = [
    invoice.from_name ?? appName ?? '',
    vatNo ?? '0000',
    invoice.invoice_date,
    invoice.total,
    invoice.taxes,
  ]
  const bytes = values.flatMap((value, index) => {
    const text = new TextEncoder().encode(String(value))
    return [index + 1, ...lengthBytes(text.length), ...text]
  })
  return btoa(bytes.map(byte => String.fromCharCode(byte)).join(''))
}
