/*
 * Serves the lists that ratings draw on, namely skills, KRAs and questions, and defines the base
 * path and length check that the order endpoints share.
 */
import { record, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { changedWith, hrPath } from '../people'
import { kras, ratingQuestions, skills } from './tables'

/**
 * Skills are served directly under `hrPath`, beside this path and not below it.
 */
export const ratingsPath = `${hrPath}/ratings`

export const skillRecord = record(skills)
export const kraRecord = record(kras)
const questionRecord = record(ratingQuestions)

export type HrSkill = RecordFrom<typeof skillRecord>
export type HrKra = RecordFrom<typeof kraRecord>
export type HrRatingQuestion = RecordFrom<typeof questionRecord>

/** Checks that each field is not longer than its limit. */
export const faultsOfLength = (values: object, longest: Record<string, number>): FieldErrors =>
  Object.fromEntries(
    Object.entries(longest)
      .filter(([name, length]) => ((values as Record<string, string | null>)[name]?.length ?? 0) > length)
      .map(([name]) => [name, 'too_long' as const]),
  )

export default [
  ...resource(`${hrPath}/skills`, skillRecord, {
    fields: ['name', 'levels', 'description'],
    search: ['name'],
    rights: changedWith('hr_view_jobs'),
  }),
  ...resource(`${ratingsPath}/kras`, kraRecord, {
    fields: ['name', 'description'],
    search: ['name'],
    rights: changedWith('admin'),
    // A name of 56 characters passes, one of 57 gives `{ name: 'too_long' }`. Absent or null
    // fields count as length 0, so an update that sends only some fields passes too.
    check: (_context, values) => faultsOfLength(values, { name: 56, description: 190 }),
  }),
  ...resource(`${ratingsPath}/questions`, questionRecord, {
    fields: ['content', 'description', 'show_in_self', 'show_in_review'],
    search: ['content'],
    rights: changedWith('admin'),
    check: (_context, values) => faultsOfLength(values, { content: 56, description: 190 }),
  }),
]
