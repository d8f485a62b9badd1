import type { Id } from '@/core/crud'

/** The id of a record's thread in addresses and requests. */
export const commentableSignature = (model: string, id: Id) => btoa(`${Number(id)}~~${model}`)

/** An emptied editor still holds an empty paragraph. */
export const hasWords = (html?: string | null) => Boolean(html?.replace(/<[^>]*>?|&nbsp;/g, '').trim())
