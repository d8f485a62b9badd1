import { defineStore } from 'pinia'
import { randomId } from '../helpers/random'
import type { ShownCard } from './alert'

export interface DialogItem {
  type?: 'create' | 'info' | 'success' | 'warning' | 'error'
  title?: string
  /** The name of the record that the dialog is about. */
  record?: string
  content?: string
  /** Whether title and content are message keys. */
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

/** Asks a question that can be closed only by its two buttons. Resolves with true if the user agrees. */
export const agreed = (question: Omit<DialogItem, 'accept' | 'decline' | 'closable'>) =>
  new Promise<boolean>(answer =>
    useDialogsStore().add({
      ...question,
      closable: false,
      accept: () => answer(true),
      decline: () => answer(false),
    }),
  )
