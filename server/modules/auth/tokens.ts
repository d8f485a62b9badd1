import { createHash, randomBytes } from 'node:crypto'

/** The client tells a token from a user's id by its form, so a token must never look like a number. */
export const newToken = () => `qv_${randomBytes(32).toString('base64url')}`

export const hashToken = (token: string) => createHash('sha256').update(token).digest('hex')
