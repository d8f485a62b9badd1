import bold from '@expo-google-fonts/vazirmatn/700Bold/Vazirmatn_700Bold.ttf?inline'
import regular from '@expo-google-fonts/vazirmatn/400Regular/Vazirmatn_400Regular.ttf?inline'
import type { jsPDF } from 'jspdf'

const base64Of = (dataUrl: string) => dataUrl.slice(dataUrl.indexOf(',') + 1)

/**
 * The font has no characters for the marks that keep a number together. The direction marks have the same width of
 * zero, so they are used.
 */
const knowIsolates = (pdfDoc: jsPDF) => {
  const { codeMap } = pdfDoc.getFont().metadata.cmap.unicode
  for (const mark of [0x2066, 0x2067, 0x2068, 0x2069]) codeMap[mark] = codeMap[0x200e]
}

/** Selects the font for all drawn documents. It contains Latin letters and all forms of the Arabic ones. */
export const registerPdfFont = (pdfDoc: jsPDF) => {
  pdfDoc.addFileToVFS('Default.ttf', base64Of(regular))
  pdfDoc.addFont('Default.ttf', 'Default', 'normal')
  pdfDoc.addFileToVFS('Default-Bold.ttf', base64Of(bold))
  pdfDoc.addFont('Default-Bold.ttf', 'Default', 'bold')
  for (const style of ['bold', 'normal']) {
    pdfDoc.setFont('Default', style)
    knowIsolates(pdfDoc)
  }
}
