// The embedded database itself. It does one thing at a time.
import { PGlite, protocol } from '@electric-sql/pglite'
import { closeSync, fsyncSync, mkdirSync, openSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { keepingStatements } from './statements.mjs'

// There is only one connection, so it can have the memory that a server would divide among many. Long reports are sorted
// without files, which are slow here.
const settings = [...PGlite.defaultStartParams, '-c', 'work_mem=32MB', '-c', 'hash_mem_multiplier=1']

// The package itself never writes through to the disk, and its `fdatasync` does nothing.
const syncing = [...settings.filter(word => word !== '-F'), '-c', 'fsync=on', '-c', 'wal_sync_method=fsync']

const syncPath = path => {
  // Windows cannot open folders, and it syncs only files that are open for writing.
  if (process.platform === 'win32') return
  const file = openSync(path, 'r')
  fsyncSync(file)
  closeSync(file)
}

/** Waits until all files of a folder are on the disk. */
const syncAll = folder => {
  for (const name of ['..', '.', ...readdirSync(folder, { recursive: true })]) syncPath(join(folder, name))
}

const writeOut = (files, from, folder) => {
  mkdirSync(folder, { recursive: true })
  for (const name of files.readdir(from).filter(name => !['.', '..'].includes(name))) {
    const [path, place] = [`${from}/${name}`, join(folder, name)]
    if (files.isDir(files.stat(path).mode)) writeOut(files, path, place)
    else writeFileSync(place, files.readFile(path))
  }
}

/**
 * Opens the database of a folder, or a new one in memory if no folder is given. Returns the functions that answer its
 * orders.
 */
export const openEngine = async ({ folder, durable, numeric, plannedByValues, onAbort }) => {
  const database = await PGlite.create({
    dataDir: folder,
    parsers: Object.fromEntries(numeric.map(type => [type, Number])),
    startParams: durable ? syncing : settings,
  })
  database.Module.onAbort = onAbort

  let syncs = 0
  if (durable) {
    const { FS } = database.Module
    const [{ data_directory }] = (await database.query('show data_directory')).rows
    // The package cannot write the files of its folder through to the disk, so this adds it. An open folder has no
    // descriptor of the system.
    FS.lookupPath(`${data_directory}/PG_VERSION`).node.stream_ops.fsync = stream => {
      if (stream.nfd === undefined) syncPath(FS.filesystems.NODEFS.realPath(stream.node))
      else fsyncSync(stream.nfd)
      syncs++
      return 0
    }
    // Covers what the start itself has written: a new database, or the recovery of one.
    syncAll(folder)
  }

  const query = keepingStatements(database, plannedByValues)
  /** For statements without a result. */
  const run = text => database.execProtocolStream(protocol.serialize.query(text), { syncToFs: false })

  const work = {
    query: async ({ opening, text, params, rowMode, unparsed }) => {
      if (opening) await run(opening)
      return query(text, params, { rowMode, unparsed })
    },
    run: async ({ text }) => void (await run(text)),
    syncs: () => syncs,
    close: () => database.close(),
    /** Closes a database that was made in memory, and writes it into a folder. */
    keepIn: async ({ place }) => {
      const { FS } = database.Module
      const [{ data_directory }] = (await database.query('show data_directory')).rows
      await database.close()
      rmSync(place, { recursive: true, force: true })
      writeOut(FS, data_directory, place)
      syncAll(place)
    },
  }
  return async ({ kind, ...order }) => work[kind](order)
}
