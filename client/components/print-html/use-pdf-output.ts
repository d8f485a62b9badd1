import type { jsPDF } from 'jspdf'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { build } from '@/core/build'
import { openFile, saveFile } from '@/core/files-out'
import { t } from '@/core/i18n'
import { useMessageStore } from '@/core/stores/message'

type Task = 'preview' | 'print' | 'download'

/** Shows and saves the document that `make` draws. A failure is told, and another try is possible. */
export const usePdfOutput = (make: () => Promise<jsPDF>, givenName: () => string | undefined) => {
  const madeAt = Date.now()
  const fileName = () => `${(givenName() ?? `print-${madeAt}`).replace(/\.pdf$/i, '')}.pdf`
  const running = ref<Task>()
  /** A document whose window the browser did not allow: it opens with the next click. */
  const waiting = shallowRef<Blob>()

  /** Whoever closes a document before it has been drawn has not been failed. */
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
      // The browser itself shows what it has downloaded.
      if (build.isMobile)
        useMessageStore().addMessage({ type: 'success', message: t('shared.pdf_device_store_success') })
    })

  return { running, busy: computed(() => Boolean(running.value)), waiting, blob, run, print, openWaiting, download }
}

export type PdfOutput = ReturnType<typeof usePdfOutput>
