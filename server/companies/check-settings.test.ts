import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { serverSettings } from '../settings'
import { temporaryFolder } from '../testing/data'
import { checkSettings, readPushAccount } from './check-settings'

test.each([
  ['PUBLIC_URL', 'suite.example'],
  ['DEMO_SUBDOMAIN', 'our company'],
  ['OWNER_EMAIL', 'dina'],
])('a slip in %s is told by its name', (name, value) => {
  expect(() => checkSettings(serverSettings)).not.toThrow()
  expect(() => checkSettings({ ...serverSettings, [name]: value })).toThrow(name)
})

test('the key file for push messages is read before anything is made', () => {
  const file = join(temporaryFolder(), 'account.json')
  expect(() => readPushAccount(file)).toThrow(/^PUSH_ACCOUNT must name/)
  writeFileSync(file, '{"project_id":"suite","private_key":"none"}')
  expect(() => readPushAccount(file)).toThrow(/^PUSH_ACCOUNT must name/)
})
