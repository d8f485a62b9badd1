import { pageChannelName, privateChannel } from '@contract/realtime'
import { defineApp } from '../../core/app-module'
import { transaction, type Context } from '../../core/context'
import { get, post, refusalOf } from '../../core/endpoint'
import { asText } from '../../core/query'
import { invalid, notFound } from '../../core/refusal'
import { channelRules } from '../realtime'
import { storedToken } from '../settings/third-party'
import { graphPages } from './graph'
import { sample } from './seed'
import { receiveMessage, standInGroups, standInPages } from './stand-in'

const path = 'modules/social-media/conversations'
const can = 'social_media_access_conversations'

/** Stored instead of a token if the suite is not registered with Facebook. */
const noToken = 'stand-in'

const connectedPages = async (context: Context) => {
  // Only the token is read inside the transaction. It has ended before Facebook is called, so a
  // slow answer does not keep it open.
  const token = await transaction(context, inside => storedToken(inside, 'facebook_oauth'))
  return token && token !== noToken ? graphPages(token) : standInPages(context)
}

const pageNamed = async (context: Context, id: unknown) => {
  // A page is looked up among the connected ones, so an id from the request cannot reach any other
  // page.
  const page = (await connectedPages(context)).find(({ group }) => group.id === String(id))
  if (!page) throw notFound()
  return page
}

const findConversation = async (context: Context, id: string) => {
  // Pages are asked one after another until one has the conversation, which can mean a request for
  // each page.
  for (const page of await connectedPages(context)) {
    const conversation = (await page.conversations()).find(one => one.id === id)
    if (conversation) return { page, conversation }
  }
  throw notFound()
}

const messages = async (context: Context) => {
  const { page_id, chat_id, after } = context.query
  const id = asText(chat_id)
  // Giving page_id saves that search, which is otherwise needed to learn whose token to use.
  const page = page_id ? await pageNamed(context, page_id) : (await findConversation(context, id)).page
  return page.messages(id, asText(after))
}

const readText = ({ body }: Context, field: string, longest: number) => {
  const text = asText(body[field])
  // An empty text is reported as required. With a limit of 2000, exactly 2000 characters pass and
  // 2001 are too long.
  if (!text || text.length > longest) throw invalid({ [field]: text ? 'too_long' : 'required' })
  return text
}

const longestMessage = 2000

const reply = async (context: Context) => {
  const text = readText(context, 'message', longestMessage)
  const page = await pageNamed(context, context.body.page_id)
  return { message_id: await page.reply(asText(context.body.user_id), text) }
}

const writeAsVisitor = async (context: Context) => {
  const [name, text] = [readText(context, 'name', 100), readText(context, 'message', longestMessage)]
  await receiveMessage(context, String(context.body.page_id), name, text)
  return {}
}

/** Only the server can send on a page's channel. */
channelRules.push(
  (context, channel) =>
    standInGroups(context.tenant).some(({ id }) => channel === privateChannel(pageChannelName(id))) &&
    !refusalOf(context, { path, can }) && { says: () => undefined },
)

/**
 * Shared by the endpoints that go through connectedPages, which opens its own transaction.
 */
const access = { can, ownTransactions: true } as const
const reading = (suffix: string, read: (context: Context) => Promise<unknown>) =>
  get(path + suffix, async context => ({ data: await read(context) }), access)

const endpoints = [
  reading('/groups', async context => (await connectedPages(context)).map(({ group }) => group)),
  reading('/groups/{id}', async context => (await pageNamed(context, context.params.id)).group),
  reading('', async context => (await pageNamed(context, context.query.page_id)).conversations()),
  reading('/{id}', async context => (await findConversation(context, context.params.id)).conversation),
  get(`${path}/messages`, messages, access),
  post(`${path}/messages`, reply, access),
  post(`${path}/stand-in`, writeAsVisitor, { can }),
]

export default defineApp({ endpoints, sample })
