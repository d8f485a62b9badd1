import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../testing/data'
import { serverSettings } from '../settings'
import { openData } from './data'

test.each([
  ['a slip in the address', 'postgre://suite:secret@host/data', /^DATABASE_URL must be/],
  ['a server that is not there', 'postgres://suite:secret@127.0.0.1:1/data', /^No database server answers there/],
])('%s is told in a sentence without its password, and makes no other database', async (_, address, sentence) => {
  const DATA_DIR = join(temporaryFolder(), 'data')
  Object.assign(serverSettings, { DATABASE_URL: address, DATA_DIR })
  const { message } = await openData().catch(error => error)
  expect(message).toMatch(sentence)
  expect(message).not.toContain('secret')
  expect([DATA_DIR, address].filter(existsSync)).toEqual([])
})

test('a company that is added where no data are tells that it makes a database, and a slip makes none', () => {
  const DATA_DIR = join(temporaryFolder(), 'data')
  const add = (...options: string[]) =>
    spawnSync('node_modules/.bin/tsx', ['scripts/add-company.ts', 'acme', 'dina@acme.example', ...options], {
      env: { ...process.env, DATABASE_URL: '', DATA_DIR },
      encoding: 'utf8',
    })
  expect(add('--apps', 'crn').stderr).toMatch(/no app "crn".* wsm \(Warehouses\)/)
  expect(existsSync(DATA_DIR)).toBe(false)
  expect(add().stdout).toContain(`Making the database in ${join(DATA_DIR, 'database')}`)
  // Each command reads the whole server first, which takes long on a busy machine.
})
