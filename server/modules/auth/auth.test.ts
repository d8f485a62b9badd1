/*
 * Tests the login and what surrounds it by sending requests to a company made for each test:
 * sessions, captchas, limits on attempts, second factor, reset links and handed-over links. Most
 * tests start from withPassword, whose helpers solve a captcha, log in, ask whose session a token
 * opens and read the newest mail. Where a request would be too slow or could not produce the
 * state, a test writes attempts and dates straight into the tables or calls the functions behind
 * the routes.
 */
import { desc, eq, like } from 'drizzle-orm'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Context } from '../../core/context'
import { drivers, outbox } from '../../core/outbox'
import { hashPassword } from '../../core/passwords'
import { provider } from '../../testing/outbox'
import { company, suite } from '../../testing/suite'
import { countAttempt } from './attempts'
import { transferLink } from './codes'
import { loginAddresses, loginAttempts, users } from './tables'

const password = 'correct horse'
/**
 * A promise, so that the password is hashed once for the whole file. Each withPassword awaits the
 * same result.
 */
const hash = hashPassword(password)

/** A company with a member who has a password, and a browser that solves a captcha for each attempt. */
const withPassword = async () => {
  const { tenant, database, member, owner, visitor } = await company()
  const mona = await member()
  const stored = { password: await hash }
  await database.tenant(tenant.id, db => db.update(users).set(stored).where(eq(users.id, mona.user_id)))

  // A captcha works only once, so each attempt fetches its own.
  const attempt = async (path: string, body: object) => {
    const recaptcha = (await visitor.post('auth/captcha')).body.token
    return visitor.post(`auth/${path}`, { ...body, recaptcha })
  }
  const login = (given = password, email = mona.email) => attempt('login', { email, password: given })
  // Undefined if the token opens no session.
  const userOf = async (token: string) =>
    (await visitor.get('auth/user', { authorization: `Bearer ${token}` })).body.user?.id
  const lastMail = async () =>
    (await database.tenant(tenant.id, db => db.select().from(outbox).orderBy(desc(outbox.id)).limit(1)))[0]
  return { tenant, database, owner, visitor, mona, attempt, login, userOf, lastMail }
}

test('the right password opens a session until it is ended', async () => {
  const { login, userOf, visitor, mona } = await withPassword()
  const { body: token } = await login()
  // With a second factor the login answers with the user's id instead of a token. A text that is
  // no number shows that the session is already open.
  expect(Number(token)).toBeNaN()
  expect(await userOf(token)).toBe(mona.user_id)
  await visitor.post('auth/logout', {}, { authorization: `Bearer ${token}` })
  expect(await userOf(token)).toBeUndefined()
})

test('a wrong password and an unknown address get the same answer, and a used captcha none', async () => {
  const { login, visitor, mona } = await withPassword()
  const [wrong, unknown] = [await login('wrong'), await login(password, 'nobody@example.com')]
  expect(wrong.status).toBe(422)
  // Compares the whole responses, since any difference would tell a visitor which addresses have
  // an account.
  expect(unknown).toEqual(wrong)

  const recaptcha = (await visitor.post('auth/captcha')).body.token
  const body = { email: mona.email, password, recaptcha }
  expect((await visitor.post('auth/login', body)).status).toBe(200)
  // The first login has deleted the captcha's code, so the same body fails although its password
  // is right.
  expect((await visitor.post('auth/login', body)).body.message).toContain('robot')
  const phone = { ...body, recaptcha: undefined }
  expect((await visitor.post('auth/login', phone, { 'mobile-session': 'true' })).status).toBe(200)
})

test('the log tells of each login in one line, without the password, but not of those above the limits', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const { login, mona } = await withPassword()
  await login()
  await login('wrong')
  // U+0085 is a line break and U+001B starts a terminal sequence. Printed as they are, they could
  // forge a line of the log or clear the screen, so question marks are expected in their place.
  await login('wrong', 'x\u0085Logged\u001b[2J@example.com')
  for (let guess = 0; guess < 12; guess++) await login('wrong', 'nobody@example.com')
  const lines = log.mock.calls.map(([line]) => line)
  expect(lines.slice(0, 3)).toEqual([
    `Logged in: ${mona.email} from local`,
    `Wrong password: ${mona.email} from local`,
    'Wrong password: x?logged?[2j@example.com from local',
  ])
  // Three lines from the logins above and ten from the guesses: of the twelve, the last two exceed
  // the limit and leave no line.
  expect(lines).toHaveLength(13)
})

test('guessing ends after ten attempts, also for the right password, but only for that account', async () => {
  const { login, owner } = await withPassword()
  // Sent at the same time on purpose. The attempts take turns in countAttempt, so exactly ten are
  // counted and two refused, in whatever order they arrive.
  const guesses = await Promise.all(Array.from({ length: 12 }, () => login('wrong')))
  expect(guesses.filter(({ status }) => status === 429)).toHaveLength(2)
  expect((await login()).status).toBe(429)
  // The owner's account has no failures yet, and the address is still far below its limit of 50.
  expect((await login('wrong', owner.email)).status).toBe(422)
})

