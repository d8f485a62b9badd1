// Runs queries on the embedded database. The package itself parses and plans each query anew, which takes longer than
// running most of them.
import { parse, protocol } from '@electric-sql/pglite'
import { readersOf, rowsIn, toRun } from './wire.mjs'

const { serialize } = protocol
const mostKept = 500
/** A plan that suited a small table must be dropped when the table grows. */
const mostRuns = 200
/** After such a statement, the same query may return other columns. */
const reshapes = /^\s*(create|alter|drop|do)\b/i

/**
 * Returns the rows of a query, and keeps the statements that were used last. Values of the types in `unparsed` stay the
 * texts that they are. Takes one query at a time.
 */
export const keepingStatements = (database, plannedByValues) => {
  /** From its sixth run on, the database may use one plan for all values of a statement. */
  const runsOf = text => (plannedByValues.test(text) ? 5 : mostRuns)
  const kept = new Map()
  let count = 0

  const send = (...messages) =>
    database.execProtocolStream(Buffer.concat([...messages, serialize.sync()]), { syncToFs: false })
  const forget = async text => {
    const { name } = kept.get(text)
    kept.delete(text)
    await send(serialize.close({ type: 'S', name }))
  }
  const prepare = async text => {
    if (kept.size >= mostKept) await forget(kept.keys().next().value)
    const name = `kept_${count++}`
    const described = await send(serialize.parse({ name, text }), serialize.describe({ type: 'S', name }))
    const columns = described.find(({ name }) => name === 'rowDescription')?.fields ?? []
    return { name, columns, types: parse.parseDescribeStatementResults(described), runsLeft: runsOf(text) }
  }

  /** How each column is read depends only on the types that stay texts, and these hardly ever differ. */
  const readersFor = (statement, unparsed) => {
    const key = unparsed.join()
    if (statement.readFor !== key) {
      statement.readFor = key
      statement.readers = readersOf(statement.columns, database.parsers, unparsed)
    }
    return statement.readers
  }

  return async (text, params, { rowMode, unparsed }) => {
    if (reshapes.test(text)) {
      for (const text of [...kept.keys()]) await forget(text)
      return { rows: (await database.query(text, params, { rowMode })).rows }
    }
    if (kept.get(text)?.runsLeft === 0) await forget(text)
    const statement = kept.get(text) ?? (await prepare(text))
    kept.delete(text)
    kept.set(text, statement)
    statement.runsLeft--

    const values = params.map((value, place) =>
      value === null || value === undefined ? null : (database.serializers[statement.types[place]] ?? String)(value),
    )
    const answer = []
    // The database reuses the memory of each part.
    const onRawData = part => void answer.push(Buffer.from(part))
    await database.execProtocolRawStream(toRun(statement.name, values), { syncToFs: false, onRawData })
    return { rows: rowsIn(Buffer.concat(answer), readersFor(statement, unparsed), rowMode === 'array') }
  }
}
