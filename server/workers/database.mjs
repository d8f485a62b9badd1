// Runs the embedded database in a thread of its own. It answers one message after the other.
import { parentPort, workerData } from 'node:worker_threads'
import { openEngine } from './engine.mjs'

// A database that has broken off answers nothing any more, but its package goes on asking it for ever.
const ask = await openEngine({ ...workerData, onAbort: () => process.exit(1) })

parentPort.on('message', async order => {
  try {
    parentPort.postMessage({ result: await ask(order) })
  } catch ({ message, code, table, column, constraint, detail }) {
    parentPort.postMessage({ error: { message, code, table, column, constraint, detail } })
  }
})
parentPort.postMessage({})
