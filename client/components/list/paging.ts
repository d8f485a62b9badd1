import type { Pagination } from '@/core/crud'

/** Whether a page can be gone to: it exists and is not the one shown. */
export const mayAsk = (pagination: Pagination | undefined, page: number) =>
  pagination !== undefined && page !== pagination.current_page && page >= 1 && page <= (pagination.last_page ?? 1)
