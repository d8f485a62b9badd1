import useVuelidate from '@vuelidate/core'
import { computed } from 'vue'

/**
 * Takes part in the validation of the surrounding form. Otherwise the form could be saved before its files are
 * uploaded.
 */
export const useRunningUploads = (waiting: () => boolean) =>
  useVuelidate({ waiting: { uploads_running: (running: boolean) => !running } }, { waiting: computed(waiting) })
