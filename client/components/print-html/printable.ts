import type { jsPDF } from 'jspdf'
import { computed, ref } from 'vue'
import { t } from '@/core/i18n'
import { useMessageStore } from '@/core/stores/message'
import { pictureOfCanvas, pictureOfElement, type Picture } from './picture'
import { usePdfOutput } from './use-pdf-output'

export interface PrintableProps {
  /** Shows the download button, if `withActions` is set too. */
  active?: boolean
  withActions?: boolean
  actionPos?: 'top' | 'bottom'
  fileName?: string
  /** Can return a finished picture to print instead of the content. */
  customCanvas?: () => HTMLCanvasElement | undefined | null | Promise<HTMLCanvasElement | undefined | null>
}

export const printableDefaults = {
  active: true,
  withActions: true,
  actionPos: 'bottom',
  fileName: 'qv-default-pdf-print',
} as const

/**
 * The common part of two printers that take a picture of their content and can pass the document to the page. With
 * `quietly`, the page itself shows that a document is being made.
 */
export const usePrintable = (
  props: PrintableProps,
  content: () => HTMLElement,
  make: (picture: Picture) => Promise<jsPDF>,
  { quietly = false } = {},
) => {
  const build = async () => {
    const given = await props.customCanvas?.()
    return make(given ? pictureOfCanvas(given) : pictureOfElement(content()))
  }
  const output = usePdfOutput(build, () => props.fileName)
  const tell = () => useMessageStore().addMessage({ type: 'info', message: t('shared.building_pdf_file_wait') })

  const handingOver = ref(false)
  const handOver = async <Result>(read: (pdf: jsPDF) => Result) => {
    if (!quietly) tell()
    handingOver.value = !quietly
    try {
      return read(await build())
    } finally {
      handingOver.value = false
    }
  }

  return {
    building: computed(() => output.busy.value || handingOver.value),
    download: () => {
      if (output.busy.value) return
      tell()
      return output.download()
    },
    toBlob: () => handOver(pdf => pdf.output('blob')),
    /** A text with one character for each byte, to be encoded as an attachment. */
    toFile: () => handOver(pdf => pdf.output()),
  }
}
