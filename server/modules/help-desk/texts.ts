/*
 * Holds the help desk's texts, each in English and Arabic.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  closed: ['This ticket is closed', 'هذه التذكرة مغلقة'],
})

export const fieldNames = defineTexts({
  label_ids: ['Labels', 'المسميات'],
})
