import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto'
import { promisify } from 'node:util'
import { oneAtATime } from './workers'

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)

/** Node.js has four threads for what takes long. Hashes may keep two of them; answers are packed in the others. */
const lines = [oneAtATime(), oneAtATime()]
let turn = 0
const inLine = <T>(work: () => Promise<T>) => lines[turn++ % lines.length](work)

/** Each guess costs 32 MB and some tenths of a second. Each hash stores its cost, so the cost can rise later. */
const cost = [2 ** 15, 8, 3]

const keyOf = (password: string, salt: Buffer, [N, r, p]: number[]) =>
  inLine(() => derive(password.normalize('NFKC'), salt, 32, { N, r, p, maxmem: 256 * N * r }))

const stored = (salt: Buffer, key: Buffer) =>
  ['scrypt', ...cost, salt.toString('base64'), key.toString('base64')].join('$')

const nobody = stored(Buffer.alloc(16), Buffer.alloc(32))

export const hashPassword = async (password: string) => {
  const salt = randomBytes(16)
  return stored(salt, await keyOf(password, salt, cost))
}

/** Takes the same time if the user does not exist, so that the time reveals nothing. */
export const passwordMatches = async (password: string, hash?: string | null) => {
  const [, N, r, p, salt, key] = (hash || nobody).split('$')
  const given = await keyOf(password, Buffer.from(salt, 'base64'), [N, r, p].map(Number))
  return Boolean(hash) && timingSafeEqual(given, Buffer.from(key, 'base64'))
}
