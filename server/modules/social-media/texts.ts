/*
 * Holds the English and Arabic messages for when Facebook refuses or cannot be reached.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  refused: ['Facebook has refused this: {reason}', 'رفض فيسبوك الطلب: {reason}'],
  unreachable: ['Facebook cannot be reached. Please try again', 'تعذر الوصول إلى فيسبوك. يرجى المحاولة مرة أخرى'],
})
