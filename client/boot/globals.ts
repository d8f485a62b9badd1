/*
 * Registers the shared components and the tooltip directive on the app, and declares the same
 * names to Vue's types so that templates can be checked. The map of components and the declaration
 * are separate lists, so a new component needs an entry in both.
 */
import type { App } from 'vue'
import Loading from '@/components/feedback/Loading.vue'
import LoadingStatic from '@/components/feedback/LoadingStatic.vue'
import { tooltip } from '@/components/feedback/tooltip'
import FmImg from '@/components/files/FmImg.vue'
import Pagination from '@/components/list/Pagination.vue'
import AppPage from '@/components/page/AppPage.vue'
import EmptiableContent from '@/components/page/EmptiableContent.vue'
import ValidateInput from '@/components/page/ValidateInput.vue'
import { whileLoading } from '@/core/helpers/lazy'

const components = { AppPage, EmptiableContent, FmImg, Loading, Pagination, ValidateInput }

/** Available in every template without an import. */
export const installGlobals = (app: App) => {
  for (const [name, component] of Object.entries(components)) app.component(name, component)
  app.directive('tooltip', tooltip)
  whileLoading.sign = LoadingStatic
}

declare module 'vue' {
  interface GlobalComponents {
    AppPage: typeof AppPage
    EmptiableContent: typeof EmptiableContent
    FmImg: typeof FmImg
    Loading: typeof Loading
    Pagination: typeof Pagination
    ValidateInput: typeof ValidateInput
  }
  // This key carries the "v" prefix, whereas `app.directive` takes the name without it.
  interface GlobalDirectives {
    vTooltip: typeof tooltip
  }
}
