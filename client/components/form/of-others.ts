import { inject, ref, type InjectionKey, type Ref } from 'vue'

/** Whether the record of a form is another member's, so that its controls only show it. */
export const ofOthersKey: InjectionKey<Ref<boolean>> = Symbol('of others')

/** For a control: whether the form around it only shows its record. */
export const useOfOthers = () => inject(ofOthersKey, ref(false))
