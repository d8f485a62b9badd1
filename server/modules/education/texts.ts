/*
 * Holds the wording of the education module as pairs, English first and Arabic second. Words that
 * the client's screens already have are taken from its locale files through `shown`, so a change
 * there also changes them here; the others are written out in place. `shown` accepts only keys of
 * the English file, so a mistyped key fails the type check.
 */
import arabic from '../../../client/locales/ar/lms.json'
import english from '../../../client/locales/en/lms.json'
import { defineTexts, type Words } from '../../core/texts'

/** Texts that the screens of the education centre also use. */
const shown = (key: keyof typeof english): Words => [english[key], arabic[key]]

/**
 * The keys are the names under which values are sent, such as `group_id` or `close_at`, so
 * renaming a field means renaming its key here. `questions` and `answers` are no columns of a
 * survey, but the survey endpoints refuse requests under these two names.
 */
export const fieldNames = defineTexts({
  group_id: shown('study_group'),
  course_item_id: shown('course'),
  lecturer_id: shown('lecturer'),
  room_id: shown('session_room'),
  session_id: shown('study_session'),
  student_id: shown('student'),
  student_count: shown('students_count'),
  starts_time_at: ['Start Time', 'وقت البداية'],
  ends_time_at: ['End Time', 'وقت النهاية'],
  sessions: shown('sessions'),
  cost_amount: shown('cost_amount'),
  cost_type: shown('cost_type'),
  questions: ['Questions', 'الأسئلة'],
  answers: ['Ratings', 'التقييمات'],
  close_at: ['Closing Time', 'موعد الإغلاق'],
  meeting_link: shown('meeting_link'),
  anonymous: shown('anonymous'),
})

/**
 * A name in braces is a placeholder that the caller fills, so it must be spelled alike in both
 * languages and in the call: `survey_opened` with the survey "Spring" reads "Please rate: Spring".
 * Note that `closed_now` takes the client's `inquiry_closed`, while the key `inquiry_closed` here
 * has a wording of its own.
 */
export const texts = defineTexts({
  no_session_runs: shown('your_session_is_empty_or_not_started_yet'),
  checked_in_before: shown('you_cannot_check_in_twice_to_the_same_session'),
  checked_in: shown('you_have_checked_in'),
  checked_out: shown('you_have_checked_out'),
  not_checked_in: ['You have not checked in today', 'لم تسجل حضورك اليوم'],
  position_missing: [
    'Your education center asks for your location when you check in and out',
    'يطلب المركز التعليمي موقعك عند تسجيل الحضور والانصراف',
  ],
  ends_too_early: ['The session must end after it starts', 'يجب أن تنتهي الحصة بعد بدايتها'],
  plan_differs: [
    'The installments come to {total}, but the student owes {amount}',
    'مجموع الأقساط {total} بينما المستحق على الطالب {amount}',
  ],
  not_in_group: ['This student is not in the study group', 'هذا الطالب ليس في المجموعة الدراسية'],
  lecturer_paid: [
    'Something has been paid for this session, so it keeps its instructor',
    'تم دفع مبلغ عن هذه الحصة، لذلك لا يمكن تغيير محاضرها',
  ],
  schedule_empty: [
    'This schedule makes no session. Please check its days and its period',
    'لا ينتج عن هذا الجدول أي حصة. يرجى مراجعة الأيام والفترة',
  ],
  schedule_too_long: [
    'This schedule makes more than {most} sessions. Please check the years of its period',
    'ينتج عن هذا الجدول أكثر من {most} حصة. يرجى مراجعة سنوات الفترة',
  ],
  owes_already: [
    'This student already has a payment for this study group',
    'لدى هذا الطالب دفعة مسجلة لهذه المجموعة الدراسية بالفعل',
  ],
  payment_confirmed: [
    'This payment has been confirmed and cannot be taken back',
    'تم تأكيد هذه الدفعة ولا يمكن التراجع عنها',
  ],
  inquiry_closed: ['This complaint or suggestion is closed', 'تم إغلاق هذه الشكوى أو هذا المقترح'],
  closed_now: shown('inquiry_closed'),
  inquiry_answered: [
    'Your education center has answered, so this can no longer be changed',
    'رد المركز التعليمي على رسالتك، لذلك لا يمكن تعديلها',
  ],
  named_already: [
    'This was sent with your name. Please delete it and send it anew as anonymous',
    'تم إرسال هذه الرسالة باسمك. يرجى حذفها وإرسالها من جديد كمجهول',
  ],
  survey_closed: ['This survey is closed', 'تم إغلاق هذا الاستبيان'],
  survey_opened: ['Please rate: {survey}', 'يرجى التقييم: {survey}'],
  session_planned: ['Your next session: {session}', 'حصتك القادمة: {session}'],
  session_moved: ['Your session has another time: {session}', 'تغير موعد حصتك: {session}'],
  session_payments: ['Instructor Sessions', 'حصص المحاضرين'],
})
