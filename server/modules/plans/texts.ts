/*
 * Holds the messages with which requests about plans are refused, and the names of plan fields for
 * display. Entries are pairs, English first and Arabic second, and code passes on the whole pair
 * rather than choosing a language.
 */
import { defineTexts, type Words } from '../../core/texts'

export const texts = defineTexts({
  frozen: ['Approved plans can no longer be changed.', 'لا يمكن تعديل الخطة بعد الموافقة عليها.'],
  own_plan: ['Your own plan is approved by your leader.', 'يوافق قائد فريقك على خطتك.'],
  planned_by_another: [
    'This customer is in the plan of another member for that month.',
    'هذا العميل ضمن خطة عضو آخر في هذا الشهر.',
  ],
  not_led: ['You can plan only for yourself and your team.', 'يمكنك التخطيط لنفسك ولفريقك فقط.'],
  visited: ['A visit has been recorded for this day.', 'تم تسجيل زيارة لهذا اليوم.'],
  no_visit: [
    'Only a visit to this customer completes a planned day, and only one day.',
    'لا يكتمل اليوم المخطط إلا بزيارة لهذا العميل، وتُحسب الزيارة ليوم واحد فقط.',
  ],
})

/**
 * The keys must equal the column names, which here come from three different tables.
 */
export const fieldNames: Record<string, Words> = {
  period_date: ['Month', 'الشهر'],
  planned_on: ['Planned Day', 'اليوم المخطط'],
  visit_standard: ['Standard Visits', 'الزيارات المعيارية'],
}
