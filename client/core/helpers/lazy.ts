import { defineAsyncComponent, type AsyncComponentLoader } from 'vue'
import LoadingStatic from '@/components/feedback/LoadingStatic.vue'

/** A component that is loaded when it is first shown; only a load that takes long shows a sign of it. */
export const lazyComponent = (loader: AsyncComponentLoader) =>
  defineAsyncComponent({ loader, loadingComponent: LoadingStatic, delay: 200 })
