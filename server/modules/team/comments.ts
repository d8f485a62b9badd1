import { and, eq } from 'drizzle-orm'
import sanitizeHtml from 'sanitize-html'
import type { Context } from '../../core/context'
import { asIds, beginningOf } from '../../core/query'
import { counted, linked, one, record, tie, type Fields, type RecordFrom, type RecordType } from '../../core/record'
import { forbidden } from '../../core/refusal'
import { resource } from '../../core/resource'
import { onExistingRecords, onVisibleRecords, opensRecords, visibleRecord } from '../../core/visible-record'
import { notifyMembers } from '../common/notify'
import { attachedFiles, attachFiles } from '../files/record'
import { shortMember } from './members'
import { readersAmong } from './readers'
import { commentTags, memberComments } from './tables'

const commentFields = {
  member: one('member_id', () => shortMember),
  tagged: linked(commentTags, 'comment_id', 'member_id', () => shortMember),
  files: attachedFiles(memberComments),
}

/** For records of a kind that can have comments. */
export const commentsCount = (type: string) =>
  counted(memberComments.commentable_id, eq(memberComments.commentable_type, type))

export type MemberComment = RecordFrom<RecordType<typeof memberComments, typeof commentFields>>

/** The path names the record of a thread: its id, "~~" and its class name, together in base64. */
const threadOf = async (context: Context) => {
  const [id, model] = Buffer.from(context.params.commentable_signature, 'base64').toString().split('~~')
  const { id: commentable_id } = await visibleRecord(context, model, id)
  return { commentable_type: model, commentable_id: commentable_id as number }
}

opensRecords(
  memberComments,
  context => onVisibleRecords(context, memberComments.commentable_type, memberComments.commentable_id),
  context => onExistingRecords(context, memberComments.commentable_type, memberComments.commentable_id),
)

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ' }

const plainText = (html: string) =>
  sanitizeHtml(html.replace(/<(br|\/p|\/div|\/li)\b/gi, ' $&'), { allowedTags: [] })
    .replace(/&(\w+);/g, (entity, name) => entities[name] ?? entity)
    .replace(/\s+/g, ' ')
    .trim()

export const ofThread = (model: string, id: number) =>
  and(eq(memberComments.commentable_type, model), eq(memberComments.commentable_id, id))

interface Thread {
  /**
   * The component that opens the thread from a notification: in the panel of the bell, or as a `modal`. Its `context`
   * is the record's id.
   */
  component?: string
  modal?: string
  /** The members to whom the record belongs. */
  concerned(context: Context, id: number): Promise<(number | null)[]>
}

const threads = new Map<string, Thread>()

/** Sets who is informed about comments on a kind of record, besides members who were named or have written there. */
export const defineThread = (model: string, thread: Thread) => void threads.set(model, thread)

type CommentRow = typeof memberComments.$inferSelect

const concernedBy = async (context: Context, { commentable_type: model, commentable_id: id }: CommentRow) => {
  const writers = await context.db
    .selectDistinct({ id: memberComments.member_id })
    .from(memberComments)
    .where(ofThread(model, id))
  const thread = threads.get(model)
  return thread ? [...(await thread.concerned(context, id)), ...writers.map(writer => writer.id)] : []
}

/** Returns the members who were not named before. */
const tag = async (context: Context, comment_id: number, wanted: number[]) => {
  const before = await context.db.select().from(commentTags).where(eq(commentTags.comment_id, comment_id))
  await tie(context, commentTags, { comment_id }, 'member_id', wanted)
  return wanted.filter(id => !before.some(({ member_id }) => member_id === id))
}

/** Everybody who can open the record is informed, only once, and nobody about himself. */
const tell = async (
  context: Context,
  { commentable_type, commentable_id, body }: CommentRow,
  ids: (number | null)[],
) => {
  const { member } = context
  const others = ids.filter((id): id is number => !!id && id !== member!.id)
  const { component, modal } = threads.get(commentable_type) ?? {}
  await notifyMembers(context, await readersAmong(context, commentable_type, commentable_id, others), {
    body: `${member!.name}: ${beginningOf(plainText(body), 200)}`,
    ...((component || modal) && { action: { component, modal, context: commentable_id } }),
  })
}

const onlyOwn = ({ member }: Context, comment: { member_id?: number }) => {
  if (comment.member_id !== member!.id) throw forbidden()
}

type Place = Pick<CommentRow, 'commentable_type' | 'commentable_id'>

interface ThreadOptions {
  /** Additional fields of comments at this address. */
  fields?: Fields
  /** The form for changes begins with the comment's existing files, so it sends all of them back. */
  sendsAllFiles?: boolean
}

/** The comments on a record, at an address that names the record. */
export const threadAt = (
  path: string,
  placeOf: (context: Context) => Promise<Place>,
  { fields = {}, sendsAllFiles = false }: ThreadOptions = {},
) =>
  resource(path, record(memberComments, { ...commentFields, ...fields }), {
    for: 'person',
    fields: ['body'],
    postsChanges: true,
    scope: async context => {
      const { commentable_type, commentable_id } = await placeOf(context)
      return ofThread(commentable_type, commentable_id)
    },
    complete: async (context, values, before) => {
      if (!before) Object.assign(values, await placeOf(context), { member_id: context.member!.id })
    },
    check: (context, _values, before) => {
      if (before) onlyOwn(context, before)
    },
    saved: async (context, comment, { files_ids, tagged_member_ids }, before) => {
      const { id } = comment
      const [files, tagged] = [asIds(files_ids), asIds(tagged_member_ids)]
      // Other forms for changes begin with an empty list of files. So an empty list does not mean that the files were
      // removed.
      if (!before || files.length || (sendsAllFiles && files_ids !== undefined))
        await attachFiles(context, { type: memberComments, id }, files)
      const added = tagged.length ? await tag(context, id, tagged) : []
      await tell(context, comment, before ? added : [...added, ...(await concernedBy(context, comment))])
    },
    remove: async (context, comment) => {
      onlyOwn(context, comment)
      await context.db.delete(memberComments).where(eq(memberComments.id, comment.id))
    },
  })

export default threadAt('modules/team/comments/{commentable_signature}', threadOf).served({ updateField: false })
