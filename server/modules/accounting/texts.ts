/*
 * Holds the messages with which the accounting module explains why a change to accounts, cost
 * centers or journals is refused.
 */
import { defineTexts } from '../../core/texts'

/**
 * Each key has a pair of texts, English first and Arabic second. Swapping the two would show
 * readers the wrong language.
 */
export const texts = defineTexts({
  system_account: [
    'This account is kept by the system and cannot be changed',
    'هذا الحساب يديره النظام ولا يمكن تغييره',
  ],
  account_in_use: [
    'An account that holds accounts or has entries cannot be deleted',
    'لا يمكن حذف حساب يحتوي على حسابات أو له قيود',
  ],
  parent_is_leaf: ['Only a main account can hold accounts', 'لا يمكن إضافة الحسابات إلا تحت حساب رئيسي'],
  own_descendant: ['An account cannot stand under itself', 'لا يمكن وضع الحساب تحت نفسه'],
  center_is_leaf: ['Only a main cost center can hold centers', 'لا يمكن إضافة المراكز إلا تحت مركز تكلفة رئيسي'],
  center_has_centers: ['This cost center holds other centers', 'مركز التكلفة هذا يحتوي على مراكز أخرى'],
  automatic_journal: [
    'An automatic journal entry changes only through its source',
    'لا يمكن تغيير القيد الآلي إلا من خلال مصدره',
  ],
  one_side: ['A line is either a debit or a credit', 'يجب أن يكون السطر إما مدينًا أو دائنًا'],
})
