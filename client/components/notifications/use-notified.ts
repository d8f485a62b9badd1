import { onMounted, watch } from 'vue'

/**
 * For a component that shows what a notification is about: `show` is given the context once the component stands, and
 * every later one. It ends in `defineExpose(useNotified(props, request => form.value?.open(request.id)))`.
 */
export const useNotified = <Context>(props: { readonly context: Context }, show: (context: Context) => unknown) => {
  onMounted(() => show(props.context))
  watch(() => props.context, show, { flush: 'post' })
  return { setFromNotification: show }
}
