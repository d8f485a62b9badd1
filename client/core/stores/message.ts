/*
 * Keeps messages for display, newest first, and gives each an id and the `shown` flag when it is
 * added. The caller gets the stored item back and can remove it later by that item or by its id.
 */
import { defineStore } from 'pinia'
import { randomId } from '../helpers/random'

export interface MessageItem {
  message: string
  type?: 'create' | 'info' | 'success' | 'warning' | 'error' | 'loading'
  options?: Record<string, any>
  /** In milliseconds. */
  duration?: number
  /** The message stays until `shown` becomes false. */
  keepAlive?: boolean
  shown?: boolean
  id?: string
  fired?: boolean
}

export const useMessageStore = defineStore('message', {
  state: () => ({ items: [] as MessageItem[] }),
  getters: {
    all: state => state.items,
    count: state => state.items.length,
  },
  actions: {
    addMessage(message: MessageItem): MessageItem {
      this.items.unshift({ ...message, id: randomId(), shown: true })
      // Reads the item back out of the state, because only changes to that reactive object, such
      // as setting `shown` to false, are noticed by watchers.
      return this.items[0]
    },
    removeMessage(message: string | MessageItem) {
      const id = typeof message === 'string' ? message : message.id
      this.items = this.items.filter(item => item.id !== id)
    },
  },
})
