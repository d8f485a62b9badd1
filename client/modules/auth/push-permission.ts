import { usePermission } from '@vueuse/core'
import { NButton, useNotification, type NotificationReactive } from 'naive-ui'
import { h, onBeforeUnmount, ref, watch } from 'vue'
import { settings } from '@/core/build'
import { t } from '@/core/i18n'
import { useFcm } from '@/core/push/web'

const help = `${settings.documentationUrl}/books/notifications/page/enabling-real-time-notifications`

/**
 * Tells whoever logs in that this browser will not show them what happens, until it may; then gets the token by which
 * push messages reach it. On phones there is neither.
 */
export const usePushPermission = () => {
  const deviceToken = ref<string>()
  const fetching = ref(false)
  const fcm = useFcm()
  if (!fcm) return { deviceToken, fetching }

  const notification = useNotification()
  const permission = usePermission('notifications')
  let notice: NotificationReactive | undefined

  const close = () => {
    notice?.destroy()
    notice = undefined
  }

  const show = () => {
    notice ??= notification.create({
      title: () => t('shared.notifications'),
      content: () => t('shared.realtime_notification_not_allowed_error'),
      action: () =>
        h(
          NButton,
          { text: true, type: 'primary', tag: 'a', href: help, target: '_blank', rel: 'noopener' } as object,
          () => t('shared.learn_more'),
        ),
      onClose: () => (notice = undefined),
    })
  }

  const fetchToken = async () => {
    if (fetching.value) return
    fetching.value = true
    try {
      deviceToken.value = await fcm.getFcmToken()
    } catch (failure) {
      // Nobody is kept from logging in by a push service that does not answer.
      console.warn('No push token', failure)
    } finally {
      fetching.value = false
    }
  }

  watch(
    permission,
    state => {
      if (state && state !== 'granted') return show()
      close()
      if (state) void fetchToken()
    },
    { immediate: true },
  )
  onBeforeUnmount(close)
  return { deviceToken, fetching }
}
