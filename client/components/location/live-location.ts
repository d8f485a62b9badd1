import { computed, readonly, ref, shallowRef } from 'vue'
import type { LiveLocationMessage } from '@server/modules/locations/live'
import { platform, type Coordinates } from '@/core/platform'
import { apiClient } from '@/core/http'
import { useAuthStore } from '@/core/stores/auth'
import { settingOf } from '@/core/stores/settings'
import { useTenantStore } from '@/core/stores/tenant'
import { openLiveChannel, type LiveChannel } from './live-channel'

const positionTimeout = 4000
const sendEvery = 5000
const storeEvery = 300_000

const backgroundWatch = { title: 'Location Tracked.', message: 'We are tracking your location.', distance: 10 }

const channel = shallowRef<LiveChannel>()
/** The channel stays open until the last of them has left. */
const subscribers = new Set<object>()
const isTracking = ref(false)
const currentGeolocation = shallowRef<Coordinates>()
const bgGeoLocationErrorCode = ref<string | number>()

const takePosition = async () => {
  const { latitude, longitude } = await platform.position(positionTimeout)
  currentGeolocation.value = { latitude, longitude }
}

/** Only on Android, a running watch keeps the position up to date. */
const refreshPosition = async () => {
  if (platform.system !== 'android') await takePosition()
}

const isTrackingHour = () => {
  const [from, to] = settingOf('shared.location_tracking_hours') ?? []
  const hour = new Date().getHours()
  return hour >= (from?.hours ?? 0) && hour <= (to?.hours ?? 23)
}

const whisperCurrentLocation = async () => {
  const { user, member } = useAuthStore()
  if (!channel.value || !user || !member || !currentGeolocation.value || !isTrackingHour()) return
  await refreshPosition()
  const { latitude: lat, longitude: lon } = currentGeolocation.value
  const message = {
    name: user.name ?? '',
    user_id: user.id,
    member_id: member.id,
    coords: JSON.stringify({ lat, lon }),
  }
  channel.value?.tell(message)
}

const storePoint = async () => {
  if (!useAuthStore().member || !currentGeolocation.value) return
  await refreshPosition()
  const { latitude: lat, longitude: lon } = currentGeolocation.value
  await apiClient.post('modules/crm/member-location-records', { coords: { lat, lon } }, { silent: true })
}

/** Failures are ignored, because the next position follows soon. */
const quietly = (work: () => Promise<unknown>) => work().catch(() => {})
const report = async () => {
  await quietly(whisperCurrentLocation)
  await quietly(storePoint)
}

/** Starts and stops watching the position. Stopping also works while the watch is still starting. */
const positionWatch = () => {
  let run = 0
  let end: (() => void) | undefined

  const stop = () => {
    run++
    end?.()
    end = undefined
  }
  /** Resolves with true if it was not stopped in the meantime. */
  const start = async () => {
    stop()
    const own = run
    await takePosition()
    if (own !== run || platform.system !== 'android') return own === run
    const ended = await platform.watchPosition(
      backgroundWatch,
      ({ latitude, longitude }) => {
        bgGeoLocationErrorCode.value = undefined
        currentGeolocation.value = { latitude, longitude }
      },
      failure => {
        bgGeoLocationErrorCode.value = failure.code
        console.error('BG LOCATION ERROR', JSON.stringify(failure))
      },
    )
    if (own === run) end = ended
    else ended()
    return own === run
  }
  return { start, stop }
}

const tracked = positionWatch()
let timers: ReturnType<typeof setInterval>[] = []

const stopTracking = async () => {
  tracked.stop()
  if (!isTracking.value) return
  timers.forEach(clearInterval)
  isTracking.value = false
  await report()
}

const startTracking = async () => {
  void stopTracking()
  if (!(await tracked.start())) return
  void report()
  timers = [
    setInterval(() => quietly(whisperCurrentLocation), sendEvery),
    setInterval(() => quietly(storePoint), storeEvery),
  ]
  isTracking.value = true
}

/**
 * The position of this device and of other members. Each user of this function leaves the channel and ends his watch
 * separately, without affecting others.
 */
export const useLiveLocation = () => {
  const subscriber = {}
  const watch = positionWatch()
  let listens = false

  const subscribe = () => {
    const { tenant } = useTenantStore()
    const { user, member, getAuthToken } = useAuthStore()
    const accessToken = getAuthToken()
    if (!tenant || !user || !member || !accessToken) return
    subscribers.add(subscriber)
    channel.value ??= openLiveChannel({ tenantKey: tenant.public_key, accessToken })
  }

  const listenToLiveLocations = (heard: (message: LiveLocationMessage) => void) => {
    if (!channel.value) return
    channel.value.listen(heard)
    listens = true
  }

  const unsubscribe = () => {
    if (!subscribers.delete(subscriber)) return
    if (listens) channel.value?.listen()
    listens = false
    if (subscribers.size) return
    channel.value?.close()
    channel.value = undefined
  }

  return {
    subscribe,
    unsubscribe,
    whisperCurrentLocation,
    listenToLiveLocations,
    startTracking,
    stopTracking,
    /** Reads the position now. On a phone, also keeps it up to date until `stopBgGeolocation` is called. */
    setupBgGeolocation: async () => void (await watch.start()),
    stopBgGeolocation: watch.stop,
    isSubscribed: computed(() => Boolean(channel.value)),
    isTracking: readonly(isTracking),
    currentGeolocation,
    bgGeoLocationErrorCode: readonly(bgGeoLocationErrorCode),
  }
}
