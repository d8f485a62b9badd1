/*
 * Keeps who is logged in and drives login, second factor, logout and password requests. A login
 * answer is either a user id, which means that a second factor is due, or a token, which is stored
 * before its user is requested and put into the session. The token lives in the storage of the
 * session module, whose shared state, here called `running`, tells whether a session exists and
 * whether the server has ended it. After an ended session the next login continues in place, while
 * any other login starts with the branch reset if the token is new.
 */
import type { Carriers } from '@contract/carriers'
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { build } from '../build'
import type { AnyRecord } from '../crud'
import { apiClient } from '../http'
import { tellWhoWorks } from '../own-storage'
import { clearStores } from '../store'
import { useBranchStore, type SelectedBranch } from './branch'
import {
  forgetTokens,
  getAuthToken,
  getLocalToken,
  handedInToken,
  login as running,
  setLocalToken as storeToken,
  tokenKey,
} from './session'
import { useSettingsStore } from './settings'

interface AuthUser extends AnyRecord {
  id: number
  name?: string
  email?: string
}

interface AuthMember extends AnyRecord {
  id: number
  is_owner?: boolean
  apps?: string[]
  /** Rights by the key of their app. */
  permissions?: Record<string, string[]>
  branch?: SelectedBranch | null
}

export interface Session {
  user?: AuthUser | null
  member?: AuthMember | null
  customer?: AnyRecord | null
}

export interface Credentials {
  email: string
  password: string
  recaptcha?: string
  device_token?: string
}

/**
 * On mobile builds the token comes from local storage and the given one is ignored. Elsewhere the
 * given one passes through, even if it is undefined.
 */
const deviceToken = (given?: string) => (build.isMobile ? localStorage.getItem('FCM_DEVICE_TOKEN') : given)

/**
 * An id such as 17 or '17' converts to a number, while a token such as 'session-token' gives NaN.
 * The empty string and null are ruled out first, because Number turns both into 0.
 */
const isUserId = (answer: unknown): answer is number | string =>
  answer !== '' && answer !== null && !Number.isNaN(Number(answer))

