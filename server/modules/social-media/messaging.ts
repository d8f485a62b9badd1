/** A page that the company has connected. Its access token never leaves the server. */
export interface ConversationGroup {
  id: string
  name: string
  picture: { data: { url: string | null } }
  /** Nobody outside sees it or writes to it. */
  simulated?: boolean
  /** False where nobody tells this server of arriving messages. */
  live?: boolean
}

export interface Participant {
  id: string
  name: string
}

export interface Conversation {
  id: string
  /** The person who writes, then the page. */
  participants: { data: [person: Participant, page: Participant] }
  snippet?: string
  updated_time?: string
}

export interface ConversationMessage {
  id: string
  message: string
  from: Participant
  created_time: string
}

/** The newest first. The cursor leads to older ones, if there are any. */
export interface MessagePage {
  data: ConversationMessage[]
  paging?: { cursors: { after: string } }
}

/** What is told on a page's channel. */
export interface PageMessageReceived {
  message: { sender: { id: string }; recipient: { id: string }; message: { mid: string; text: string } }
}

/** One page with all that can be done on it. Each call waits for its host or opens its own transaction. */
export interface ConnectedPage {
  group: ConversationGroup
  conversations(): Promise<Conversation[]>
  messages(conversationId: string, after?: string): Promise<MessagePage>
  /** Answers the id of the new message. */
  reply(personId: string, text: string): Promise<string>
}

export const messagesInPage = 25
