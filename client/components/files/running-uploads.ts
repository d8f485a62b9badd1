import useVuelidate from '@vuelidate/core'
import { computed } from 'vue'

/** Joins the check of the form around it, which would otherwise be saved without the files that are on their way. */
export const useRunningUploads = (waiting: () => boolean) =>
  useVuelidate({ waiting: { uploads_running: (running: boolean) => !running } }, { waiting: computed(waiting) })
