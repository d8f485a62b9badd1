import { ref } from 'vue'
import { ownStorage } from '../own-storage'

export const tokenKey = 'qv_tenant_auth'

/** A token handed in by link; it lives as long as the page. */
export const handedInToken = ref<string>()

export const setLocalToken = (token: string | undefined) =>
  token ? ownStorage.setItem(tokenKey, JSON.stringify(token)) : ownStorage.removeItem(tokenKey)

export const getLocalToken = (): string | undefined => {
  try {
    return JSON.parse(ownStorage.getItem(tokenKey) ?? 'null') || undefined
  } catch {
    ownStorage.removeItem(tokenKey)
  }
}

export const getAuthToken = () => getLocalToken() ?? handedInToken.value

export const forgetTokens = () => {
  ownStorage.removeItem(tokenKey)
  handedInToken.value = undefined
}
