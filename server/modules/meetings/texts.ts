/*
 * Holds the messages of meetings and the names of their fields, each in English and then Arabic.
 */
import { defineTexts } from '../../core/texts'

/**
 * Words in braces are filled by name, not by position, so a language can order them freely: the
 * invitation has the minutes first in English and the member first in Arabic. A renamed
 * placeholder must change in both languages and where it is filled.
 */
export const texts = defineTexts({
  ends_before_start: ['A meeting cannot end before it starts', 'لا يمكن أن ينتهي الاجتماع قبل بدايته'],
  booked_already: ['A meeting has already been booked with this link', 'تم حجز اجتماع بهذا الرابط من قبل'],
  too_far_ahead: ['Meetings can be booked up to {months} months ahead', 'يمكن حجز الاجتماعات خلال {months} أشهر فقط'],
  too_many_invited: ['Up to {most} email addresses can be invited', 'يمكن دعوة {most} عناوين بريد إلكتروني كحد أقصى'],
  meeting_with: ['Meeting with {member}', 'اجتماع مع {member}'],
  invitation: [
    'Your {minutes}-minute meeting with {member} is booked for {time}.',
    'تم حجز اجتماعك مع {member} لمدة {minutes} دقيقة في {time}.',
  ],
  add_to_calendar: ['Open the attachment to add it to your calendar.', 'افتح المرفق لإضافته إلى تقويمك.'],
  has_booked: [
    '{name} ({customer}) has booked a meeting with you for {time}.',
    'حجز {name} ({customer}) اجتماعًا معك في {time}.',
  ],
})

export const fieldNames = defineTexts({
  host_id: ['Meeting Host', 'مضيف الاجتماع'],
  participant_ids: ['Participants', 'المشاركون'],
})
