import { createPinia, setActivePinia } from 'pinia'
import { createApp, h, shallowReactive, type Component, type Plugin } from 'vue'

type Props = Record<string, unknown>
type Slots = Record<string, (given: any) => unknown>

/** Puts a component on the page. `props` can be changed later. */
export const mount = (component: Component, given: Props = {}, slots: Slots = {}, ...plugins: Plugin[]) => {
  const props = shallowReactive({ ...given })
  const root = document.createElement('div')
  document.body.append(root)
  const app = createApp({ render: () => h(component, props, slots) })
  const pinia = createPinia()
  setActivePinia(pinia)
  app.use(pinia).directive('tooltip', {})
  plugins.forEach(plugin => app.use(plugin))
  app.mount(root)
  return { root, props, unmount: () => app.unmount() }
}
