/*
 * Reads and answers the conversations of Facebook pages through the Graph API. graphPages lists
 * the pages of an account, and each becomes a ConnectedPage whose methods keep that page's own
 * access token, so callers never handle it. Every request goes through ask, which turns failures
 * into refusals.
 */
import { safeJsonParse } from '@contract/values'
import { callHost } from '../../core/outbound'
import { notFound, Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import { serverSettings } from '../../settings'
import { messagesInPage, type ConnectedPage, type Conversation, type ConversationGroup } from './messaging'
import { texts } from './texts'

/** The token is sent in a header, because logs often contain addresses. */
const ask = async (token: string, path: string, query: Record<string, string>, body?: object) => {
  const url = `${serverSettings.FACEBOOK_GRAPH_URL}/${path}?${new URLSearchParams(query)}`
  const { status, text } = await callHost(url, {
    method: body ? 'POST' : 'GET',
    headers: { authorization: `Bearer ${token}`, ...(body && { 'content-type': 'application/json' }) },
    body: body && JSON.stringify(body),
  }).catch(() => ({ status: 0, text: '' }))
  const answer = safeJsonParse(text, false)
  // Checked before the status, so that Facebook's own reason reaches the user as a 409. A failed
  // connection has status 0 and no text, and becomes the 502 below.
  if (answer?.error) throw new Refusal(409, filled(texts.refused, { reason: String(answer.error.message) }))
  if (status !== 200 || !answer) throw new Refusal(502, texts.unreachable)
  return answer
}

const connected = ({
  id,
  name,
  picture,
  access_token,
}: ConversationGroup & { access_token: string }): ConnectedPage => ({
  group: { id, name, picture, live: false },
  async conversations() {
    const fields = 'id,participants,snippet,updated_time'
    const found: Conversation[] = (await ask(access_token, `${id}/conversations`, { fields, limit: '100' })).data
    // Moves the page itself to the end, as true counts as 1 and false as 0. The first participant
    // is then the other person.
    for (const { participants } of found) participants.data.sort((a, b) => Number(a.id === id) - Number(b.id === id))
    return found
  },
  async messages(conversationId, after) {
    // The id becomes part of the address, where a slash or question mark would lead to a different
    // request.
    if (!/^[\w:-]+$/.test(conversationId)) throw notFound()
    const query = { fields: 'id,message,from,created_time', limit: String(messagesInPage), ...(after && { after }) }
    const { data, paging } = await ask(access_token, `${conversationId}/messages`, query)
    // The links next to the cursor are left out, because they may contain the token.
    return { data, ...(paging?.next && { paging: { cursors: { after: paging.cursors.after } } }) }
  },
  async reply(personId, text) {
    const message = { recipient: { id: personId }, messaging_type: 'RESPONSE', message: { text } }
    return (await ask(access_token, `${id}/messages`, {}, message)).message_id
  },
})

/** The pages that are managed by the account with which the company has signed in. */
export const graphPages = async (token: string): Promise<ConnectedPage[]> =>
  (await ask(token, 'me/accounts', { fields: 'id,name,picture,access_token', limit: '100' })).data.map(connected)
