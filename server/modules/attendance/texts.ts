/*
 * Holds the messages that the attendance module shows, each as a pair with English first and
 * Arabic second. Nearly all of them explain why a check-in, check-out, holiday or absence is
 * refused; `checked_out` alone reports something done.
 */
import { defineTexts } from '../../core/texts'

/**
 * Nothing marks the language inside a pair, so its order must be kept. Some neighbours are close
 * but differ: `needs_place` is for a location that is lacking and `not_at_work` for one that is
 * elsewhere, while `not_checked_in` finds nobody present and `is_closed` finds somebody who has
 * already left.
 */
export const texts = defineTexts({
  choose_shift: ['Please choose one of the assigned shifts', 'يرجى اختيار إحدى الورديات المخصصة'],
  needs_target: [
    'A field shift needs the customer or supplier who is visited',
    'يجب تحديد العميل أو المورد الذي تتم زيارته في الوردية الميدانية',
  ],
  own_time: [
    'The time of your own check-in or check-out can only be chosen by somebody else',
    'لا يمكن تحديد وقت حضورك أو انصرافك إلا بواسطة شخص آخر',
  ],
  own_day: [
    'You were at work or away on one of these days yourself, so only the owner decides whether it is a holiday',
    'كنت في العمل أو غائبًا في أحد هذه الأيام، لذلك لا يقرر ما إذا كان عطلة إلا المالك',
  ],
  lies_ahead: ['A check-in or check-out cannot lie in the future', 'لا يمكن تسجيل الحضور أو الانصراف في وقت مستقبلي'],
  already_recorded: ['The attendance at this time has already been recorded', 'تم تسجيل الحضور في هذا الوقت من قبل'],
  not_checked_in: [
    'Nobody is checked in at this time. Please check in first',
    'لا يوجد حضور مسجل في هذا الوقت. يرجى تسجيل الحضور أولًا',
  ],
  checked_out: ['Checked out', 'تم تسجيل الانصراف'],
  is_closed: ['This employee has already checked out', 'سجل هذا الموظف انصرافه من قبل'],
  needs_place: ['Your location is needed to check in and out', 'يلزم تحديد موقعك لتسجيل الحضور والانصراف'],
  not_at_work: ['You can only check in and out at your workplace', 'لا يمكن تسجيل الحضور والانصراف إلا من مقر العمل'],
  no_working_day: ['This period has no working day', 'لا تتضمن هذه الفترة أي يوم عمل'],
  other_absence: ['The employee already has an absence in this period', 'يوجد غياب مسجل للموظف خلال هذه الفترة'],
  too_long_period: ['An absence cannot be longer than three years', 'لا يمكن أن يزيد الغياب على ثلاث سنوات'],
})
