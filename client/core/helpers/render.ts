import { NIcon, type IconProps } from 'naive-ui'
import { h, type Component, type VNodeChild } from 'vue'
import { RouterLink, type RouteLocationRaw } from 'vue-router'
import { t } from '../i18n'

/** Functions that draw an element when the surrounding menu, tree or table draws. */
type Render = () => VNodeChild

/** An icon of the line icon font, by a name such as "tachometer-alt". */
export const renderIcon =
  (name: string, properties?: IconProps, prefix = 'las'): Render =>
  () =>
    h(NIcon, properties, () => h('i', { class: `${prefix} la-${name}` }))

export const renderIconComponent =
  (icon: Component, properties?: IconProps): Render =>
  () =>
    h(NIcon, properties, () => h(icon))

export const renderRouteLabel =
  (key: string, to: RouteLocationRaw, replace = false): Render =>
  () =>
    h(RouterLink, { to, replace }, () => t(key))

export const renderClickLabel =
  (key: string, onClick: (event: MouseEvent) => unknown): Render =>
  () =>
    h('a', { class: 'clickable', role: 'button', onClick }, t(key))

export const renderLabelWithIcon =
  (label: string, icon?: Component, properties?: IconProps): Render =>
  () =>
    icon
      ? h('span', { class: 'd-inline-flex align-items-center gap-1 text-nowrap' }, [
          h(NIcon, { size: 18, ...properties }, () => h(icon)),
          label,
        ])
      : label
