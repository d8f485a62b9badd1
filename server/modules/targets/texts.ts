/*
 * Holds the refusal messages and field names for targets, each in English and then Arabic. The two
 * must keep this order, and a placeholder such as `{month}` must stand in both, because
 * `checkTarget` fills it in by name.
 */
import { defineTexts, type Words } from '../../core/texts'

export const texts = defineTexts({
  ends_too_early: ['The end must not come before the start', 'يجب ألا تسبق النهاية البداية'],
  has_target: ['This member already has a target for {month}', 'لهذا العضو هدف مسجل بالفعل لشهر {month}'],
  not_led: ['You can set targets only for members whom you lead', 'لا يمكنك تحديد أهداف إلا للأعضاء الذين تقودهم'],
})

export const fieldNames: Record<string, Words> = {
  call_goal: ['Action Target', 'هدف الإجراءات'],
  call_sales_goal: ['Sales Target', 'هدف المبيعات'],
  call_sales_commission: ['Sales Commission', 'عمولة المبيعات'],
  goal_quantity: ['Target Quantity', 'الكمية المستهدفة'],
  total_calls: ['Actions', 'الإجراءات'],
  collection: ['Collection', 'التحصيل'],
}
