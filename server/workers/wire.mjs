// The messages that run a prepared statement and bring its rows. The package can write and read them too, but takes longer
// for that than the database for most statements.
import { protocol, types } from '@electric-sql/pglite'

const kept = Buffer.allocUnsafe(2 ** 16)
/** Runs what was bound and ends the message: "execute" without a limit of rows, and "sync". */
const ending = Buffer.from([69, 0, 0, 0, 9, 0, 0, 0, 0, 0, 83, 0, 0, 0, 4])

/** Writes the message that runs a statement with these values, each of them a text or null. It holds until the next one. */
export const toRun = (name, values) => {
  let most = name.length + 32 + ending.length
  for (const value of values) most += 4 + (value === null ? 0 : 3 * value.length)
  const message = most > kept.length ? Buffer.allocUnsafe(most) : kept

  // "Bind", its length, a portal without a name, the statement, and that all values are texts.
  message[0] = 66
  message[5] = 0
  let at = 6 + message.write(name, 6)
  message[at] = 0
  at = message.writeUInt16BE(0, at + 1)
  at = message.writeUInt16BE(values.length, at)
  for (const value of values) {
    const length = value === null ? -1 : message.write(value, at + 4)
    at = message.writeInt32BE(length, at) + Math.max(length, 0)
  }
  at = message.writeUInt16BE(0, at)
  message.writeInt32BE(at - 1, 1)
  at += ending.copy(message, at)
  return message.subarray(0, at)
}

const failure = answer => {
  let found
  new protocol.Parser().parse(answer, message => (found ??= message.name === 'error' ? message : undefined))
  return found
}

/** How the values of these columns are read. Those of the types in `unparsed` stay as they came. */
export const readersOf = (columns, parsers, unparsed) =>
  columns.map(({ name, dataTypeID: type }) => {
    const parse = unparsed.includes(String(type)) ? undefined : (parsers[type] ?? types.parsers[type])
    return { name, read: parse && (text => parse(text, type)) }
  })

/** The rows of an answer, as lists or as objects. An answer that tells of a failure throws it. */
export const rowsIn = (answer, readers, asLists) => {
  const rows = []
  for (let start = 0, end; start < answer.length; start = end) {
    end = start + 1 + answer.readInt32BE(start + 1)
    if (answer[start] === 69) throw failure(answer)
    if (answer[start] !== 68) continue
    const row = asLists ? new Array(readers.length) : {}
    let at = start + 7
    for (let place = 0; place < readers.length; place++) {
      const { name, read } = readers[place]
      const length = answer.readInt32BE(at)
      at += 4
      let value = null
      if (length >= 0) {
        value = answer.toString('utf8', at, at + length)
        if (read) value = read(value)
        at += length
      }
      row[asLists ? place : name] = value
    }
    rows.push(row)
  }
  return rows
}
