import { ref } from 'vue'

/** True while a phone loads a page. The main layout is covered during that time. */
const routeLoader = ref(false)

const setLoading = (loading: boolean) => {
  routeLoader.value = loading
}

export const useRouteLoader = () => ({ routeLoader, setLoading })
