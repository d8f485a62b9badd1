import type { Pagination } from '@/core/crud'

/** Whether a page can be opened: it exists and is not the present one. */
export const mayAsk = (pagination: Pagination | undefined, page: number) =>
  pagination !== undefined && page !== pagination.current_page && page >= 1 && page <= (pagination.last_page ?? 1)
