/*
 * Compares the text and values of the fast query writer with those of drizzle's own builder, which
 * serves as the reference.
 */
import { and, asc, eq, inArray, isNull, sql } from 'drizzle-orm'
import { alias, PgDialect, QueryBuilder } from 'drizzle-orm/pg-core'
import { expect, test } from 'vitest'
import { members } from '../modules/team/tables'
import { writingAtOnce } from './query-text'

/**
 * The alias keeps the inner query's columns apart from those of the outer query on the same table.
 */
const own = alias(members, 'own')
const owners = new QueryBuilder().select({ id: own.id }).from(own).where(eq(own.is_owner, true))
const since = new Date(0)

// Inlined parts go to the builder, and numbering must continue after them: in the second case 1,
// 'c' and 3 become $1, $2 and $3.
test.each([
  ['values of every kind', sql`select ${1}, ${'a'}, ${null}, ${true}, ${since}, ${sql.param([1, 2])}, ${undefined}`],
  [
    'names, lists and written values',
    sql`${sql.identifier('a"b')} in ${[1, sql`2`, 'c']} ${sql`${'d'}`.inlineParams()} ${3}`,
  ],
  [
    'a query inside another, between values',
    new QueryBuilder()
      .select()
      .from(members)
      .where(and(eq(members.title, 'a'), inArray(members.id, owners), isNull(members.deleted_at), eq(members.id, 2)))
      .orderBy(asc(members.id))
      .limit(3)
      .getSQL(),
  ],
])('%s are written as by the query builder', (_, query) => {
  const { typings: _typings, ...expected } = new PgDialect().sqlToQuery(query)
  // It gets a dialect of its own, because `writingAtOnce` replaces `sqlToQuery` on the one it is
  // given.
  expect(writingAtOnce(new PgDialect()).sqlToQuery(query)).toEqual(expected)
})
