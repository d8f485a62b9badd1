import { t } from './i18n'
import { useActivitiesStore } from './stores/activities'
import { useAlertStore } from './stores/alert'
import { useAuthStore } from './stores/auth'
import { useTenantStore } from './stores/tenant'

const firstCheck = 5000
/** The time that the prompt announces. */
const seconds = 10
/** The target minute after this hour's prompt was shown. No minute of an hour reaches it. */
const prompted = 60

let timer: ReturnType<typeof setInterval> | undefined
let lastHour = -1
let targetMinute = -1

/** Without this, each reload and each tab would choose a minute of its own, and ask again. */
const rememberedKey = 'qv_activity_hour'
/** By the member's clock, which may differ by half an hour from that of Greenwich. */
const thisHour = () => String(Math.floor((Date.now() / 60_000 - new Date().getTimezoneOffset()) / 60))
const remember = () => localStorage.setItem(rememberedKey, `${thisHour()} ${targetMinute}`)
const recall = () => {
  const [hour, minute] = localStorage.getItem(rememberedKey)?.split(' ') ?? []
  if (hour === thisHour()) [lastHour, targetMinute] = [new Date().getHours(), Number(minute)]
}

const prompt = () => {
  if (!useAuthStore().member) return
  let recorded = false
  const record = (status: 'confirmed' | 'missed') => {
    if (recorded || !useAuthStore().member) return
    recorded = true
    // If the request fails, its own alert shows the reason.
    useActivitiesStore()
      .recordActivityTrack(status)
      .catch(() => {})
  }
  const alerts = useAlertStore()
  const id = alerts.add({
    title: t('shared.activity_tracker_title'),
    message: t('shared.activity_tracker_message', { seconds }),
    type: 'info',
    closeable: false,
    displaySeconds: seconds,
    clickLabel: t('shared.confirm'),
    clickCallback: () => record('confirmed'),
    closed: () => record('missed'),
  })
  // An alert does not close while its tab is hidden or the mouse rests on it. But that is exactly when nobody may be
  // there, so a timer closes it.
  setTimeout(() => {
    record('missed')
    alerts.remove(id)
  }, seconds * 1000)
  targetMinute = prompted
  remember()
}

const check = () => {
  if (!useTenantStore().tenant) return
  recall()
  const now = new Date()
  const minute = now.getMinutes()
  if (now.getHours() !== lastHour) {
    lastHour = now.getHours()
    const earliest = Math.max(minute, 1)
    if (targetMinute === -1 || targetMinute === prompted)
      targetMinute = earliest + Math.floor(Math.random() * (60 - earliest))
    remember()
  }
  // Nobody sees a tab in the background, so another one may ask first.
  const waits = document.hidden && minute === targetMinute && minute < 59
  if (minute >= targetMinute && !waits) prompt()
}

const init = (period = 60_000) => {
  if (timer) return
  setTimeout(check, firstCheck)
  timer = setInterval(check, period)
}

const reset = () => {
  clearInterval(timer)
  timer = undefined
  lastHour = targetMinute = -1
  localStorage.removeItem(rememberedKey)
}

/** Asks members once an hour, at a random minute, to confirm that they are at their computers. */
export const useActivityTracker = () => ({ init, reset })
