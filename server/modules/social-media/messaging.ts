/** A page that the company has connected. Its access token never leaves the server. */
export interface ConversationGroup {
  id: string
  name: string
  picture: { data: { url: string | null } }
  /** Nobody outside the suite can see it or write to it. */
  simulated?: boolean
  /** False if no messages arrive by themselves, because nobody informs this server. */
  live?: boolean
}

export interface Participant {
  id: string
  name: string
}

export interface Conversation {
  id: string
  /** First the person who writes, then the page. */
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

/** The newest message comes first. The cursor leads to older messages, if there are any. */
export interface MessagePage {
  data: ConversationMessage[]
  paging?: { cursors: { after: string } }
}

/** The event on a page's channel. */
export interface PageMessageReceived {
  message: { sender: { id: string }; recipient: { id: string }; message: { mid: string; text: string } }
}

/**
 * A page and everything that can be done with it. Each function waits for another host or opens its own transaction.
 */
export interface ConnectedPage {
  group: ConversationGroup
  conversations(): Promise<Conversation[]>
  messages(conversationId: string, after?: string): Promise<MessagePage>
  /** Returns the id of the new message. */
  reply(personId: string, text: string): Promise<string>
}

export const messagesInPage = 25
