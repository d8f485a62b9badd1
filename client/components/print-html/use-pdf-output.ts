import type { jsPDF } from 'jspdf'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { build } from '@/core/build'
import { openFile, saveFile } from '@/core/files-out'
import { t } from '@/core/i18n'
import { useMessageStore } from '@/core/stores/message'

type Task = 'preview' | 'print' | 'download'

/** Shows and saves the document that `make` draws. If that fails, the user sees an error and can try again. */
export const usePdfOutput = (make: () => Promise<jsPDF>, givenName: () => string | undefined) => {
  const madeAt = Date.now()
  const fileName = () => `${(givenName() ?? `print-${madeAt}`).replace(/\.pdf$/i, '')}.pdf`
  const running = ref<Task>()
  /** A document whose window was blocked by the browser. It opens with the next click. */
  const waiting = shallowRef<Blob>()

  /** If the user closes a document before it is drawn, that is not an error. */
  let closed = false
  onScopeDispose(() => (closed = true))

  const blob = async () => (await make()).output('blob')

  const run = async (task: Task, work: () => Promise<unknown>) => {
    if (running.value) return
    running.value = task
    waiting.value = undefined
    try {
      await work()
    } catch (failure) {
      if (closed && task !== 'download') return
      console.error(failure)
      useMessageStore().addMessage({ type: 'error', message: t('shared.document_failed') })
    } finally {
      running.value = undefined
    }
  }

  const print = () =>
    run('print', async () => {
      const made = blob()
      if (!(await openFile(made, fileName()))) waiting.value = await made
    })

  const openWaiting = async () => {
    if (waiting.value && (await openFile(waiting.value, fileName()))) waiting.value = undefined
  }

  const download = () =>
    run('download', async () => {
      await saveFile(await blob(), fileName())
      // A browser itself shows that it has downloaded a file.
      if (build.isMobile)
        useMessageStore().addMessage({ type: 'success', message: t('shared.pdf_device_store_success') })
    })

  return { running, busy: computed(() => Boolean(running.value)), waiting, blob, run, print, openWaiting, download }
}

export type PdfOutput = ReturnType<typeof usePdfOutput>
