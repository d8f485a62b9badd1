import { defineAsyncComponent, h, type AsyncComponentLoader, type Component } from 'vue'

/** Given at the start, since the core knows no controls. */
export const whileLoading: { sign?: Component } = {}

/** A component that is loaded when it is first shown; only a load that takes long shows a sign of it. */
export const lazyComponent = (loader: AsyncComponentLoader) =>
  defineAsyncComponent({ loader, loadingComponent: () => whileLoading.sign && h(whileLoading.sign), delay: 200 })
