/*
 * Holds the messages with which the forms refuse a request, and the name of a form setting for use
 * in such messages, in English and Arabic.
 */
import arabic from '../../../client/locales/ar/sfs.json'
import english from '../../../client/locales/en/sfs.json'
import { defineTexts } from '../../core/texts'

/**
 * English comes first in each pair. A placeholder such as {name} must appear in both languages.
 */
export const texts = defineTexts({
  unavailable: [english.form_unavailable, arabic.form_unavailable],
  sent_already: [english.submission_limit_exceeded, arabic.submission_limit_exceeded],
  no_fields: ['A form needs at least one field', 'يحتاج النموذج إلى حقل واحد على الأقل'],
  no_text: ['A form needs all its texts in both languages', 'يحتاج النموذج إلى جميع نصوصه باللغتين'],
  required: ['{name} is required', 'حقل {name} مطلوب'],
  wrong: ['{name} is not valid', 'قيمة حقل {name} غير صحيحة'],
  too_long: ['{name} is too long', 'قيمة حقل {name} طويلة جدًا'],
})

export const fieldNames = defineTexts({
  video_url: [english.video_url, arabic.video_url],
})
