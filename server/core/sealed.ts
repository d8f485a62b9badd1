import { createCipheriv, createDecipheriv, createHash, createHmac, randomBytes } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { serverSettings } from '../settings'

const keyFromFile = () => {
  const file = join(serverSettings.DATA_DIR, 'secret.key')
  if (!existsSync(file)) {
    mkdirSync(serverSettings.DATA_DIR, { recursive: true })
    // Several processes may start at the same time. They all use the first key file that is complete.
    const own = `${file}.${randomBytes(6).toString('hex')}`
    writeFileSync(own, randomBytes(32).toString('base64'), { mode: 0o600 })
    try {
      linkSync(own, file)
    } catch {
      // Some shared folders do not support links.
      if (!existsSync(file)) renameSync(own, file)
    }
    rmSync(own, { force: true })
  }
  return readFileSync(file, 'utf8')
}

let held: Buffer | undefined
const key = () =>
  (held ??= createHash('sha256')
    .update(serverSettings.SECRET_KEY || keyFromFile())
    .digest())

/**
 * Credentials of outside services must be readable again, so they are encrypted. A copy of the database alone reveals
 * none.
 */
export const seal = (value: unknown) => {
  const iv = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', key(), iv)
  const text = Buffer.concat([cipher.update(JSON.stringify(value)), cipher.final()])
  return Buffer.concat([iv, cipher.getAuthTag(), text]).toString('base64')
}

/** Undefined if the value was sealed with another key. */
export const unseal = (sealed: string): unknown => {
  const bytes = Buffer.from(sealed, 'base64')
  try {
    const decipher = createDecipheriv('aes-256-gcm', key(), bytes.subarray(0, 12)).setAuthTag(bytes.subarray(12, 28))
    return JSON.parse(Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString())
  } catch {
    return null
  }
}

/** Shows whether something is the same as before, without revealing it to somebody who reads the database. */
export const fingerprint = (parts: (string | Uint8Array)[]) =>
  parts.reduce((print, part) => print.update(part), createHmac('sha256', key())).digest('base64')
