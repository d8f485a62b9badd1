import { addBand, heightOf, type Band } from '@/components/print-html/band'
import { t } from '@/core/i18n'
import type { DocumentStyle, DocumentTexts, TemplateSetup } from './print-document'

export interface DrawnDocument {
  data: any
  template: TemplateSetup<any>
  content?: DocumentTexts
  style?: DocumentStyle
  /** A picture at the top of every page. Without an address its space stays free, for paper with a printed header. */
  headerImage?: Band
}

/** Draws a document without showing it on the screen. `output('blob')` returns its bytes. */
export const drawDocument = async ({ data, template, content, style, headerImage }: DrawnDocument) => {
  const { newPdfDocument } = await import('./pdf-document')
  const top = heightOf(headerImage)
  const writer = newPdfDocument({ defaults: { padding: { top } } })
  await template(writer, t, data, content, style).setupDocument()
  await addBand(writer.pdfDoc, 'HEADER', headerImage?.url, [0, writer.fullPageWidth, top])
  return writer.pdfDoc
}
