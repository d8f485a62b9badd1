import type { Seeding } from '../../core/seeding'
import { receiveMessage, standInGroups } from './stand-in'

/** The lines are by the person and the page in turns. */
const talks: [page: number, daysAgo: number, person: string, ...lines: string[]][] = [
  [0, 6, 'Nour El-Din Adel', 'Do you deliver to Mansoura?', 'We do, within three working days.', 'Great, thank you!'],
  [
    1,
    4,
    'Hany Lotfy',
    'The printer I bought last week shows a paper jam.',
    'Sorry to hear that. We will call you today.',
  ],
  [0, 3, 'سلمى إبراهيم', 'مساء الخير، هل يوجد خصم على الكميات؟', 'مساء النور، نعم، يبدأ الخصم من عشر قطع.'],
  [1, 2, 'محمود فاروق', 'أحتاج نسخة من فاتورة الشهر الماضي من فضلكم.'],
  [0, 1, 'Dalia Mostafa', 'Hello, is the Alexandria showroom open on Saturday?'],
]

export const sample = async ({ context, as, grant, daysAgo }: Seeding) => {
  for (const member of ['mona', 'layla'] as const)
    await grant(member, { social_media: ['social_media_access_conversations'] })
  const pages = standInGroups(context.tenant)
  if (!pages.length) return
  for (const [page, days, person, ...lines] of talks) {
    const page_id = pages[page].id
    let user_id = ''
    for (const [turn, message] of lines.entries()) {
      const layla = as('layla', { on: daysAgo(days, 8 + turn) })
      // Even turns are the person, odd turns the page. A talk must start with the person, because
      // only that first message yields the `user_id` that the answer needs.
      if (turn % 2) await layla.post('modules/social-media/conversations/messages', { page_id, user_id, message })
      else user_id = (await layla.run(inside => receiveMessage(inside, page_id, person, message))).person_id
    }
  }
}
