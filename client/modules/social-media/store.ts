import type {
  Conversation,
  ConversationGroup,
  ConversationMessage,
  MessagePage,
  PageMessageReceived,
} from '@server/modules/social-media/messaging'
import { ref } from 'vue'
import type { AnyRecord } from '@/core/crud'
import { appStore, collection } from '@/core/store'

export type { Conversation, ConversationGroup }

/** The messages of one conversation that have been loaded. */
interface Thread {
  /** Oldest first. */
  messages: ConversationMessage[]
  /** The address of the next older messages. */
  next_page?: string
  /** The conversation's `updated_time` when it was opened. */
  as_of?: string
}

export const personOf = ({ participants }: Conversation) => participants.data[0]

export const useSocialMediaStore = appStore(
  'social-media',
  'modules/social-media',
  {
    conversations: collection<Conversation>(),
    conversation_groups: collection<ConversationGroup>({ path: '/conversations/groups' }),
  },
  ({ conversations }) => {
    const active_group = ref<ConversationGroup>()
    const active_conversation = ref<Conversation>()
    const threads = ref<Record<string, Thread | undefined>>({})
    /** The number of messages that have arrived while another conversation was open, by person and by page. */
    const unread = ref<Record<string, number>>({})
    const has_messages = ref<Record<string, boolean>>({})

    /**
     * If somebody has written in a conversation since it was loaded, its messages are loaded again when it is opened.
     */
    const loadConversations = async () => {
      const group = active_group.value
      if (!group) return
      await conversations.refetch({ page_id: group.id })
      for (const conversation of conversations.list.data) {
        if (threads.value[conversation.id]?.as_of !== conversation.updated_time) delete threads.value[conversation.id]
        if (conversation.id === active_conversation.value?.id) active_conversation.value = conversation
      }
    }

    /**
     * Changes the page and closes the open conversation, since the user could not answer it in the name of another
     * page.
     */
    const pickGroup = async (group: ConversationGroup) => {
      if (conversations.list.loading || group.id === active_group.value?.id) return
      active_group.value = group
      active_conversation.value = undefined
      has_messages.value[group.id] = false
      await conversations.reset()
      await loadConversations()
    }

    const pickConversation = (conversation?: Conversation) => {
      active_conversation.value = conversation
      if (conversation) delete unread.value[personOf(conversation).id]
    }

    /** Messages that arrive while the first messages are being loaded. The answer may not include them. */
    const early = new Map<string, ConversationMessage[]>()

    /**
     * The first call loads the newest messages of the open conversation, each further call older ones. `filed` is
     * called before they are drawn.
     */
    const fetchConversationMessages = async (filed?: () => void) => {
      const { id, updated_time } = active_conversation.value!
      const held = threads.value[id]
      const params = { page_id: active_group.value!.id, chat_id: id, after: held?.next_page }
      const meanwhile: ConversationMessage[] = []
      if (!held) early.set(id, meanwhile)
      const { data, paging }: MessagePage = (
        await conversations.client.get(`${conversations.address}/messages`, { params }).finally(() => early.delete(id))
      ).data
      const all = [...data.toReversed(), ...(held?.messages ?? meanwhile)]
      const messages = [...new Map(all.map(message => [message.id, message])).values()]
      threads.value[id] = { as_of: updated_time, ...held, messages, next_page: paging?.cursors.after }
      filed?.()
    }

    const append = (conversation: Conversation, message: Omit<ConversationMessage, 'created_time'>) => {
      const messages = threads.value[conversation.id]?.messages ?? early.get(conversation.id)
      if (!messages?.some(({ id }) => id === message.id))
        messages?.push({ ...message, created_time: new Date().toISOString() })
      conversation.snippet = message.message
      const { data } = conversations.list
      if (data.includes(conversation))
        conversations.list.data = [conversation, ...data.filter(one => one !== conversation)]
    }

    /** Shows the sent message only after Facebook has accepted it. */
    const storeConversationMessage = async (conversation: Conversation, message: string) => {
      const [person, page] = conversation.participants.data
      const { message_id } = await conversations.send('/messages', { page_id: page.id, user_id: person.id, message })
      append(conversation, { id: message_id, from: page, message })
    }

    const receive = async ({ message: { sender, recipient, message } }: PageMessageReceived) => {
      const conversation =
        recipient.id === active_group.value?.id && conversations.list.data.find(one => personOf(one).id === sender.id)
      if (!conversation || conversation.id !== active_conversation.value?.id)
        unread.value[sender.id] = (unread.value[sender.id] ?? 0) + 1
      if (conversation) append(conversation, { id: message.mid, from: personOf(conversation), message: message.text })
      else if (recipient.id === active_group.value?.id) await loadConversations()
      else has_messages.value[recipient.id] = true
    }

    return {
      active_group,
      active_conversation,
      threads,
      unread,
      has_messages,
      loadConversations,
      pickGroup,
      pickConversation,
      fetchConversationMessages,
      storeConversationMessage,
      receive,
      writeAsVisitor: (payload: AnyRecord) => conversations.send('/stand-in', payload),
    }
  },
)
