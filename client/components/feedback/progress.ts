import { ref } from 'vue'

/** Whether the bar across the top of the page runs. */
export const running = ref(false)

export const startProgress = () => {
  running.value = true
}

export const endProgress = () => {
  running.value = false
}
