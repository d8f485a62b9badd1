import { inject, ref, type InjectionKey, type Ref } from 'vue'

/** Whether the form's record belongs to another member, so that it can only be read. */
export const ofOthersKey: InjectionKey<Ref<boolean>> = Symbol('of others')

/** For controls: whether the surrounding form can only be read. */
export const useOfOthers = () => inject(ofOthersKey, ref(false))
