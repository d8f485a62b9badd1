/*
 * Loads layouts on demand and keeps them by name. `layoutOf` gives undefined until `loadLayout`
 * has finished for that name.
 */
import { shallowReactive, type Component } from 'vue'
import type { LayoutName } from '@/core/router/app-module'

const files = import.meta.glob<{ default: Component }>('../layouts/*/Layout.vue')
/**
 * Shallow, so that a new entry updates its readers while the component objects stay plain.
 */
const layouts = shallowReactive(new Map<string, Component>())

export const layoutOf = (name: LayoutName | undefined) => name && layouts.get(name)

export const loadLayout = async (name: LayoutName | undefined) => {
  if (!name || layouts.has(name)) return
  const load = files[`../layouts/${name}/Layout.vue`]
  if (!load) throw new Error(`There is no layout "${name}".`)
  layouts.set(name, (await load()).default)
}
