/*
 * Holds a list of alerts, newest first, that other code adds, looks up and removes by a generated
 * id. `add` returns that id, and `find` and `remove` match on it. An item may carry the card that
 * displays it in `instance`, and a removal by id closes that card too.
 */
import { defineStore } from 'pinia'
import { randomId } from '../helpers/random'

export interface ShownCard {
  destroy(): void
}

export interface AlertItem {
  title?: string
  message?: string
  type?: 'success' | 'info' | 'warning' | 'error' | 'loading'
  closeable?: boolean
  /** The default is 3, also for 0. */
  displaySeconds?: number
  displayForever?: boolean
  clickLabel?: string
  clickCallback?: (card: ShownCard) => void
  created?: (card: ShownCard) => void
  closed?: () => void
  id?: string
  fired?: boolean
  instance?: ShownCard
}

export const useAlertStore = defineStore('alert', {
  state: () => ({ items: [] as AlertItem[] }),
  getters: {
    all: state => state.items,
    count: state => state.items.length,
  },
  actions: {
    add(alert: AlertItem) {
      const id = randomId()
      // The copy leaves the caller's object unchanged, and an id given by the caller is
      // overwritten, so only the returned one finds the item.
      this.items.unshift({ ...alert, id })
      return id
    },
    find(id: string) {
      return this.items.find(item => item.id === id)
    },
    remove(alert: string | AlertItem) {
      const id = typeof alert === 'string' ? alert : alert.id
      // Only a removal by id destroys the card. When the item itself is passed, just the entry
      // goes.
      if (typeof alert === 'string') this.find(alert)?.instance?.destroy()
      this.items = this.items.filter(item => item.id !== id)
    },
  },
})
