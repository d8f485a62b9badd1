/*
 * Connects quotations with notifications, comment threads and approvals. Loading the module
 * registers the handlers, which is why it is imported for its effect alone. Approvers are told
 * when their approval is awaited; once an approval is complete, the member, the author and the
 * participants are told, except whoever acted.
 */
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { filled, type Words } from '../../core/texts'
import { askForApproval } from '../approvals/turns'
import { approvals } from '../approvals/tables'
import { notifyMembers } from '../common/notify'
import { defineThread } from '../team/comments'
import { readersAmong } from '../team/readers'
import { customerQuotations, quotationParticipants } from './tables'
import { texts } from './texts'

const type = modelClass.customerQuotation

/** The members to whom the quotation belongs. */
const concerned = async ({ db }: Context, id: number) => {
  const [quotation] = await db.select().from(customerQuotations).where(eq(customerQuotations.id, id))
  const joined = await db.select().from(quotationParticipants).where(eq(quotationParticipants.quotation_id, id))
  // The same member can occur twice here, for example as the author and as the responsible member.
  return [quotation.member_id, quotation.author_id, ...joined.map(({ member_id }) => member_id)]
}

const tell = (context: Context, id: number, whom: number[], words: Words) =>
  notifyMembers(context, whom, {
    body: filled(words, { id }),
    action: { modal: 'CrmCustomerQuotationNotification', context: id },
  })

defineThread(type, { component: 'CrmCustomerQuotationMemberCommentNotification', concerned })

askForApproval(type, (context, id, approvers) => tell(context, id, approvers, texts.waits_for_approval))

onEventOf(approvals, async (context, { name, record: { approvable_type, approvable_id: id } }) => {
  // The approvals table serves other kinds of records too, whose ids could equal that of a
  // quotation, so the type is compared as well.
  if (name !== 'approved' || approvable_type !== type) return
  // Nobody gets a notification about his own action.
  const others = (await concerned(context, id)).flatMap(member =>
    member && member !== context.member?.id ? member : [],
  )
  // The list is narrowed by readersAmong before anybody is told, since being concerned is not the
  // same as being able to read.
  await tell(context, id, await readersAmong(context, type, id, others), texts.is_approved)
})
