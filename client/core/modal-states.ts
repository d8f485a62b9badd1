import { computed, getCurrentInstance } from 'vue'

type Callback = (...given: any[]) => void

interface Operations {
  open(name: string): ModalStates
  close(name: string): ModalStates
  toggle(name: string): ModalStates | undefined
  /** Runs after the dialog has appeared, for example to fill its form. */
  shown(name: string, callback: Callback): ModalStates
  on(name: string): { shown: Callback }
  /** Returns the title, and sets it if a text is given. */
  title(name: string, text?: string): string
}

/** The open dialogs of a component, by their names. */
export type ModalStates = Operations & { [dialog: string]: any }

const shownKey = (name: string) => `${name}__onShown`
const titleKey = (name: string) => `${name}__refTitle`
const nothing = () => {}

const operations: Operations & ThisType<ModalStates> = {
  open(name) {
    this[name] = true
    return this
  },
  close(name) {
    this[name] = false
    return this
  },
  toggle(name) {
    const open = Boolean(this[name])
    this[name] = !open
    return open ? this : undefined
  },
  shown(name, callback) {
    this[shownKey(name)] = callback
    return this
  },
  on(name) {
    return { shown: this[shownKey(name)] }
  },
  title(name, text) {
    if (text !== undefined) this[titleKey(name)] = text
    return this[titleKey(name)]
  },
}

const unset = (key: string) => (key.endsWith('__onShown') ? nothing : key.endsWith('__refTitle') ? '' : false)

const fallbacks: ProxyHandler<ModalStates> = {
  get: (states, key, receiver) =>
    key in states || typeof key === 'symbol' ? Reflect.get(states, key, receiver) : unset(key),
}

export const createModalStates = (): ModalStates => new Proxy(Object.create(operations), fallbacks)

/** The dialog flags of the component that is being set up. Its template uses the same object as `md$`. */
export const useModalStates = () => {
  const component = getCurrentInstance()!
  return computed(() => component.proxy!.md$)
}
