import { modelClass } from '@contract/models'
import {
  sfsWidths,
  type SfsAction,
  type SfsAnswers,
  type SfsFormProperty,
  type SfsFormTranslation,
} from '@contract/smart-forms'
import { integer, text } from 'drizzle-orm/pg-core'
import { day, flag, json, list, ref, secret, table, type LocalText } from '../../core/columns'
import { members } from '../team/tables'

/** A field that the form no longer has, or some removed options of a field. */
export interface FormerProperty extends SfsFormProperty {
  answered?: boolean
}

export const forms = table(
  'sfs_forms',
  {
    /** The member who created it. */
    member_id: ref(() => members).notNull(),
    slug: text().notNull(),
    color: text(),
    hide_title: flag(),
    is_enabled: flag(true),
    is_refillable: flag(),
    width: text({ enum: sfsWidths }).notNull().default('centered'),
    video_url: text(),
    use_captcha: flag(),
    properties: list<SfsFormProperty>(),
    /** Removed fields. They are needed to read old answers and to accept late ones. */
    former: list<FormerProperty>(),
    actions: list<SfsAction>(),
    translations: json<Record<keyof LocalText, SfsFormTranslation>>().notNull(),
  },
  { model: modelClass.smartForm, unique: [['slug']], indexes: [['member_id']] },
)

export type FormRow = typeof forms.$inferSelect

/** How often visitors have opened a form. */
export const formViews = table(
  'sfs_form_views',
  { form_id: ref(() => forms, 'cascade').notNull(), day: day().notNull(), total: integer().notNull().default(0) },
  { unique: [['form_id', 'day']] },
)

export const submissions = table(
  'sfs_submissions',
  {
    form_id: ref(() => forms, 'cascade').notNull(),
    data: json<SfsAnswers>().notNull(),
    /** The record for which it was filled in. A record has one submission for each form. */
    reference_type: text(),
    reference_id: integer(),
    /** Shows whether the same browser sends the form again, without revealing who it was. */
    sender: secret(text()),
  },
  {
    model: modelClass.smartFormSubmission,
    unique: [['form_id', 'reference_type', 'reference_id']],
    indexes: [
      ['form_id', 'id'],
      ['form_id', 'created_at'],
      ['form_id', 'sender'],
      ['reference_type', 'reference_id'],
    ],
  },
)
