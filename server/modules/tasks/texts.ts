/*
 * Holds the wording of the task module as pairs, English first and Arabic second. One table names
 * fields, the other holds whole messages. Words in braces are slots filled by name, so both
 * languages must spell them alike.
 */
import { defineTexts } from '../../core/texts'

export const fieldNames = defineTexts({
  project_id: ['Project', 'المشروع'],
  group_id: ['Task Group', 'مجموعة المهام'],
  billable_method: ['Billing Method', 'طريقة الفوترة'],
  project_rate: ['Project Rate', 'سعر ساعة المشروع'],
  hourly_rate: ['Hourly Rate', 'سعر الساعة'],
  budget: ['Budget', 'الميزانية'],
  total_budget: ['Total Budget', 'إجمالي الميزانية'],
  reminder_at: ['Reminder Percentage', 'نسبة التذكير'],
  members_ids: ['Members', 'الأعضاء'],
  approvers_ids: ['Approvers', 'المسؤولون عن الموافقة'],
  tag_ids: ['Tags', 'الوسوم'],
  deadline: ['Deadline', 'الموعد النهائي'],
  estimated_time: ['Estimated Time', 'الوقت المقدّر'],
  taskable: ['Record', 'السجل'],
})

/**
 * The percent sign belongs to the text and the number comes rounded down. With 45 of 60 hours
 * used, remindOfBudgets computes 45 * 100 / 60 = 75 and the message says 75%. Renaming a slot here
 * means renaming the key that its caller passes.
 */
export const texts = defineTexts({
  approved_task: [
    'The task “{name}” has been approved. Only somebody who may approve it can delete it',
    'تمت الموافقة على المهمة «{name}»، ولا يحذفها إلا من يحق له الموافقة عليها',
  ],
  not_in_project: [
    'Only members who take part in the project can be assigned',
    'لا يمكن إسناد المهمة إلا إلى الأعضاء المشاركين في المشروع',
  ],
  not_in_app: [
    'Only members who use task management can be selected',
    'لا يمكن اختيار إلا من يستخدم تطبيق إدارة المهام',
  ],
  is_finished: [
    'No time can be recorded on a task that is completed or archived',
    'لا يمكن تسجيل وقت على مهمة مكتملة أو مؤرشفة',
  ],
  waits_for_approval: ['Task "{task}" waits for your approval', 'المهمة "{task}" في انتظار موافقتك'],
  budget_reached: [
    'Project "{project}" has used {percent}% of its budget',
    'استهلك المشروع "{project}" ما نسبته {percent}% من ميزانيته',
  ],
})
