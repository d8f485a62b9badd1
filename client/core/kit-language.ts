import type { ConfigProviderProps } from 'naive-ui'
import { shallowRef } from 'vue'

export type KitLanguage = Pick<ConfigProviderProps, 'locale' | 'dateLocale' | 'rtl'>

/** The texts of the control kit in the current language. Its default is English. */
export const kitLanguage = shallowRef<KitLanguage>({})
