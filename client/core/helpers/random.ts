/** Not `randomUUID`, because browsers offer that only on HTTPS pages. */
export const randomId = (length?: number) =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0'))
    .join('')
    .slice(0, length)
