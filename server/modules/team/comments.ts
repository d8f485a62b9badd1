import { and, eq, inArray, isNull } from 'drizzle-orm'
import sanitizeHtml from 'sanitize-html'
import type { Context } from '../../core/context'
import type { Endpoint } from '../../core/endpoint'
import { asIds } from '../../core/query'
import { linked, one, record, tie, type RecordFrom } from '../../core/record'
import { forbidden } from '../../core/refusal'
import { resource } from '../../core/resource'
import { onVisibleRecords, opensRecords, visibleRecord } from '../../core/visible-record'
import { notify } from '../common/notify'
import { attachedFiles, attachFiles } from '../files/record'
import { shortMember } from './members'
import { commentTags, memberComments, members } from './tables'

const commentRecord = record(memberComments, {
  member: one('member_id', () => shortMember),
  tagged: linked(commentTags, 'comment_id', 'member_id', () => shortMember),
  files: attachedFiles(memberComments),
})

export type MemberComment = RecordFrom<typeof commentRecord>

/** A thread is named by the record it is about: base64 of its id, "~~" and the class name of its kind. */
const threadOf = async (context: Context) => {
  const [id, model] = Buffer.from(context.params.signature, 'base64').toString().split('~~')
  const { id: commentable_id } = await visibleRecord(context, model, id)
  return { commentable_type: model, commentable_id: commentable_id as number }
}

opensRecords(memberComments, context =>
  onVisibleRecords(context, memberComments.commentable_type, memberComments.commentable_id),
)

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: ' ' }

const plainText = (html: string) =>
  sanitizeHtml(html.replace(/<(br|\/p|\/div|\/li)\b/gi, ' $&'), { allowedTags: [] })
    .replace(/&(\w+);/g, (entity, name) => entities[name] ?? entity)
    .replace(/\s+/g, ' ')
    .trim()

/** Tells members that they are spoken to, but nobody twice and nobody of himself. */
const tag = async (context: Context, comment_id: number, wanted: number[], body: string) => {
  const { db, member } = context
  const ofComment = eq(commentTags.comment_id, comment_id)
  const before = await db.select({ id: commentTags.member_id }).from(commentTags).where(ofComment)
  await tie(context, commentTags, { comment_id }, 'member_id', wanted)
  const added = wanted.filter(id => id !== member!.id && !before.some(tagged => tagged.id === id))
  if (!added.length) return
  const told = await db
    .select({ user_id: members.user_id })
    .from(members)
    .where(and(inArray(members.id, added), isNull(members.deleted_at)))
  await notify(
    context,
    told.map(({ user_id }) => user_id),
    { body: `${member!.name}: ${plainText(body).slice(0, 200)}` },
  )
}

const onlyOwn = ({ member }: Context, comment: { member_id?: number }) => {
  if (comment.member_id !== member!.id) throw forbidden()
}

const endpoints = resource('modules/team/comments/{signature}', commentRecord, {
  for: 'person',
  fields: ['body'],
  scope: async context => {
    const { commentable_type, commentable_id } = await threadOf(context)
    return and(eq(memberComments.commentable_type, commentable_type), eq(memberComments.commentable_id, commentable_id))
  },
  check: async (context, values, before) => {
    if (before) onlyOwn(context, before)
    else Object.assign(values, await threadOf(context), { member_id: context.member!.id })
  },
  saved: async (context, { id, body }, { files_ids, tagged_member_ids }, before) => {
    const [files, tagged] = [asIds(files_ids), asIds(tagged_member_ids)]
    // The form for changes begins with empty lists, whatever the comment has.
    if (!before || files.length) await attachFiles(context, { type: memberComments, id }, files)
    if (!before || tagged.length) await tag(context, id, tagged, body)
  },
  remove: async (context, comment) => {
    onlyOwn(context, comment)
    await context.db.delete(memberComments).where(eq(memberComments.id, comment.id))
  },
})

/** Comments carry files, so they are sent as forms, and forms are posted. */
const posted = (endpoint: Endpoint): Endpoint =>
  endpoint.method === 'PUT' ? { ...endpoint, method: 'POST' } : endpoint

export default endpoints.filter(({ path }) => !path.endsWith('{field}')).map(posted)
