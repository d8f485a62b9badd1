import { usePermission } from '@vueuse/core'
import { NButton, useNotification, type NotificationReactive } from 'naive-ui'
import { h, onBeforeUnmount, watch } from 'vue'
import { settings } from '@/core/build'
import { t } from '@/core/i18n'

const help = `${settings.documentationUrl}/books/notifications/page/enabling-real-time-notifications`

/** Tells whoever logs in that this browser will not show them what happens, until it may. */
export const useNotificationNotice = () => {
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

  watch(permission, state => state && (state === 'granted' ? close() : show()), { immediate: true })
  onBeforeUnmount(close)
}
