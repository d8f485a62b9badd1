import { Column, is, Name, Param, Placeholder, SQL, StringChunk, Table, type Query } from 'drizzle-orm'
import type { PgDialect } from 'drizzle-orm/pg-core'

type Config = Parameters<SQL['toQuery']>[0]

interface Inlining {
  /** Whether its values stand in the text itself. */
  shouldInlineParams: boolean
}

/**
 * The query builder asks of each part of a query which of a dozen kinds it is, and makes a small query of it. That takes
 * longer than all else on the way to the database. This writes the usual parts at once, and leaves the others to the builder.
 */
export const writingAtOnce = (dialect: PgDialect) => {
  const build = dialect.sqlToQuery.bind(dialect)
  /** How the builder writes names and values. */
  const config = build({ toQuery: (given: Config) => given } as unknown as SQL) as unknown as Config

  const names = new WeakMap<object, string>()
  const nameOf = (named: Table | Column) => {
    const name = names.get(named) ?? build(new SQL([named])).sql
    names.set(named, name)
    return name
  }

  const add = (value: unknown, query: Query) => void (query.sql += `$${query.params.push(value)}`)

  const write = (part: unknown, query: Query) => {
    if (part === undefined) return
    if (part === null || (typeof part !== 'object' && typeof part !== 'function')) add(part, query)
    else if (part instanceof StringChunk) for (const text of part.value) query.sql += text
    else if (part instanceof SQL && !(part as unknown as Inlining).shouldInlineParams)
      for (const inner of part.queryChunks) write(inner, query)
    else if (part instanceof Name) query.sql += dialect.escapeName(part.value)
    else if (part instanceof Column || part instanceof Table) query.sql += nameOf(part)
    else if (part instanceof Param && !is(part.value, Placeholder)) {
      const value = part.value === null ? null : part.encoder.mapToDriverValue(part.value)
      if (is(value, SQL)) write(value, query)
      else add(value, query)
    } else if (Array.isArray(part)) {
      query.sql += '('
      for (const [index, entry] of part.entries()) {
        if (index) query.sql += ', '
        write(entry, query)
      }
      query.sql += ')'
    } else {
      const { sql, params } = new SQL([part as SQL]).toQuery({
        ...config,
        paramStartIndex: { value: query.params.length },
      })
      query.sql += sql
      query.params.push(...params)
    }
  }

  dialect.sqlToQuery = (given, source) => {
    if (source) return build(given, source)
    const query: Query = { sql: '', params: [] }
    write(given, query)
    return query
  }
  return dialect
}
