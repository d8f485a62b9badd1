import { defineStore } from 'pinia'
import { randomId } from '../helpers/random'
import type { ShownCard } from './alert'

export interface DialogItem {
  type?: 'create' | 'info' | 'success' | 'warning' | 'error'
  title?: string
  /** The record that it is about, by its name. */
  record?: string
  content?: string
  /** Title and content are message keys. */
  translatable?: boolean
  accept?: () => void
  positiveText?: string
  decline?: () => void
  negativeText?: string
  closable?: boolean
  id?: string
  fired?: boolean
  instance?: ShownCard
}

export const useDialogsStore = defineStore('dialogs', {
  state: () => ({ items: [] as DialogItem[] }),
  getters: {
    all: state => state.items,
    count: state => state.items.length,
  },
  actions: {
    add(dialog: DialogItem) {
      const id = randomId()
      this.items.unshift({ ...dialog, id })
      return id
    },
    remove(dialog: string | DialogItem) {
      const id = typeof dialog === 'string' ? dialog : dialog.id
      this.items.find(item => item.id === id)?.instance?.destroy()
      this.items = this.items.filter(item => item.id !== id)
    },
  },
})

/** Asks a question that only its two buttons end, and resolves whether it was agreed to. */
export const agreed = (question: Omit<DialogItem, 'accept' | 'decline' | 'closable'>) =>
  new Promise<boolean>(answer =>
    useDialogsStore().add({
      ...question,
      closable: false,
      accept: () => answer(true),
      decline: () => answer(false),
    }),
  )
