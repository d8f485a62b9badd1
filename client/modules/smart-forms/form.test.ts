/*
 * Checks the helpers of smart forms as plain functions, without a server or mounted components:
 * answers as text, the two toggles, prefilled values, video links and the summary. The fields come
 * from one small builder that uses the type as the id, so an answer is keyed by the type of its
 * field.
 */
import { firstAnswers, type SfsFormProperty } from '@contract/smart-forms'
import { expect, test } from 'vitest'
import { loadMessages, switchLocale } from '@/core/i18n'
import { formatSfsAnswer, toggleSfsFieldHidden, toggleSfsFieldRequired, youtubeId } from './form'
import { summaryOf } from './summary'

const field = (type: SfsFormProperty['type'], more: Partial<SfsFormProperty> = {}): SfsFormProperty => ({
  id: type,
  type,
  label: { en: type, ar: type },
  ...more,
})
/**
 * People see Prices, while an answer holds a1.
 */
const selectable = [{ key: 'Prices', value: 'a1' }]

test('answers read as people say them', async () => {
  // Yes, No and Unknown are translated texts, so the messages must be loaded first.
  await loadMessages('en', 'apps')
  switchLocale('en')
  const properties = [field('rating'), field('checkbox'), field('select', { selectable }), field('date'), field('text')]
  // A rating of 0 and an unticked false count as no answer, but the text '0' is truthy in
  // JavaScript and reads as No. The value b2 belongs to no option, and gone to no field, so its
  // answer is shown as it is.
  const shown: [SfsFormProperty['type'] | 'gone', any, unknown][] = [
    ['rating', 3.5, '3.5/5'],
    ['rating', 0, '--'],
    ['checkbox', true, 'Yes'],
    ['checkbox', false, '--'],
    ['checkbox', '0', 'No'],
    ['select', 'a1', 'Prices'],
    ['select', 'b2', 'Unknown'],
    ['date', new Date(2026, 2, 1, 15, 5).toISOString(), '2026/03/01 03:05 PM'],
    ['text', 'Hello', 'Hello'],
    ['gone', 'Hello', 'Hello'],
  ]
  for (const [id, answer, text] of shown) expect(formatSfsAnswer({ properties }, { [id]: answer }, id)).toBe(text)
  expect(formatSfsAnswer({ properties }, {}, 'text')).toBe('--')
})

test('a field is never hidden and required at once', () => {
  // Begins as required, so hiding has to clear that, and requiring it again has to bring the field
  // back into view.
  const hidden = field('text', { is_required: true })
  toggleSfsFieldHidden(hidden)
  expect(hidden).toMatchObject({ hidden: true, is_required: false })
  toggleSfsFieldRequired(hidden)
  expect(hidden).toMatchObject({ hidden: false, is_required: true })
})

test('a prefilled text is the first answer where it fits', () => {
  // With at most nine characters Cairo fits and Alexandria, with ten, does not. A select is
  // prefilled by its label and answers with the value, so Prices gives a1.
  const prefilled = (type: SfsFormProperty['type'], prefill_value: string) =>
    firstAnswers([field(type, { prefill_value, selectable, max_length: 9 })])[type]
  expect(
    (
      [
        ['text', 'Cairo'],
        ['text', 'Alexandria'],
        ['number', '7'],
        ['number', 'many'],
        ['rating', '4.5'],
        ['checkbox', 'true'],
        ['select', 'Prices'],
        ['select', 'Visit'],
        ['files', '12'],
      ] as const
    ).map(([type, text]) => prefilled(type, text)),
  ).toEqual(['Cairo', undefined, 7, undefined, 4.5, true, 'a1', undefined, undefined])
})

test('a video is found in any link to it', () => {
  const links = [
    'youtu.be/abcdefghijk?t=3',
    'www.youtube.com/watch?list=1&v=abcdefghijk',
    'youtube.com/embed/abcdefghijk',
  ]
  for (const link of links) expect(youtubeId(`https://${link}`)).toBe('abcdefghijk')
  // The last link has a piece of eleven characters too, but it doesn't lead to YouTube.
  for (const link of [undefined, '', 'https://example.com/abcdefghijk']) expect(youtubeId(link)).toBeUndefined()
})

test('a summary counts each distinct answer, and leaves out what nobody has answered', () => {
  // Two rows hold the same files, yet only the repeated text counts as a repeat. No row has a
  // date, so the summary has two entries for three fields.
  const rows = [{ text: 'a', files: [1] }, { text: 'b', files: [1] }, { text: 'a' }].map(data => ({ data }))
  const summary = summaryOf([field('text'), field('files'), field('date')], rows as never)
  expect(summary).toMatchObject([
    {
      responses: 3,
      repeats: true,
      answers: [
        ['a', 2],
        ['b', 1],
      ],
    },
    { responses: 2, repeats: false },
  ])
})
