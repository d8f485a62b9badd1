import { reactive, ref } from 'vue'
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

/** Whether somebody works here, and whether the server no longer knows his login, as after a logout in another tab. */
export const login = reactive({ running: false, ended: false })
let ended: string | undefined

/** Answers whether it was the login of this page: of an answer that comes after a new one nobody needs to be told so. */
export const tellEnded = (token: string | undefined) => {
  if (!login.running || token !== getAuthToken()) return false
  ended = token
  return (login.ended = true)
}

// The same person has logged in again in another tab.
addEventListener('storage', () => login.ended && getAuthToken() !== ended && (login.ended = false))
