import { ref } from 'vue'

export const tokenKey = 'qv_tenant_auth'

/** A token handed in by link; it lives as long as the page. */
export const handedInToken = ref<string>()

export const setLocalToken = (token: string | undefined) =>
  token ? localStorage.setItem(tokenKey, JSON.stringify(token)) : localStorage.removeItem(tokenKey)

export const getLocalToken = (): string | undefined => {
  try {
    return JSON.parse(localStorage.getItem(tokenKey) ?? 'null') || undefined
  } catch {
    localStorage.removeItem(tokenKey)
  }
}

export const getAuthToken = () => getLocalToken() ?? handedInToken.value

export const forgetTokens = () => {
  localStorage.removeItem(tokenKey)
  handedInToken.value = undefined
}
