import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { activityTracks } from './tables'

/** The answer has no message, because nobody wants to read that he has missed a prompt. */
const track = async (context: Context) => {
  const { status } = await readInput(context, activityTracks, ['status'], context.body)
  const values = { status, member_id: context.member!.id } as typeof activityTracks.$inferInsert
  const [data] = await context.db.insert(activityTracks).values(values).returning()
  return { data }
}

const endpoints = [post('modules/common/activities/tracks', track, { for: 'person' })]

export default defineApp({ endpoints })
