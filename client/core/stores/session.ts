import { reactive, ref } from 'vue'
import { ownStorage } from '../own-storage'

export const tokenKey = 'qv_tenant_auth'

/** A token from a link. It is valid until the page is closed or reloaded. */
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

/**
 * Whether somebody is logged in, and whether the server has ended his session, for example by a logout in another tab.
 */
export const login = reactive({ running: false, ended: false })
let ended: string | undefined

/**
 * Marks the login as ended. Returns whether it was this page's present login. An answer to a request with an older
 * token needs no message.
 */
export const tellEnded = (token: string | undefined) => {
  if (!login.running || token !== getAuthToken()) return false
  ended = token
  return (login.ended = true)
}

// The same person has logged in again in another tab.
addEventListener('storage', () => login.ended && getAuthToken() !== ended && (login.ended = false))
