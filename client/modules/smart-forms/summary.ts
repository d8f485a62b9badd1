import type { SfsAnswer, SfsAnswers, SfsFormProperty } from '@contract/smart-forms'

export interface FieldSummary {
  property: SfsFormProperty
  /** The number of people who have answered. */
  responses: number
  /** Each different answer with its number, in the order in which they first appear. */
  answers: [answer: SfsAnswer, count: number][]
  /** Whether an answer was given more than once. */
  repeats: boolean
}

/** One summary for each field that somebody has answered. */
export const summaryOf = (properties: SfsFormProperty[], rows: { data: SfsAnswers }[]): FieldSummary[] =>
  properties.flatMap(property => {
    const counts = new Map<SfsAnswer, number>()
    for (const { data } of rows)
      if (Object.hasOwn(data, property.id)) {
        const answer = data[property.id]
        counts.set(answer, (counts.get(answer) ?? 0) + 1)
      }
    const answers = [...counts]
    const responses = answers.reduce((sum, [, count]) => sum + count, 0)
    return responses ? [{ property, responses, answers, repeats: answers.some(([, count]) => count > 1) }] : []
  })