export const useAuthStore = defineStore('auth', () => {
  const branches = useBranchStore()
  const user = ref<AuthUser | null>()
  const member = ref<AuthMember | null>()
  const customer = ref<AnyRecord | null>()
  const token = ref<string>()
  const loading = ref(false)

  const loginRole = computed(() => (member.value ? 'members' : customer.value ? 'customers' : undefined))
  const loggedIn = computed(() => Boolean(user.value))
  // Joins the rights of all apps into one list, so `$can` finds a key whichever app it belongs to:
  // { crm: ['a'], hr: ['b'] } gives ['a', 'b'].
  const permissionKeys = computed(() => Object.values(member.value?.permissions ?? {}).flat())
  const isOwner = computed(() => Boolean(member.value?.is_owner))
  const $can = (...keys: string[]) => isOwner.value || keys.some(key => permissionKeys.value.includes(key))

  /** Whether the member can use one of these apps. */
  const $worksIn = (...apps: string[]) => isOwner.value || apps.some(app => member.value?.apps?.includes(app))

  /** Whether the member may change a list that others' records refer to. */
  const $changes = ({ can, orIn = [] }: Carriers) => $can(...can) || $worksIn(...orIn)

  // Replaces all parts of the session together, so an empty object logs the user out here. The
  // token is read back from storage, so it must be stored or removed before this call.
  const setSession = (session: Session) => {
    user.value = session.user
    if (session.user) tellWhoWorks(session.user.id)
    member.value = session.member
    customer.value = session.customer
    token.value = getLocalToken()
    Object.assign(running, { running: Boolean(session.user), ended: false })
  }

  /** A new session must not begin with the branch that was chosen in the earlier one. */
  const setLocalToken = (given: string | undefined) => {
    // Compared before the new token is written, since afterwards the two would be equal and the
    // old branch would stay. Storing the same token again keeps the branch.
    if (given !== getLocalToken()) branches.$reset()
    storeToken(given)
  }

  const $reset = () => {
    // The tokens go first, because setSession reads the stored one back into `token`.
    forgetTokens()
    setSession({})
    loading.value = false
  }

  const logout = async () => {
    try {
      await apiClient.post('/auth/logout', {})
      return true
    } finally {
      // Runs also when the request fails, and the failure still reaches the caller. Clearing
      // earlier would remove the token before the logout request was sent.
      clearStores()
    }
  }

  /** Resolves with the user of the stored token. If the token is not valid, ends the session and rejects. */
  const fetchTokenUser = async () => {
    // Only a stored token counts here, not a handed-in one. Without it the call resolves with
    // undefined and changes nothing.
    if (!getLocalToken()) return
    loading.value = true
    try {
      const answer = await apiClient.get<Session>('auth/user')
      // A successful answer that names no user is treated like a failed request.
      if (!answer.data?.user) throw answer
      setSession(answer.data)
    } catch (failure) {
      // A failure of the logout itself is dropped, so that the caller sees the one that caused it.
      await logout().catch(() => {})
      throw failure
    } finally {
      loading.value = false
    }
    if (member.value?.branch) branches.setLocalBranch(member.value.branch)
    // The settings load in the background, and their failure does not spoil the login. The `true`
    // demands a new request, because the public rows may already be there.
    if (member.value)
      void useSettingsStore()
        .fetchSettings({}, true)
        .catch(() => {})
    return user.value!
  }

  /** Does nothing while another attempt is running, or if somebody is already logged in with a valid login. */
  const attempt = async <T>(action: () => Promise<T>): Promise<T | undefined> => {
    // `loading` is set before the first await, so the second of two quick calls sees it. The user
    // stays set after the server has ended the session, hence the look at `running.ended`.
    if (loading.value || (loggedIn.value && !running.ended)) return
    loading.value = true
    try {
      return await action()
    } finally {
      loading.value = false
    }
  }

  /** Somebody who logs in again continues where he was, in the same branch. */
  const goOn = async (sessionToken: string) => {
    // Calls the plain storing function, because setLocalToken would reset the branch when the
    // token is new.
    storeToken(sessionToken)
    // Only setSession takes the `ended` mark away. If the request fails, the mark stays and
    // another attempt is possible.
    setSession((await apiClient.get<Session>('auth/user')).data)
    return user.value!
  }

  const enter = (sessionToken: string) => {
    if (running.ended) return goOn(sessionToken)
    setLocalToken(sessionToken)
    return fetchTokenUser()
  }

  /** Resolves with the user. If the second factor is needed, resolves with the user's id. */
  const login = (credentials: Credentials) =>
    attempt(async () => {
      const payload = { ...credentials, device_token: deviceToken(credentials.device_token) }
      const { data } = await apiClient.post('/auth/login', payload)
      return isUserId(data) ? data : enter(data)
    })

  // Takes the id that `login` resolved with. The answer is not tested for an id again but used as
  // the token.
  const login2Fa = (payload: { user_id: number | string; code: string; device_token?: string }) =>
    attempt(async () => {
      const { data } = await apiClient.post('/auth/login2fa', {
        ...payload,
        device_token: deviceToken(payload.device_token),
      })
      return enter(data)
    })

  // Shares the lock of the logins, so it sends nothing while one of them runs or while somebody is
  // logged in with a valid session.
  const restorePassword = (payload: { email: string; recaptcha?: string }) =>
    attempt(() => apiClient.post('/auth/password-restore', payload))

  const resetPassword = (payload: { token: string; password: string; recaptcha?: string }) =>
    attempt(() => apiClient.post('/auth/password-reset', payload))

  return {
    user,
    member,
    customer,
    token,
    session_token: handedInToken,
    loading,
    loginRole,
    loggedIn,
    permissionKeys,
    isOwner,
    localStorageKey: computed(() => tokenKey),
    $can,
    $worksIn,
    $changes,
    login,
    login2Fa,
    restorePassword,
    resetPassword,
    logout,
    setSession,
    fetchTokenUser,
    getAuthToken,
    setLocalToken,
    getLocalToken,
    $reset,
  }
})
