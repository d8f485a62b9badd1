/*
 * Defines what a smart form consists of and what a new one starts with, and offers small helpers
 * around its fields and answers. The toggles change the given field in place, whereas the
 * formatting and the video lookup only read their input and return a result.
 */
import {
  optionLabel,
  type SfsAction,
  type SfsAnswers,
  type SfsFormProperty,
  type SfsFormTranslation,
  type SfsText,
} from '@contract/smart-forms'
import { isTruthy } from '@contract/values'
import { formatDateTime } from '@/core/format'
import { randomId } from '@/core/helpers/random'
import { t, type Locale } from '@/core/i18n'

export interface SfsForm {
  id?: number
  slug: string
  color?: string | null
  hide_title?: boolean
  is_enabled?: boolean
  is_refillable?: boolean
  width: 'centered' | 'full'
  video_url?: string | null
  use_captcha?: boolean
  properties: SfsFormProperty[]
  actions: SfsAction[]
  translations: Record<Locale, SfsFormTranslation>
}

/**
 * Gives a new object on each call, so two fields never share one text.
 */
export const emptySfsText = (): SfsText => ({ ar: '', en: '' })

/**
 * One object, built when the module loads. Writing into it would change the defaults for the next
 * form, and copies of it carry the same field ids.
 */
export const sfsFormDefaults: SfsForm = {
  color: '#3B82F6',
  hide_title: false,
  is_enabled: true,
  is_refillable: false,
  width: 'centered',
  slug: '',
  use_captcha: false,
  actions: [],
  properties: [
    { id: randomId(), label: { en: 'Name', ar: 'الاسم' }, type: 'text', is_required: true },
    { id: randomId(), label: { en: 'Email', ar: 'البريد الالكتروني' }, type: 'email' },
    { id: randomId(), label: { en: 'Message', ar: 'الرسالة' }, type: 'text', multi_lines: true },
  ],
  translations: {
    en: {
      title: 'My Form',
      description: 'My Form description',
      submit: 'Submit',
      refill_text: 'Refill',
      submitted_text: 'Form is successfully submitted!',
      closed_text: 'This form is currently closed/ended.',
      max_submissions_text: 'This form reached the maximum submissions.',
    },
    ar: {
      title: 'نموذجي',
      description: 'وصف نموذجي',
      submit: 'تقديم',
      refill_text: 'إعادة الملئ',
      submitted_text: 'تم تقديم النموذج بنجاح!',
      closed_text: 'النموذج حالياً مغلق/منتهى.',
      max_submissions_text: 'تم تقديم اقصى عدد من النماذج لهذا النموذج.',
    },
  },
}

/** A field is never both hidden and required, since nobody could answer it. */
export const toggleSfsFieldHidden = (field?: SfsFormProperty) => {
  // Clears the requirement in both directions: a required field that is hidden and then shown
  // again is optional.
  if (field) Object.assign(field, { is_required: false, hidden: !field.hidden })
}
export const toggleSfsFieldRequired = (field?: SfsFormProperty) => {
  if (field) Object.assign(field, { is_required: !field.is_required, hidden: false })
}

const nothing = '--'

/** One answer as text. */
export const formatSfsAnswer = (form: Pick<SfsForm, 'properties'>, answers: SfsAnswers, id: string): unknown => {
  // Looks at own keys only, so an id such as constructor doesn't find something inherited.
  const answer = Object.hasOwn(answers, id) ? answers[id] : undefined
  // Covers 0, false, null and empty text as well as a missing answer.
  if (!answer) return nothing
  const property = form.properties.find(field => field.id === id)
  switch (property?.type) {
    case 'select':
      // The answer may name an option that the field doesn't have, which is shown as unknown.
      return optionLabel(property, answer) ?? t('shared.unknown')
    case 'checkbox':
      return t(isTruthy(answer) ? 'shared.yes' : 'shared.no')
    case 'date':
      return formatDateTime(answer as string)
    case 'rating':
      return `${answer}/5`
    // Also reached when no field has this id. The answer is returned as it is and need not be a
    // text.
    default:
      return answer
  }
}

/** The id of a YouTube video, which has eleven characters, from any kind of link to it. */
export const youtubeId = (url?: string | null) => {
  // Without this check the last step would accept a piece of eleven characters from any address.
  if (!url || !/youtu\.?be/.test(url)) return undefined
  const id = '([^#&?]{11})'
  // Tried in this order, and the first pattern that matches decides.
  const links = [`youtu\\.be/${id}`, `\\?v=${id}`, `&v=${id}`, `embed/${id}`, `/v/${id}`]
  const found = links.map(link => new RegExp(link).exec(url)?.[1]).find(Boolean)
  // For other kinds of links, the first piece of exactly eleven characters counts:
  // youtube.com/shorts/abcdefghijk is split at its slashes and dots and gives abcdefghijk.
  return found ?? url.split(/[/&?=#.\s]/).find(piece => piece.length === 11)
}
