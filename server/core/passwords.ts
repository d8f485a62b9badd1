import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto'
import { promisify } from 'node:util'
import { westernDigits } from '@contract/values'
import { oneAtATime } from './workers'

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)

/** Node.js has four threads for what takes long. Hashes may keep two of them; answers are packed in the others. */
const lines = [oneAtATime(), oneAtATime()]
let turn = 0
const inLine = <T>(work: () => Promise<T>) => lines[turn++ % lines.length](work)

const strangers: (() => void)[] = []
let servesStranger = false

/**
 * A flood of guesses must not keep members waiting, so only one stranger at a time stands in these lines. The others wait
 * outside, and the last one comes first: whoever floods the server waits for himself.
 */
const amongStrangers = async <T>(work: () => Promise<T>) => {
  if (servesStranger) await new Promise<void>(enter => strangers.push(enter))
  servesStranger = true
  try {
    return await inLine(work)
  } finally {
    const enter = strangers.pop()
    if (enter) enter()
    else servesStranger = false
  }
}

/** Each guess costs 32 MB and some tenths of a second. Each hash stores its cost, so the cost can rise later. */
const cost = [2 ** 15, 8, 3]

const keyOf = (password: string, salt: Buffer, [N, r, p]: number[]) =>
  derive(password.normalize('NFKC'), salt, 32, { N, r, p, maxmem: 256 * N * r })

const stored = (salt: Buffer, key: Buffer) =>
  ['scrypt', ...cost, salt.toString('base64'), key.toString('base64')].join('$')

let common: Promise<Set<string>> | undefined

/** Whether it is one of the passwords that are tried first everywhere. Their list is loaded when it is first needed. */
export const isCommon = async (password: string) => {
  common ??= import('@zxcvbn-ts/language-common').then(({ dictionary }) => new Set(dictionary['passwords-common']))
  return (await common).has(westernDigits(password.normalize('NFKC')).toLowerCase())
}

const nobody = stored(Buffer.alloc(16), Buffer.alloc(32))

export const hashPassword = async (password: string) => {
  const salt = randomBytes(16)
  return stored(salt, await inLine(() => keyOf(password, salt, cost)))
}

/**
 * Takes the same time if the user does not exist, so that the time reveals nothing. A stranger is somebody who logs in
 * from where this user has not lately been.
 */
export const passwordMatches = async (password: string, hash?: string | null, { isStranger = false } = {}) => {
  const [, N, r, p, salt, key] = (hash || nobody).split('$')
  const inTurn = isStranger ? amongStrangers : inLine
  const given = await inTurn(() => keyOf(password, Buffer.from(salt, 'base64'), [N, r, p].map(Number)))
  return Boolean(hash) && timingSafeEqual(given, Buffer.from(key, 'base64'))
}
