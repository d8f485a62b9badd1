/*
 * Builds value and label pairs for choices in purchases. The exports are functions, so labels are
 * translated at each call and not once when the module is loaded.
 */
import { purchaseOrderPriorities, purchaseOrderStages, purchasePaymentTypes } from '@contract/purchases'
import { t } from '@/core/i18n'

const optionsOf = (values: readonly string[]) => values.map(value => ({ value, label: t(`shared.${value}`) }))

export const amountOrPercentageOptions = () => [
  { value: false, label: t('shared.amount') },
  { value: true, label: `${t('shared.percentage')} (%)` },
]
export const purchaseOrderStageOptions = () => optionsOf(purchaseOrderStages)
export const purchaseOrderPriorityOptions = () => optionsOf(purchaseOrderPriorities)
export const paymentTypeOptions = () => optionsOf(purchasePaymentTypes)
