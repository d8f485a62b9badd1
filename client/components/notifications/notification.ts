import { defineAsyncComponent, type Component } from 'vue'
import type { NotificationAction } from '@server/modules/common/notify'

export interface NotificationRecord {
  id: number
  body: string
  created_at: string
  seen?: boolean
  action?: NotificationAction | string | null
}

/** What a click on the notification does, if it does anything. */
export const clickActionOf = ({ action }: NotificationRecord): NotificationAction | undefined => {
  const read: NotificationAction | undefined = typeof action === 'string' && action ? JSON.parse(action) : action
  return read?.type === 'click' ? read : undefined
}

/** The components by which apps show what a notification is about, each by its name. */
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

/** A new component each time, so that it acts anew on each notification. */
export const openComponent = (name: string, context: unknown): OpenedComponent | undefined => {
  const load = notificationComponents.get(name)
  return load && { is: defineAsyncComponent({ loader: load, suspensible: false }), context }
}
