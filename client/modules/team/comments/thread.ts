import type { Id } from '@/core/crud'

/** Names the thread of a record in addresses and requests. */
export const commentableSignature = (model: string, id: Id) => btoa(`${Number(id)}~~${model}`)

/** An editor that was emptied still holds a paragraph. */
export const hasWords = (html?: string | null) => Boolean(html?.replace(/<[^>]*>|&nbsp;/g, '').trim())
