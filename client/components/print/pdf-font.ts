import bold from '@expo-google-fonts/vazirmatn/700Bold/Vazirmatn_700Bold.ttf?inline'
import regular from '@expo-google-fonts/vazirmatn/400Regular/Vazirmatn_400Regular.ttf?inline'
import type { jsPDF } from 'jspdf'

const base64Of = (dataUrl: string) => dataUrl.slice(dataUrl.indexOf(',') + 1)

/** The font has no glyphs for the marks that hold a number together; those for the direction are as wide, which is nothing. */
const knowIsolates = (pdfDoc: jsPDF) => {
  const { codeMap } = pdfDoc.getFont().metadata.cmap.unicode
  for (const mark of [0x2066, 0x2067, 0x2068, 0x2069]) codeMap[mark] = codeMap[0x200e]
}

/** Makes the font of all drawn documents, which holds Latin and every form of the Arabic letters, the current one. */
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
