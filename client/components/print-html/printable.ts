import type { jsPDF } from 'jspdf'
import { computed, ref } from 'vue'
import { t } from '@/core/i18n'
import { useMessageStore } from '@/core/stores/message'
import { pictureOfCanvas, pictureOfElement, type Picture } from './picture'
import { usePdfOutput } from './use-pdf-output'

export interface PrintableProps {
  /** With `withActions`, shows the download button. */
  active?: boolean
  withActions?: boolean
  actionPos?: 'top' | 'bottom'
  fileName?: string
  /** May return a ready picture to print in place of the content. */
  customCanvas?: () => HTMLCanvasElement | undefined | null | Promise<HTMLCanvasElement | undefined | null>
}

export const printableDefaults = {
  active: true,
  withActions: true,
  actionPos: 'bottom',
  fileName: 'qv-default-pdf-print',
} as const

/**
 * What the two printers share that take a picture of their content and can hand the document to their screen. `quietly`
 * leaves it to the screen to tell that a document is being made for it.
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
    /** One character a byte, to be encoded as an attachment. */
    toFile: () => handOver(pdf => pdf.output()),
  }
}
