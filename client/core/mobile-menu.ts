import { ref } from 'vue'

/** The selected entry of the phone's bottom menu. */
const mobileMenuState = ref<string>()

const setMenuState = (key: string | undefined) => {
  mobileMenuState.value = key
}

export const useMobileMenu = () => ({ mobileMenuState, setMenuState })
