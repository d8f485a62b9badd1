/*
 * Drives the pairing of a phone from the channel state in the store. Whatever writes a new state
 * there, a start, a poll or another caller, sets off the watcher, which fetches a code and starts
 * or stops the polling. The countdown and the poll run only during pairing and end with the scope.
 */
import { promiseTimeout, useIntervalFn, useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { useTeamStore, type MemberWhatsappChannel } from '../store'

const second = 1000
/** The number of seconds for which a code can be scanned. */
const codeLife = 30

/** Pairs the member's phone: renews the code until it is scanned, and shows the state of the channel. */
export const usePairing = () => {
  const store = useTeamStore()
  const channel = computed(() => store.member_whatsapp_channel.data as Partial<MemberWhatsappChannel>)
  const state = computed(() => channel.value.state)
  const isPairing = () => state.value === 'init' || state.value === 'loading_screen'

  let open = true
  onScopeDispose(() => (open = false))

  const code = ref('')
  const remaining = ref(0)
  const renewing = ref(false)
  const renew = async () => {
    countdown.pause()
    renewing.value = true
    const text = await store.connectMemberWhatsappChannel().catch(() => undefined)
    renewing.value = false
    // While the request was under way the page may have closed or the phone may have moved the
    // channel on. Such a code must not start the countdown again.
    if (!text || !open || state.value !== 'init') return
    code.value = text
    remaining.value = codeLife
    countdown.resume()
  }
  // From 1 the count drops to 0, which is falsy and so calls for a new code. renew pauses the
  // interval first, so the count never goes below 0.
  const countdown = useIntervalFn(() => --remaining.value || renew(), second, { immediate: false })

  const poll = useTimeoutFn(
    async () => {
      const answer = await store.getMemberWhatsappChannel(false).catch(() => undefined)
      // The watcher stays silent when the state is unchanged, so the poll has to restart itself.
      if (answer && open && isPairing()) poll.start()
    },
    5 * second,
    { immediate: false },
  )

  // Runs at once, so it has to stand below the countdown and the poll that it uses.
  watch(
    state,
    current => {
      if (!current) return
      if (current === 'init') renew()
      else countdown.pause()
      if (isPairing()) poll.start()
      else poll.stop()
    },
    { immediate: true },
  )

  const starting = ref(false)
  const start = async () => {
    if (starting.value) return
    starting.value = true
    const opened = await store.initMemberWhatsappChannel().catch(() => undefined)
    // A new channel needs a few seconds until it has a code.
    if (opened) await promiseTimeout(6 * second)
    // This write makes the state visible and thereby sets off the watcher.
    if (opened && open) store.member_whatsapp_channel.data = opened
    starting.value = false
  }

  const resetting = ref(false)
  const reset = async () => {
    if (resetting.value) return
    resetting.value = true
    await store.resetMemberWhatsappChannel().catch(() => {})
    resetting.value = false
  }

  return { channel, state, code, remaining, renewing, starting, start, resetting, reset }
}
