/*
 * Turns one stored answer of a form into what a person reads, by the type of its field. Answers
 * come from the submission's `data` under the field's id, while file names come from its `files`.
 */
import { optionLabel, type SfsFormProperty } from '@contract/smart-forms'
import type { Context } from '../../core/context'
import { asDate } from '../../core/query'
import { record, type Found, type RecordFrom } from '../../core/record'
import { knownLabel } from '../../core/texts'
import { attachedFiles } from '../files/record'
import { submissions } from './tables'

/** The collection of a file is the field for which it was sent. */
export const submissionRecord = record(submissions, { files: attachedFiles(submissions) })

export type StoredSubmission = RecordFrom<typeof submissionRecord>

type Read = Pick<Found<typeof submissionRecord>, 'data' | 'files'>

/** An answer in readable form: labels for values, and names for files. */
export const answerOf = ({ locale }: Pick<Context, 'locale'>, { data, files }: Read, property: SfsFormProperty) => {
  // An id such as `constructor` must not find an inherited member of the object.
  const answer = Object.hasOwn(data, property.id) ? data[property.id] : undefined
  // `0` and `false` pass as answers, so an unticked checkbox reads as no. Files are affected too:
  // without an entry in `data`, their names are not looked up.
  if (answer === undefined || answer === null || answer === '') return undefined
  if (property.type === 'select') return optionLabel(property, answer) ?? answer
  if (property.type === 'checkbox') return knownLabel(locale, answer ? 'yes' : 'no')
  if (property.type === 'date') return asDate(answer)
  if (property.type !== 'files') return answer
  return files
    .filter(({ collection }) => collection === property.id)
    .map(({ name }) => name)
    .join(', ')
}
