/*
 * Sends the mails and the notice that follow a booking. The invited addresses come first, in the
 * language and time zone of the request; then the member gets a notice and a mail in his own
 * language, with the time in the zone of his availability. Both kinds of mail go through one inner
 * function, which uses the same title for the subject and for the attached calendar entry.
 */
import { slotMinutes } from '@contract/appointments'
import { appRegistry } from '@contract/apps'
import { escapeHtml } from '@contract/markup'
import { clockText, offsetOfZone, onClock, zoneBehind } from '@contract/time-zones'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { sendMail } from '../../core/outbox'
import { filled, say, type Locale } from '../../core/texts'
import { languagesOf } from '../auth/language'
import { users } from '../auth/tables'
import { notify } from '../common/notify'
import { customers } from '../customers/tables'
import { availabilitiesOf } from '../team/appointments'
import { members } from '../team/tables'
import type { ScheduledMeetingRow } from './tables'
import { texts } from './texts'

interface BookedMeeting extends ScheduledMeetingRow {
  member: { id: number; user_id: number; name: string }
}
interface Period {
  starts_at: Date
  ends_at: Date
}

/** In the form "2026/03/02 09:30 (UTC+02:00)". */
const timeText = (moment: Date, timeZone: string) => {
  // The offset is taken at the moment itself, so a date in summer time shows the offset of summer.
  const { day, minutes } = onClock(moment, timeZone)
  return `${day.replaceAll('-', '/')} ${clockText(minutes)} (UTC${zoneBehind(offsetOfZone(timeZone, moment))})`
}

const calendarFile = (context: Context, id: number, title: string, { starts_at, ends_at }: Period) => {
  // Turns 2026-03-02T07:30:00.000Z into 20260302T073000Z. The Z marks UTC, so the file needs no
  // time zone of its own.
  const stamp = (moment: Date) => moment.toISOString().replace(/[-:]|\.\d+/g, '')
  // A line may have 75 bytes, and one character may take four.
  const summary = title
    .replace(/\s+/g, ' ')
    .match(/.{1,16}/gu)!
    .map(part => part.replace(/[\\;,]/g, '\\$&'))
  // A title part has at most 64 bytes, which makes 72 with "SUMMARY:" before it. Parts are escaped
  // after the split, so a backslash never parts from its character. A line break and a blank
  // continue the line, and the empty last entry ends the file with a line break.
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Quorvantis//Appointments//EN',
    'BEGIN:VEVENT',
    `UID:meeting-${id}@${context.tenant.subdomain}`,
    `DTSTAMP:${stamp(now(context))}`,
    `DTSTART:${stamp(starts_at)}`,
    `DTEND:${stamp(ends_at)}`,
    `SUMMARY:${summary.join('\r\n ')}`,
    'END:VEVENT',
    'END:VCALENDAR',
    '',
  ]
  const content = Buffer.from(lines.join('\r\n')).toString('base64')
  return { filename: 'meeting.ics', contentType: 'text/calendar', content }
}

/**
 * Invites the people whom the visitor has named and informs the member. Answers whether mails can be sent. Only the
 * member gets the text that the visitor has typed. Otherwise anybody with a link could send mails to strangers in the
 * company's name.
 */
export const tellOfBooking = async (context: Context, meeting: BookedMeeting, period: Period) => {
  const { db, locale, tenant, timeZone } = context
  const { member, emails } = meeting
  // The partner's name is put on one line because it ends up in the subject. Empty or null
  // paragraphs, such as missing notes, leave no tag behind.
  const mail = (language: Locale, to: string, partner: string, paragraphs: (string | null)[]) => {
    const title = say(language, filled(texts.meeting_with, { member: partner.replace(/\s+/g, ' ') }))
    const body = [...paragraphs, say(language, texts.add_to_calendar)].map(text =>
      text ? `<p>${escapeHtml(text)}</p>` : '',
    )
    return sendMail(context, {
      to,
      subject: `${tenant.name}: ${title}`,
      html: `<div dir="${language === 'ar' ? 'rtl' : 'ltr'}">${body.join('')}</div>`,
      attachment: calendarFile(context, meeting.id, title, period),
    })
  }

  const invitation = { member: member.name, minutes: slotMinutes, time: timeText(period.starts_at, timeZone) }
  for (const address of emails)
    await mail(locale, address, member.name, [say(locale, filled(texts.invitation, invitation))])

  const [{ email }] = await db.select().from(users).where(eq(users.id, member.user_id))
  const [{ company_name }] = await db.select().from(customers).where(eq(customers.id, meeting.customer_id))
  // The first availability decides the zone, so the member needs to have at least one.
  const [{ time_zone }] = await availabilitiesOf(context, member.id)
  const time = timeText(period.starts_at, time_zone)
  const news = filled(texts.has_booked, { name: meeting.name!, customer: company_name, time })
  // Without the right to open that page the action is false, and spreading false adds nothing to
  // the notice.
  const [{ apps, is_owner }] = await db.select().from(members).where(eq(members.id, member.id))
  // There he finds the earlier calls with the customer and can enter the meeting.
  const action = (is_owner || apps.includes(appRegistry.CRM.key)) && {
    action: { route: 'crm_customer_calls', params: { customerId: meeting.customer_id } },
  }
  // The notice takes the news before a language is chosen, whereas the mail below needs it said in
  // one.
  await notify(context, [member.user_id], { body: news, ...action })
  const language = (await languagesOf(context, [member.user_id]))(member.user_id)
  // For the member the partner is the customer's company, so his title names that and not himself.
  return mail(language, email, company_name, [
    say(language, news),
    meeting.phone_number,
    emails.join(', '),
    meeting.notes,
  ])
}
