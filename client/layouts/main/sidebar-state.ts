import { useWindowSize } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { safeJsonParse } from '@contract/values'

const storageKey = 'tlrx_sidebar_mini'
/** From this width on, the collapsed sidebar remains visible as a column of icons. */
const largeWidth = 992

export const useSidebarState = () => {
  const route = useRoute()
  const { width } = useWindowSize()
  const stored = () => safeJsonParse(localStorage.getItem(storageKey), false)
  const collapsed = ref(width.value < largeWidth || stored() !== false)

  watch(collapsed, value => localStorage.setItem(storageKey, JSON.stringify(value)), { flush: 'sync' })
  const isSmall = computed(() => width.value <= largeWidth)
  // On a small screen, the open sidebar would cover the page that was just chosen.
  watch([width, () => route.fullPath], () => {
    if (isSmall.value) collapsed.value = true
  })

  return { collapsed, isSmall }
}
