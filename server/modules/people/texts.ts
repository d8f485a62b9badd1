/*
 * Holds the messages of this module and the names of its fields, each as a pair of English and
 * Arabic. The messages are written out here, while the field names come from the client's two
 * locale files, so that screens and server use the same words. The names are put together once,
 * when the module is loaded.
 */
import arabic from '../../../client/locales/ar/hr.json'
import english from '../../../client/locales/en/hr.json'
import { salaryAmountFields } from '@contract/salaries'
import { defineTexts, type Words } from '../../core/texts'

/**
 * English comes first and Arabic second, the same order as in `words`. A name in braces, such as
 * {total}, stands for a value that is put in later, so both languages of an entry must carry the
 * same ones.
 */
export const texts = defineTexts({
  slices_overlap: [
    'Each slice must end above its start, and begin where no other slice applies',
    'يجب أن تنتهي كل شريحة بعد بدايتها، وألا تتداخل مع شريحة أخرى',
  ],
  one_salary_a_month: ['This employee already has a salary for this month', 'يوجد راتب مسجل لهذا الموظف عن هذا الشهر'],
  not_employed: [
    'This employee did not work here in this month. See his dates of employment',
    'لم يكن هذا الموظف يعمل هنا في هذا الشهر. راجع تواريخ عمله',
  ],
  known_employee: [
    'This employee is already there. Two people of one name need different codes',
    'هذا الموظف مسجل بالفعل. يحتاج شخصان بالاسم نفسه إلى كودين مختلفين',
  ],
  no_employee: [
    'Your account is not linked to an employee yet. Please ask HR to link it',
    'حسابك غير مرتبط بسجل موظف. يرجى مراجعة الموارد البشرية لربطه',
  ],
  own_link: [
    'Only the owner changes which login your own file belongs to',
    'المالك وحده يغيّر حساب الدخول المرتبط بملفك',
  ],
  link_kept: [
    'Whoever has this login would see the pay of this employee. Please ask somebody who may see salaries to link it',
    'صاحب هذا الحساب سيرى راتب الموظف. يرجى طلب الربط ممن لديه صلاحية عرض الرواتب',
  ],
  is_executed: [
    'This request has already been carried out, so its terms can no longer be changed',
    'تم تنفيذ هذا الطلب، لذا لا يمكن تعديل بنوده',
  ],
  plan_differs: [
    'The installments come to {total}, but the loan is {amount}',
    'مجموع الأقساط {total} بينما قيمة السلفة {amount}',
  ],
  is_paid_back: [
    'Part of this loan has already been paid back, so it can be neither deleted nor taken back',
    'تم سداد جزء من هذه السلفة، لذا لا يمكن حذفها أو التراجع عن تنفيذها',
  ],
  more_than_loan: [
    'Only {left} is left of the loans to pay back, {more} less than is taken off',
    'المتبقي من السلف {left} فقط، أي أقل من المبلغ المخصوم بمقدار {more}',
  ],
  waits_for_approval: ['{kind} #{id} is waiting for your approval', '{kind} رقم {id} في انتظار موافقتك'],
  returned_before: ['The return date must not be before the receive date', 'يجب ألا يسبق تاريخ الإرجاع تاريخ الاستلام'],
})

/**
 * Taken from the English file. `words` looks up the Arabic file by the same type, so under strict
 * type checks a key must exist in both.
 */
type Named = keyof typeof english

/** The app's own words for a field, in both languages. */
const words = (name: Named): Words => [english[name], arabic[name]]

/** The fields of an employee's form. The columns of spreadsheets are found by the same names. */
const personal = [
  'job_level',
  'job_tasks',
  'hire_date',
  'leave_date',
  'rehire_date',
  'leave_reason',
  'job_title',
  'nationality',
  'national_id_type',
  'passport_number',
  'marital_status',
  'children_number',
  'enlistment_status',
  'driving_license',
  'educational_qualification',
  'home_address',
  'yearly_remaining_vacations',
  'yearly_increase',
  'overtime_rate',
  'holidays_hours_rate',
  'bank_name',
  'bank_branch',
  'bank_iban',
] as const

/**
 * Keys are the names of fields, which may differ from the key in the locale files: `weekend_days`
 * is found there as `week_vacation_days`, and `department_id` shares its words with `department`.
 * The salary amounts come from a shared list, so they are tested at run time: one without an
 * English word is dropped by the empty array, and only this test justifies the cast. The names in
 * `personal` need no test, because the compiler checks them.
 */
export const fieldNames: Record<string, Words> = {
  ...Object.fromEntries(
    [...salaryAmountFields, 'final_salary' as const].flatMap(name =>
      name in english ? [[name, words(name as Named)]] : [],
    ),
  ),
  tax_base: words('salary_tax_base'),
  salary_tax_base: words('salary_tax_base'),
  total_earnings: words('total_earnings'),
  salary_subs_total: words('salary_subs_total'),
  pay_period: words('pay_period'),
  loan_amount: words('loan_amount'),
  ...Object.fromEntries(personal.map(name => [name, words(name)])),
  slices: words('tax_slices'),
  weekend_days: words('week_vacation_days'),
  department: words('department'),
  department_id: words('department'),
  penalty_type_id: words('penalty_type'),
  property_id: words('custody_property'),
  employee_id: words('employee'),
  reason: words('reason'),
}
