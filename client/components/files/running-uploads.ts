import useVuelidate from '@vuelidate/core'
import { computed } from 'vue'
import { useUnsaved } from '@/core/unsaved'

/**
 * Takes part in the validation of the surrounding form. Otherwise the form could be saved before its files are
 * uploaded. They also count as unsaved, unless they go into a folder, where they arrive without a form.
 */
export const useRunningUploads = (waiting: () => boolean, ofForm = () => true) => {
  useUnsaved(() => ofForm() && waiting())
  return useVuelidate({ waiting: { uploads_running: (running: boolean) => !running } }, { waiting: computed(waiting) })
}
