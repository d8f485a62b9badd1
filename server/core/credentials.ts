/**
 * With which an outside program logs in. Its identity, such as `3@demo.example.com`, takes the place of the user name, and its
 * private key that of the password.
 */
export const readCredentials = (header: string) => {
  if (!header.startsWith('Basic ')) return
  const [, id, key] = /^(\d{1,9})(?:@[^:]*)?:(.+)$/.exec(Buffer.from(header.slice(6), 'base64').toString()) ?? []
  return id ? { id: Number(id), key } : undefined
}
