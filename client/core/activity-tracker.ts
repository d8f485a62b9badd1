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

/** Without this, each reload would choose a new minute in what is left of the hour, and ask again. */
const rememberedKey = 'qv_activity_hour'
const thisHour = () => new Date().toISOString().slice(0, 13)
const remember = () => sessionStorage.setItem(rememberedKey, `${thisHour()} ${targetMinute}`)
const recall = () => {
  const [hour, minute] = sessionStorage.getItem(rememberedKey)?.split(' ') ?? []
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
  const now = new Date()
  const minute = now.getMinutes()
  if (now.getHours() !== lastHour) {
    lastHour = now.getHours()
    const earliest = Math.max(minute, 1)
    if (targetMinute === -1 || targetMinute === prompted)
      targetMinute = earliest + Math.floor(Math.random() * (60 - earliest))
    remember()
  }
  if (minute >= targetMinute) prompt()
}

const init = (period = 60_000) => {
  if (timer) return
  recall()
  setTimeout(check, firstCheck)
  timer = setInterval(check, period)
}

const reset = () => {
  clearInterval(timer)
  timer = undefined
  lastHour = targetMinute = -1
  sessionStorage.removeItem(rememberedKey)
}

/** Asks members once an hour, at a random minute, to confirm that they are at their computers. */
export const useActivityTracker = () => ({ init, reset })
