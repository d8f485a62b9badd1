import { usePermission } from '@vueuse/core'
import { NButton, useNotification, type NotificationReactive } from 'naive-ui'
import { h, onBeforeUnmount, ref, watch } from 'vue'
import { settings } from '@/core/build'
import { t } from '@/core/i18n'
import { useFcm } from '@/core/push/web'

const help = `${settings.documentationUrl}/books/notifications/page/enabling-real-time-notifications`

/**
 * After the login, informs the user that this browser is not allowed to show notifications yet. When it is, gets the
 * token for push messages. On phones it does nothing.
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
      // A push service that does not answer must not prevent the login.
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
