import type { jsPDF } from 'jspdf'
import { heightOf, loadBand, type Band } from '@/components/print-html/band'
import { t } from '@/core/i18n'
import type { DocumentStyle, DocumentTexts, TemplateSetup } from './print-document'

export interface DrawnDocument {
  data: any
  template: TemplateSetup<any>
  content?: DocumentTexts
  style?: DocumentStyle
  /** Stands at the top of every page. Without an address its height stays free, for paper that is printed already. */
  headerImage?: Band
}

const stampHeader = async (pdfDoc: jsPDF, header: Band, width: number) => {
  const picture = await loadBand(header.url, 'HEADER')
  if (!picture) return
  try {
    for (let page = 1; page <= pdfDoc.getNumberOfPages(); page++) {
      pdfDoc.setPage(page)
      pdfDoc.addImage(picture, 'PNG', 0, 0, width, heightOf(header))
    }
  } catch (failure) {
    console.error('FAILED TO RENDER HEADER IMAGE', failure)
  }
}

/** The finished document, without any screen: `output('blob')` gives its bytes. */
export const drawDocument = async ({ data, template, content, style, headerImage }: DrawnDocument) => {
  const { newPdfDocument } = await import('./pdf-document')
  const writer = newPdfDocument({ defaults: { padding: { top: heightOf(headerImage) } } })
  await template(writer, t, data, content, style).setupDocument()
  if (headerImage) await stampHeader(writer.pdfDoc, headerImage, writer.fullPageWidth)
  return writer.pdfDoc
}
