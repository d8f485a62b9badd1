import { exactSum, valueCasts } from './values'

/** A rating of oneself, or a review of somebody else. */
export const ratingTypes = ['self', 'review'] as const
export type RatingType = (typeof ratingTypes)[number]

export const mostStars = 5

export const isScore = (score: unknown) =>
  Number.isInteger(score) && (score as number) >= 1 && (score as number) <= mostStars

interface Scored {
  score?: number | null
  weight: number
}

/**
 * The average of the stars by weight, with one decimal. Without weights, the simple average. Null before the first star
 * is given.
 */
export const meanScore = (entries: readonly Scored[]) => {
  const rated = entries.filter(({ score }) => isScore(score))
  if (!rated.length) return undefined
  const isWeighted = rated.some(({ weight }) => weight > 0)
  const weights = rated.map(({ weight }) => (isWeighted ? weight : 1))
  const stars = exactSum(rated.map(({ score }, index) => score! * weights[index]))
  return valueCasts.number(stars / exactSum(weights), 1)
}
