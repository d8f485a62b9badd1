import { ref } from 'vue'

/** True while a phone page is on its way; the main layout covers itself meanwhile. */
const routeLoader = ref(false)

const setLoading = (loading: boolean) => {
  routeLoader.value = loading
}

export const useRouteLoader = () => ({ routeLoader, setLoading })
