import { until, useEventListener } from '@vueuse/core'
import { computed, onBeforeUnmount } from 'vue'
import type { LoadHandler } from '@/components/feedback/InfiniteLoading.vue'
import { t } from '@/core/i18n'
import { useRealtimeClient } from '@/core/realtime/realtime-client'
import { useAlertStore } from '@/core/stores/alert'
import { useAuthStore } from '@/core/stores/auth'
import { useSharedResourcesStore } from '@/core/stores/shared-resources'
import { useTenantStore } from '@/core/stores/tenant'
import { clickActionOf, type NotificationRecord } from './notification'
import sound from './notification.wav'
import type { NotificationAction } from '@server/modules/common/notify'

const refetchAfter = 30_000

const showTabIcon = (address: string) => {
  const icon = document.querySelector<HTMLLinkElement>('link[rel=icon]')
  if (icon && icon.getAttribute('href') !== address) icon.href = address
}
const showUsualIcon = () => showTabIcon('/favicon.jpg')

/**
 * The notifications of the logged-in user. They are kept up to date. `run` does what a click on a notification
 * requires.
 */
export const useNotificationCentre = (run: (action: NotificationAction, record: NotificationRecord) => void) => {
  const auth = useAuthStore()
  const resources = useSharedResourcesStore()
  const alerts = useAlertStore()
  const { initClient, addEventListeners, removeEventListeners } = useRealtimeClient()

  const records = computed(() => (resources.notifications.data ?? []) as NotificationRecord[])
  const loading = computed(() => resources.notifications.loading)
  const unseenCount = computed<number>(() => resources.notifications.pagination.extra?.unseen_count ?? 0)
  /** Whether the server has answered. Before that, it is not known whether there are any. */
  const listed = computed(() => resources.notifications.pagination.extra !== undefined)
  const held = ({ id }: NotificationRecord) => records.value.find(record => record.id === id)

  const changeUnseenCount = (by: number) => {
    const { extra } = resources.notifications.pagination
    if (extra) extra.unseen_count = Math.max(0, unseenCount.value + by)
  }

  let fetchedAt = Date.now()
  const refetch = async () => {
    if (!auth.loggedIn || loading.value) return
    await resources.fetchNotifications().catch(() => {})
    fetchedAt = Date.now()
  }

  /** Loads the next page, or the first one if it could not be loaded before. */
  const loadMore = async (state: LoadHandler) => {
    const { current_page = 0, last_page = 1 } = resources.notifications.pagination
    if (current_page >= last_page) return state.complete()
    const answer = await resources.fetchNotifications({ page: current_page + 1 }, { dontStore: true }).catch(() => {})
    if (!answer) return state.error()
    // If the list was loaded again in the meantime, it has begun with the first page.
    if ((resources.notifications.pagination.current_page ?? 0) === current_page) {
      const older = (answer.data as NotificationRecord[]).filter(record => !held(record))
      Object.assign(resources.notifications, { data: [...records.value, ...older], pagination: answer.pagination })
    }
    state.loaded()
  }

  /** A request that was already running may not include the missed notifications either. */
  const catchUp = () => until(loading).toBe(false).then(refetch)

  const open = (record: NotificationRecord) => {
    // The list may have been loaded again since the card appeared, so the present object is used.
    const current = held(record) ?? record
    if (!current.seen) {
      current.seen = true
      changeUnseenCount(-1)
      void resources.readNotification(current.id).catch(() => {})
    }
    const action = clickActionOf(record)
    if (action) run(action, record)
  }

  const arrive = (record: NotificationRecord) => {
    // If the list was loaded at the same moment, it already contains the notification.
    if (!held(record)) {
      resources.notifications.data = [record, ...records.value]
      changeUnseenCount(1)
    }
    alerts.add({
      type: 'info',
      title: t('shared.new_notification'),
      message: record.body,
      displaySeconds: 5,
      clickCallback: record.action ? () => open(record) : undefined,
    })
    // Browsers play no sound until the user has clicked something on the page.
    void new Audio(sound).play().catch(() => {})
    if (!document.hasFocus()) showTabIcon('/favicon-notification.png')
  }

  useEventListener(window, 'focus', () => {
    showUsualIcon()
    if (Date.now() - fetchedAt >= refetchAfter) void refetch()
  })

  if (auth.loggedIn) void resources.fetchNotifications().catch(() => {})
  if (auth.loggedIn && useTenantStore().tenant) {
    initClient()
    addEventListeners('notification', arrive)
    addEventListeners('resumed', catchUp)
  }
  onBeforeUnmount(() => {
    removeEventListeners('notification', arrive)
    removeEventListeners('resumed', catchUp)
    showUsualIcon()
  })

  return { records, loading, listed, unseenCount, open, loadMore }
}
