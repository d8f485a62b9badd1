/*
 * Holds the messages with which approvals, changes, deletions and approval cycles are refused, so
 * that the modules that refuse them share one wording.
 */
import { defineTexts } from '../../core/texts'

/**
 * Each entry is a pair, English first and Arabic second. Keep that order in new entries, because
 * the position alone tells the languages apart.
 */
export const texts = defineTexts({
  own_record: ['Nobody approves his own record', 'لا يوافق أحد على سجل يخصه'],
  not_by_programs: ['Only a person can approve, not a program', 'الموافقة للأشخاص فقط وليست للبرامج'],
  approved_stays: [
    'This has been approved. Only somebody who may approve it can delete it',
    'تمت الموافقة على هذا السجل، ولا يحذفه إلا من يحق له الموافقة عليه',
  ],
  in_approval: [
    'This is being approved. Only somebody who may take it back can change what is offered',
    'هذا السجل قيد الموافقة، ولا يغير العرض إلا من يحق له إرجاعه',
  ],
  asked_stay: [
    'Only somebody who approves this can ask fewer approvers',
    'لا يقلل عدد المطلوب موافقتهم إلا أحد المسؤولين عن الموافقة',
  ],
  not_your_turn: ['Another member has to approve before you', 'يجب أن يوافق عضو آخر قبلك'],
  already_approved: ['You have already approved this', 'لقد وافقت على هذا بالفعل'],
  one_approver: [
    'Turn on multiple approvers to name more than one',
    'يرجى تفعيل تعدد الموافقات لاختيار أكثر من مسؤول واحد',
  ],
})
