import { inject, onScopeDispose, provide, type InjectionKey } from 'vue'
import { useUnsaved } from '@/core/unsaved'

/** Something that is chosen in a control with a button "Add" of its own, but not added yet. */
interface Choice {
  isChosen(): boolean
  /** The same as a click on the button. */
  add(): unknown
}

const choicesKey: InjectionKey<Set<Choice>> = Symbol('chosen')

/** People choose something and save the form without "Add". So it goes along, and counts as unsaved before. */
export const useChosen = (choice: Choice) => {
  const choices = inject(choicesKey, undefined)
  choices?.add(choice)
  onScopeDispose(() => choices?.delete(choice))
  useUnsaved(choice.isChosen)
}

/** For the form around such controls. The function adds what is chosen; false if something could not be added. */
export const takingChosen = () => {
  const choices = new Set<Choice>()
  provide(choicesKey, choices)
  return async () => {
    for (const choice of choices) if (choice.isChosen()) await choice.add()
    return ![...choices].some(choice => choice.isChosen())
  }
}
