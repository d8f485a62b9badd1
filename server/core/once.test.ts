/*
 * Sends requests again under the same `idempotency-key` and counts what is stored. A repetition
 * must get the first answer, and other contents under the key must get 409. The tests also cover
 * what ends this memory: a deleted record, another caller, or more than a day.
 */
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { company } from '../testing/suite'
import { rowsOf } from './database'

const areas = 'modules/common/resources/areas'
const users = 'modules/common/resources/users'
const area = { name: 'Maadi', country_code: 'EG' }
const key = { 'idempotency-key': 'b1d2' }

test('what is sent again with its key is stored once, and a correction is not taken for saved', async () => {
  const { tenant, database, owner, member } = await company()
  // A refused form must not use up its key. Work that throws never reaches the insert into
  // `given_answers`, so the corrected form below passes with the same key.
  expect((await owner.post(areas, { ...area, name: '' }, key)).status).toBe(422)
  // All four arrive together. `takeTurns` lets one do the work, and the others then find its
  // answer.
  const answers = await Promise.all(Array.from({ length: 4 }, () => owner.post(areas, area, key)))
  expect(answers[0]).toMatchObject({ status: 200, body: { data: { name: { en: 'Maadi' } } } })
  for (const answer of answers) expect(answer).toEqual(answers[0])
  expect((await owner.post(areas, { ...area, country_code: 'SA' }, key)).status).toBe(409)
  expect((await owner.get(areas)).body.total).toBe(1)

  // What was deleted since is stored anew, and then again only once.
  const former = answers[0].body.data.id
  await owner.delete(`${areas}/${former}`)
  const anew = await owner.post(areas, area, key)
  expect(anew.body.data.id).not.toBe(former)
  expect(await owner.post(areas, area, key)).toEqual(anew)

  // A key counts only for this caller, and for one day.
  const mona = await member({ keys: ['common_update_customers'] })
  expect((await mona.post(areas, area, key)).status).toBe(200)
  expect((await owner.get(areas)).body.total).toBe(2)
  // One hour past the limit. The old row is still there, so the next answer has to replace it.
  await database.tenant(tenant.id, db =>
    db.execute(sql`update given_answers set created_at = now() - interval '25 hours'`),
  )
  expect((await owner.post(areas, area, key)).status).toBe(200)
  expect((await owner.get(areas)).body.total).toBe(3)
})

test('the keys of strangers are remembered only for what is stored', async () => {
  const { tenant, database, visitor } = await company()
  for (const path of ['auth/logout', 'auth/captcha', 'client-logs'])
    expect((await visitor.post(path, {}, key)).status).toBe(200)
  expect(await database.tenant(tenant.id, db => rowsOf(db, sql`select from given_answers`))).toEqual([])
})

test('an endpoint that hashes or stores files first keeps to it as well', async () => {
  const { owner } = await company()
  const account = { first_name: 'Nour', last_name: 'Samir', email: 'nour@demo.example', password: 'long enough' }
  const first = await owner.post(users, account, key)
  expect(first.status).toBe(200)
  expect(await owner.post(users, account, key)).toEqual(first)
  expect((await owner.post(users, { ...account, password: 'other than that' }, key)).status).toBe(409)
})
