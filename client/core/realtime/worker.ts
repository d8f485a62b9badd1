/*
 * Shares one realtime connection among the tabs that connect to this worker. A tab is listed when
 * it connects, gets its user with "init", and then receives that user's messages until it reports
 * "closing".
 */
import Pusher from 'pusher-js/worker'
import type { RealtimeServer } from './channels'
import { openConnection, type Connection, type Subscriber } from './connection'

/** The messages from a tab to the worker. */
export type RealtimeWorkerMessage = ({ action: 'init' } & Subscriber & RealtimeServer) | { action: 'closing' }

interface Tab {
  port: MessagePort
  userId?: string
}

const tabs: Tab[] = []
let connection: Connection | undefined

const handle = (tab: Tab, message: RealtimeWorkerMessage) => {
  if (message.action === 'init') {
    tab.userId = String(message.userId)
    // The first "init" decides the server; later ones only add their subscription to the open
    // connection.
    connection ??= openConnection(Pusher, message, (userId, received) =>
      tabs.filter(open => open.userId === userId).forEach(({ port }) => port.postMessage(received)),
    )
    // For a user who is already subscribed, the same token changes nothing, while a new one joins
    // the channel again.
    connection.subscribe(message)
  } else if (message.action === 'closing' && tabs.includes(tab)) tabs.splice(tabs.indexOf(tab), 1)
}

addEventListener('connect', event => {
  const tab: Tab = { port: (event as MessageEvent).ports[0] }
  tabs.push(tab)
  tab.port.onmessage = ({ data }) => handle(tab, data)
})
