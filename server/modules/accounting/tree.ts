import { eq, isNull } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { asId } from '../../core/query'
import { notFound } from '../../core/refusal'

/** The most records that a picker offers at once. */
export const mostFound = 100

/** The records directly below the one with this id. -1 stands for the top level. */
export const childrenOf = (parent: PgColumn, given: string) => {
  if (given === '-1') return isNull(parent)
  const id = asId(given)
  if (!id) throw notFound()
  return eq(parent, id)
}
