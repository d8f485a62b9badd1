import { and, eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { invalid, Refusal } from '../../core/refusal'
import { users } from '../auth/tables'
import { userRecord } from '../auth/users'
import { deleteFiles, keepFile, receive } from '../files/disk'
import { fileEntries } from '../files/tables'

/** The pictures of users are kept apart from the folders that members browse. */
const disk = 'avatars'
const largest = 5 * 2 ** 20

export const changeAvatar = async (context: Context) => {
  const file = await receive(context.body.avatar)
  if (!file.mime_type.startsWith('image/')) throw invalid({ avatar: 'file_type' })
  if (file.size > largest) throw new Refusal(413, 'too_large')

  return keepFile(context, file, async (inner, insert) => {
    const { id, avatar_id } = inner.user!
    const { id: picture } = await insert({ disk })
    await inner.db.update(users).set({ avatar_id: picture }).where(eq(users.id, id))
    if (avatar_id) await deleteFiles(inner, and(eq(fileEntries.id, avatar_id), eq(fileEntries.disk, disk))!)
    return done(inner, 'updated', (await userRecord.find(inner, id))!.avatar)
  })
}
