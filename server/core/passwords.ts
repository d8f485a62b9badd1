import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto'
import { promisify } from 'node:util'
import { westernDigits } from '@contract/values'
import { fairTurns } from './turns'

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)

/** Node.js has four threads for what takes long. Hashes may keep two of them; answers are packed in the others. */
const inTurn = fairTurns({ all: 2 })
/** A flood of guesses must not keep members waiting, so all strangers together stand in one of these lines. */
const amongStrangers = fairTurns({ all: 2, latestFirst: true })

/** Each guess costs 32 MB and some tenths of a second. Each hash stores its cost, so the cost can rise later. */
const cost = [2 ** 15, 8, 3]

/** The same letters can be typed in several ways. Working that out takes long for a long text. */
const uniform = (password: string) => password.slice(0, 1000).normalize('NFKC')

const keyOf = (password: string, salt: Buffer, [N, r, p]: number[]) =>
  derive(uniform(password), salt, 32, { N, r, p, maxmem: 256 * N * r })

const stored = (salt: Buffer, key: Buffer) =>
  ['scrypt', ...cost, salt.toString('base64'), key.toString('base64')].join('$')

let common: Promise<Set<string>> | undefined

/** Whether it is one of the passwords that are tried first everywhere. Their list is loaded when it is first needed. */
export const isCommon = async (password: string) => {
  common ??= import('@zxcvbn-ts/language-common').then(({ dictionary }) => new Set(dictionary['passwords-common']))
  return (await common).has(westernDigits(uniform(password)).toLowerCase())
}

const nobody = stored(Buffer.alloc(16), Buffer.alloc(32))

export const hashPassword = async (password: string) => {
  const salt = randomBytes(16)
  return stored(salt, await inTurn('new', () => keyOf(password, salt, cost)))
}

interface Guess {
  /** Whose password it should be, and who asks. Who does so again and again waits for himself. */
  from?: string
  /** He logs in from where this user has not lately been. */
  isStranger?: boolean
}

/** Takes the same time if the user does not exist, so that the time reveals nothing. */
export const passwordMatches = async (
  password: string,
  hash?: string | null,
  { from = '', isStranger = false }: Guess = {},
) => {
  const [, N, r, p, salt, key] = (hash || nobody).split('$')
  const derived = () => keyOf(password, Buffer.from(salt, 'base64'), [N, r, p].map(Number))
  const given = await (isStranger ? amongStrangers(from, () => inTurn('strangers', derived)) : inTurn(from, derived))
  return Boolean(hash) && timingSafeEqual(given, Buffer.from(key, 'base64'))
}