test('guesses from one address do not lock the account at another', async () => {
  const { tenant, database } = await company()
  // The cast context holds just the fields that counting needs, so the test can choose the
  // address.
  const from = (address: string) => countAttempt({ tenant, database, address } as Context, 'login owner')
  for (let guess = 0; guess < 10; guess++) await from('203.0.113.7')
  await expect(from('203.0.113.7')).rejects.toMatchObject({ status: 429 })
  // From here the pair of account and address starts at zero, while the account as a whole stands
  // at 10 of 200.
  await from('198.51.100.1')
  // Ten different IPv6 addresses of one network share one count, so an eleventh that was never
  // used before is refused. Otherwise a visitor could change his address for every guess.
  for (let guess = 0; guess < 10; guess++) await from(`2001:db8::${guess}`)
  await expect(from('2001:db8::ffff')).rejects.toMatchObject({ status: 429 })
})

test('the failures of others lock nobody out where he has lately logged in', async () => {
  const { tenant, database, login, owner } = await withPassword()
  expect((await login()).status).toBe(200)
  await database.tenant(tenant.id, async db => {
    const [{ address }] = await db.select().from(loginAddresses)
    // Fills the address up to its limit of 50 with failures for fifty other subjects, none of
    // which belongs to a real account.
    await db
      .insert(loginAttempts)
      .values(Array.from({ length: 50 }, (_, index) => ({ subject: `login somebody ${index}`, address })))
  })
  // Mona has logged in from here, so the total of the address does not concern her. The owner has
  // not, and is refused even with the right password.
  expect([(await login()).status, (await login(password, owner.email)).status]).toEqual([200, 429])
  // The limit of ten for one account at one address holds for acquaintances too.
  for (let guess = 0; guess < 10; guess++) await login('wrong')
  expect((await login()).status).toBe(429)

  await database.tenant(tenant.id, async db => {
    // Removes only the attempts whose subject contains an @, which are those of real logins. The
    // fifty of "login somebody" stay, so the address is still full.
    await db.delete(loginAttempts).where(like(loginAttempts.subject, 'login %@%'))
    // After 31 days the acquaintance, which lasts 30, has ended. The usual limits apply again and
    // the full address refuses her.
    await db.update(loginAddresses).set({ last_used_at: new Date(Date.now() - 31 * 86_400_000) })
  })
  expect((await login()).status).toBe(429)
})

test('a form without a login takes a solved captcha, also of a phone, and an office that sends many can still log in', async () => {
  const { tenant, database, visitor, owner, login } = await withPassword()
  const path = 'modules/invoices/paper-requests'
  // The header that spares the phone app a captcha at login does not help here. Somebody who is
  // logged in, like the owner below, needs none.
  expect((await visitor.post(path, { client: 'Nour' }, { 'mobile-session': 'true' })).status).toBe(422)
  expect((await owner.post(path, { client: 'Nour' })).body.data[0]).toBe('Nour')
  const send = async () => {
    const recaptcha = (await visitor.post('auth/captcha')).body.token
    // The key is the same for every call, so a repeated form gets the first answer again, although
    // its captcha is new.
    return visitor.post(path, { client: 'Nour', recaptcha }, { 'idempotency-key': 'n1' })
  }
  const first = await send()
  expect([first.status, await send()]).toEqual([200, first])

  await database.tenant(tenant.id, async db => {
    const [{ subject, address }] = await db.select().from(loginAttempts)
    // Copies the entry of an earlier visit 98 times, which together with those already counted
    // reaches the limit of 100.
    await db.insert(loginAttempts).values(Array.from({ length: 98 }, () => ({ subject, address })))
  })
  expect((await send()).status).toBe(429)
  // Visits are left out when the attempts of an address are counted, so the login is still open.
  expect((await login()).status).toBe(200)
})

test('the login code works only after the password, for few tries and once', async () => {
  const bodies: string[] = []
  drivers.mail = async ({ body }) => bodies.push(body)
  // Runs after a failure as well. A driver left behind would take the mails of the following
  // tests.
  onTestFinished(() => void delete drivers.mail)
  const { login, attempt, visitor, owner, mona, userOf, lastMail } = await withPassword()
  await owner.post('modules/settings', { group: 'security', key: 'two_fa_disabled', value: false })
  const enter = (code: string) => attempt('login2fa', { user_id: mona.user_id, code })
  // Names another browser than the one in which the password was entered.
  const stranger = (code: string) =>
    visitor.post('auth/login2fa', { user_id: mona.user_id, code }, { 'client-browser': 'another' })
  const mailedCode = async () => {
    // The stored body is emptied once the mail has left, so the code can be read only from what
    // the driver received. Waiting for sent_at makes sure that the newest body belongs to this
    // login.
    await vi.waitFor(async () => expect(await lastMail()).toMatchObject({ sent_at: expect.any(Date), body: '' }))
    return /\d{6}/.exec(bodies.at(-1)!)![0]
  }

  expect((await enter('123456')).status).toBe(422)
  expect((await login()).body).toBe(mona.user_id)
  const first = await mailedCode()
  // A random code may itself be 000000, so the wrong one has to differ from it.
  const wrong = first === '000000' ? '000001' : '000000'
  for (let tries = 0; tries < 5; tries++) expect((await enter(wrong)).status).toBe(422)
  // Five wrong tries have used up the code, so even the right one finds nothing that is still
  // awaited.
  expect((await enter(first)).status).toBe(422)

  await login()
  const second = await mailedCode()
  // Six tries are more than a code allows. Had they counted, the right browser would fail in the
  // next step.
  for (let tries = 0; tries < 6; tries++) expect((await stranger(second)).status).toBe(422)
  expect(await userOf((await enter(second)).body)).toBe(mona.user_id)
  expect((await enter(second)).status).toBe(422)
})

