import type { LocationQuery } from 'vue-router'
import type { AnyRecord } from '@/core/crud'

/**
 * A link from a figure to the report that explains it. The filters of the figure go along, so that both show the same
 * total.
 */
export const explainedBy = (name: string, { answered }: { answered: AnyRecord }, more: AnyRecord = {}) => ({
  name,
  query: { filters: JSON.stringify({ ...answered, ...more }) },
})

/** The filters that such a link has brought. */
export const broughtFilters = ({ filters }: LocationQuery): AnyRecord => {
  try {
    return Object(JSON.parse(String(filters ?? '{}')))
  } catch {
    return {}
  }
}
