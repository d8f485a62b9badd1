// The embedded database, in a thread of its own. It answers one message after the other.
import { PGlite, protocol } from '@electric-sql/pglite'
import { closeSync, fsyncSync, openSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import { keepingStatements } from './statements.mjs'

const { folder, durable, numeric, plannedByValues } = workerData
const parsers = (types, read) => Object.fromEntries(types.map(type => [type, read]))

// By itself the package never syncs, and its `fdatasync` does nothing.
const syncing = [
  ...PGlite.defaultStartParams.filter(word => word !== '-F'),
  '-c',
  'fsync=on',
  '-c',
  'wal_sync_method=fsync',
]

const database = await PGlite.create({
  dataDir: folder,
  parsers: parsers(numeric, Number),
  ...(durable && { startParams: syncing }),
})

const syncPath = path => {
  // Windows opens no folders, and syncs only what is open for writing.
  if (process.platform === 'win32') return
  const file = openSync(path, 'r')
  fsyncSync(file)
  closeSync(file)
}

let syncs = 0
if (durable) {
  const { FS } = database.Module
  const [{ data_directory }] = (await database.query('show data_directory')).rows
  // The files of its folder lack this operation. An open folder has no descriptor of the system.
  FS.lookupPath(`${data_directory}/PG_VERSION`).node.stream_ops.fsync = stream => {
    if (stream.nfd === undefined) syncPath(FS.filesystems.NODEFS.realPath(stream.node))
    else fsyncSync(stream.nfd)
    syncs++
    return 0
  }
  // What the start itself has written: a new database, or one that has recovered.
  for (const name of ['..', '.', ...readdirSync(folder, { recursive: true })]) syncPath(join(folder, name))
}

const query = keepingStatements(database, plannedByValues)
/** Statements that answer nothing. */
const run = text => database.execProtocolStream(protocol.serialize.query(text), { syncToFs: false })

const work = {
  query: async ({ opening, text, params, rowMode, unparsed }) => {
    if (opening) await run(opening)
    return query(text, params, { rowMode, parsers: parsers(unparsed, value => value) })
  },
  run: async ({ text }) => void (await run(text)),
  syncs: () => syncs,
  close: () => database.close(),
}

parentPort.on('message', async ({ kind, ...order }) => {
  try {
    parentPort.postMessage({ result: await work[kind](order) })
  } catch ({ message, code, table, column, constraint, detail }) {
    parentPort.postMessage({ error: { message, code, table, column, constraint, detail } })
  }
})
parentPort.postMessage({})
