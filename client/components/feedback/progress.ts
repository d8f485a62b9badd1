import { ref } from 'vue'

/** Whether the progress bar at the top of the page is running. */
export const running = ref(false)

export const startProgress = () => {
  running.value = true
}

export const endProgress = () => {
  running.value = false
}
