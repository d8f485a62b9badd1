import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { hashPassword, passwordMatches } from '../../core/passwords'
import { company } from '../../testing/suite'
import { sessions, users } from '../auth/tables'
import { hashToken } from '../auth/tokens'

const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

test('a new password needs the former one and ends the sessions of other devices', async () => {
  const { tenant, database, member, visitor } = await company()
  const mona = await member()
  const expires_at = new Date(Date.now() + 3600_000)
  await database.tenant(tenant.id, async db => {
    const password = await hashPassword('correct horse')
    await db.update(users).set({ password }).where(eq(users.id, mona.user_id))
    await db.insert(sessions).values({ user_id: mona.user_id, token_hash: hashToken('phone'), expires_at })
  })
  const change = (oldPassword: string, newPassword: string) =>
    mona.post('account/password', { oldPassword, newPassword })
  const phone = () => visitor.get('auth/user', { authorization: 'Bearer phone' })

  expect((await change('wrong', 'battery staple')).body.errors).toHaveProperty('current_password')
  expect((await change('correct horse', 'short')).body.errors).toHaveProperty('new_password')
  expect((await phone()).status).toBe(200)

  expect((await change('correct horse', 'battery staple')).body).toMatchObject({ status: 'success' })
  expect((await phone()).status).toBe(401)
  expect((await mona.get('auth/user')).status).toBe(200)
  const [user] = await database.tenant(tenant.id, db => db.select().from(users).where(eq(users.id, mona.user_id)))
  expect(await passwordMatches('battery staple', user.password)).toBe(true)

  const guesses = await Promise.all(Array.from({ length: 12 }, () => change('wrong', 'battery staple')))
  expect(guesses.filter(({ status }) => status === 429)).toHaveLength(2)
})

test('a new picture replaces the former one and stays out of the folders', async () => {
  const { owner } = await company()
  const send = (content: BlobPart, name: string) => {
    const form = new FormData()
    form.set('avatar', new File([content], name))
    return owner.post('account/avatar', form)
  }
  const first = (await send(png, 'صورة.png')).body.data
  expect(first).toEqual({ id: expect.any(Number), type: 'image/png', preview: expect.any(String) })
  const second = (await send(png, 'me.png')).body.data
  expect((await owner.get('auth/user')).body.user.avatar).toEqual(second)
  expect((await owner.get(first.preview.replace('/tenancy/', ''))).status).toBe(404)
  expect((await owner.get('modules/common/fm/entries')).body.data).toEqual([])
  expect((await send('<svg onload="alert(1)"/>', 'me.svg')).status).toBe(422)
})
