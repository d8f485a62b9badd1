// Runs queries on the embedded database. The package itself parses and plans each query anew, which takes longer than
// running most of them.
import { parse, protocol } from '@electric-sql/pglite'

const { serialize } = protocol
const mostKept = 500
/** A plan that suited a small table must be dropped when the table grows. */
const mostRuns = 200
/** After such a statement, the same query may return other columns. */
const reshapes = /^\s*(create|alter|drop|do)\b/i

/** Answers like `database.query`, but keeps the statements that were used last. Takes one query at a time. */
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
    const columns = described.filter(({ name }) => name === 'rowDescription')
    return { name, columns, types: parse.parseDescribeStatementResults(described), runsLeft: runsOf(text) }
  }

  return async (text, params, options) => {
    if (reshapes.test(text)) {
      for (const text of [...kept.keys()]) await forget(text)
      return database.query(text, params, options)
    }
    if (kept.get(text)?.runsLeft === 0) await forget(text)
    const statement = kept.get(text) ?? (await prepare(text))
    kept.delete(text)
    kept.set(text, statement)
    statement.runsLeft--

    const values = params.map((value, place) =>
      value === null || value === undefined ? null : (database.serializers[statement.types[place]] ?? String)(value),
    )
    const bound = serialize.bind({ statement: statement.name, values })
    const answer = await send(bound, serialize.execute({}))
    return parse.parseResults([...statement.columns, ...answer], database.parsers, options)[0]
  }
}
