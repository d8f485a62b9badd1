import { onMounted, watch } from 'vue'

/**
 * For components that show the subject of a notification. `show` gets the context when the component is ready, and
 * again for each later one. Use it like this: `defineExpose(useNotified(props, request =>
 * form.value?.open(request.id)))`.
 */
export const useNotified = <Context>(props: { readonly context: Context }, show: (context: Context) => unknown) => {
  onMounted(() => show(props.context))
  watch(() => props.context, show, { flush: 'post' })
  return { setFromNotification: show }
}
