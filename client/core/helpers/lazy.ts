import { defineAsyncComponent, h, type AsyncComponentLoader, type Component } from 'vue'

/** Set at the start of the client, because the core has no controls of its own. */
export const whileLoading: { sign?: Component } = {}

/** A component that is loaded when it is first shown. A loading sign appears only if that takes long. */
export const lazyComponent = (loader: AsyncComponentLoader) =>
  defineAsyncComponent({ loader, loadingComponent: () => whileLoading.sign && h(whileLoading.sign), delay: 200 })
