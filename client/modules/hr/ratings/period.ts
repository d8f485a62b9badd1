/*
 * Joins the formatted start and end of a period with a tilde.
 */
import { formatDate } from '@/core/format'

export const periodText = ({ starts_at, ends_at }: { starts_at: string; ends_at: string }) =>
  `${formatDate(starts_at)} ~ ${formatDate(ends_at)}`