test('a reset link is mailed to its owner alone, works once and ends the sessions', async () => {
  const { attempt, login, userOf, lastMail, mona } = await withPassword()
  const unknown = await attempt('password-restore', { email: 'nobody@example.com' })
  // The missing mail is the only difference between an unknown and a known address, as the next
  // comparison shows.
  expect(await lastMail()).toBeUndefined()
  expect(await attempt('password-restore', { email: mona.email })).toEqual(unknown)
  const mail = await lastMail()
  expect(mail.to).toBe(mona.email)
  const token = /password-reset\/([\w-]+)/.exec(mail.body)![1]

  // A refused password must not use up the link, because the same token has to work right after.
  for (const password of ['short', '12345678'])
    expect((await attempt('password-reset', { token, password })).body.errors).toHaveProperty('password')
  expect((await attempt('password-reset', { token, password: 'a new password' })).status).toBe(200)
  // This session was opened before the reset. Whoever knew the old password must not stay logged
  // in.
  expect(await userOf(mona.token)).toBeUndefined()
  expect((await login()).status).toBe(422)
  expect((await login('a new password')).status).toBe(200)
  expect((await attempt('password-reset', { token, password: 'another password' })).status).toBe(422)
})

test('whoever has five links for a new password gets no further mail, and those that could not leave do not count', async () => {
  const here = await withPassword()
  const ask = (times: number) =>
    Promise.all(Array.from({ length: times }, () => here.attempt('password-restore', { email: here.mona.email })))
  await ask(1)
  const refused = provider(here, 'mail', here.mona.email)
  await ask(2)
  await refused()
  const mails = provider(here, 'mail')
  // Asks at once for more links than the limit allows. The refused mails must not take up places
  // among the five.
  await ask(7)
  expect(await mails()).toHaveLength(5)
})

test('a reset link begins where it was asked for, but never at an address that is only claimed', async () => {
  const { tenant, visitor, lastMail, mona, owner: colleague } = await withPassword()
  const { app } = await suite()
  // Stands in for the connection of a real server, with the IPv4 address in the mapped form that
  // an IPv6 socket reports.
  const arrived = { incoming: { socket: { localAddress: '::ffff:192.0.2.7', localPort: 4000 } } }
  const linkFor = async (origin: string) => {
    const recaptcha = (await visitor.post('auth/captcha')).body.token
    const authorization = `Bearer ${colleague.token}`
    const headers = { 'tenant-key': tenant.public_key, 'content-type': 'application/json', authorization }
    const body = JSON.stringify({ email: mona.email, recaptcha })
    await app.request(`${origin}/tenancy/auth/password-restore`, { method: 'POST', headers, body }, arrived)
    return /(http[^"]*)\/auth\/password-reset/.exec((await lastMail()).body)![1]
  }
  expect(await linkFor('http://192.0.2.7:4000')).toBe('http://192.0.2.7:4000')
  // Once the port and once the host differ from where the connection arrived. Both times the link
  // falls back to the configured address, so a claimed one cannot lead the token elsewhere.
  for (const claimed of ['http://192.0.2.7:4001', 'http://thief.example:4000'])
    expect(await linkFor(claimed)).toMatch(/^http:\/\/localhost:/)
})

test('a handed-over link becomes one session of its own', async () => {
  const { tenant, database, visitor, mona, userOf } = await withPassword()
  const link = await database.tenant(tenant.id, db => transferLink({ db, tenant } as Context, { id: mona.user_id }))
  const handedOver = new URL(link).searchParams.get('__auth_token')!
  const lookUp = () => visitor.get(`central/tenants/${tenant.subdomain}`, { authorization: `Bearer ${handedOver}` })

  // The token of the link is no session in itself; it has to be exchanged first.
  expect(await userOf(handedOver)).toBeUndefined()
  const { body } = await lookUp()
  expect(body).toMatchObject({ user: { id: mona.user_id }, member: { id: mona.id } })
  expect(await userOf(body.session_token)).toBe(mona.user_id)
  // The first look-up has used up the token, so a second one with the same link names no user.
  expect((await lookUp()).body.user).toBeUndefined()
})
