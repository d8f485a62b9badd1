/*
 * Listens on one realtime channel for each live page and passes what arrives to the social media
 * store. Pusher is imported when the composable is called, and each `listen` waits for that same
 * promise, so a channel can be asked for before the library is there. The list of conversation
 * groups in the store decides which pages are joined.
 */
import { pageChannelName, pageMessageEvent, privateChannel } from '@contract/realtime'
import { onBeforeUnmount, watch } from 'vue'
import { settings } from '@/core/build'
import { openChannels } from '@/core/realtime/channels'
import { realtimeServer } from '@/core/realtime/realtime-client'
import { useAuthStore } from '@/core/stores/auth'
import { useTenantStore } from '@/core/stores/tenant'
import { useSocialMediaStore } from './store'

/** Listens for messages to all connected pages while the calling component is shown. */
export const usePageChannels = () => {
  const store = useSocialMediaStore()
  const opening = import('pusher-js').then(({ default: Pusher }) => openChannels(Pusher, realtimeServer()))
  // Nobody waits for this work, so a failure is dropped here and does not become an unhandled
  // rejection.
  const quietly = (work: Promise<unknown>) => void work.catch(() => {})

  const listen = async (pageId: string) => {
    const name = pageChannelName(pageId)
    const session = { tenantKey: useTenantStore().tenant!.public_key, accessToken: useAuthStore().getAuthToken()! }
    ;(await opening).join(settings.publicPageChannels ? name : privateChannel(name), session, channel =>
      channel
        .bind(pageMessageEvent, (told: Parameters<typeof store.receive>[0]) => quietly(store.receive(told)))
        // Loads what was written while there was no connection.
        .bind('pusher:subscription_succeeded', () => {
          if (pageId === store.active_group?.id) quietly(store.loadConversations())
        }),
    )
  }

  // A group without `live` counts as live.
  watch(
    () => store.conversation_groups.data,
    groups => groups.forEach(({ id, live = true }) => live && quietly(listen(id))),
  )
  // Goes through `opening`, so the channels are also closed if the component goes away before
  // Pusher has loaded.
  onBeforeUnmount(() => quietly(opening.then(({ close }) => close())))
}
