import { defineAsyncComponent, type Component } from 'vue'
import type { NotificationAction } from '@server/modules/common/notify'

export interface NotificationRecord {
  id: number
  body: string
  created_at: string
  seen?: boolean
  action?: NotificationAction | string | null
}

/** What happens after a click on the notification, if anything. */
export const clickActionOf = ({ action }: NotificationRecord): NotificationAction | undefined => {
  const read: NotificationAction | undefined = typeof action === 'string' && action ? JSON.parse(action) : action
  return read?.type === 'click' ? read : undefined
}

/** The components with which apps show the subject of a notification, by their names. */
export const notificationComponents = new Map(
  Object.entries(import.meta.glob<Component>('./apps/*.vue', { import: 'default' })).map(([path, load]) => [
    path.replace(/^.*\/|\.vue$/g, ''),
    load,
  ]),
)

export interface OpenedComponent {
  is: Component
  context: unknown
}

/** A new component each time, so that it starts again for each notification. */
export const openComponent = (name: string, context: unknown): OpenedComponent | undefined => {
  const load = notificationComponents.get(name)
  return load && { is: defineAsyncComponent({ loader: load, suspensible: false }), context }
}
