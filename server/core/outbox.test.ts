import { eq, sql } from 'drizzle-orm'
import { chmodSync, readdirSync, statSync } from 'node:fs'
import { createServer } from 'node:http'
import { createServer as createSocketServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { join } from 'node:path'
import { createServer as createSecureServer } from 'node:tls'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { serverSettings } from '../settings'
import { temporaryFolder } from '../testing/data'
import { inRequest } from '../testing/request'
import { company } from '../testing/suite'
import { ReceiverAway, Refused } from './carrier'
import type { Context } from './context'
import { mailFolder } from './mail/folder'
import { sendBySmtp } from './mail/smtp'
import { callHost } from './outbound'
import { deliveryStatus, drivers, outbox, sendAll, sendMail, sendText, tenantCarriers } from './outbox'
import { pauseQueues, resumeQueues } from './queue'

/**
 * Messages leave after the request has been answered, so an expectation may fail at first. It is
 * repeated every 50 ms until it holds or the time of `waitFor` is over.
 */
const soon = (expectation: () => Promise<unknown>) => vi.waitFor(expectation, { interval: 50 })

const servers: Server[] = []
afterEach(() => {
  serverSettings.PRIVATE_HOSTS = ''
  // `splice(0)` empties the list while it hands out the servers, so the next test does not close
  // them a second time.
  for (const server of servers.splice(0)) server.close()
})

const listen = async (server: Server) => {
  servers.push(server)
  // Port 0 lets the system choose a free one. It is known only once the server listens, so
  // `address()` has to wait for this.
  await new Promise<void>(ready => server.listen(0, '127.0.0.1', ready))
  return (server.address() as AddressInfo).port
}

const pem = (kind: string, content: string) => `-----BEGIN ${kind}-----\n${content}\n-----END ${kind}-----\n`

/** A certificate that a mail server has made for itself. */
const ownCertificate = {
  key: pem(
    'PRIVATE KEY',
    'MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgD5+XwBNyVDnLYaL1aZzpK/uc7tT/Gp67YnASoPbp8BGhRANCAAR6xmW+XjPGDsPDRZS6NpxdsDTg7Z0vNAybd5MYQuTtaV4/7ehAxQRn4IecGxkQP+J1yXOf794N40xuF8lVd+Fb',
  ),
  cert: pem(
    'CERTIFICATE',
    'MIIBczCCARmgAwIBAgIUEGCc6byA3hmfbkJ5cNWIwlHBs4EwCgYIKoZIzj0EAwIwDzENMAsGA1UEAwwEbWFpbDAeFw0yNjEyMzExMjQ0MjhaFw0zNjEyMjgxMjQ0MjhaMA8xDTALBgNVBAMMBG1haWwwWTATBgcqhkjOPQIBBggqhkjOPQMBBwNCAAR6xmW+XjPGDsPDRZS6NpxdsDTg7Z0vNAybd5MYQuTtaV4/7ehAxQRn4IecGxkQP+J1yXOf794N40xuF8lVd+Fbo1MwUTAdBgNVHQ4EFgQUdrhthuh5SqRZ0TIsgQZ3Sa1+nLwwHwYDVR0jBBgwFoAUdrhthuh5SqRZ0TIsgQZ3Sa1+nLwwDwYDVR0TAQH/BAUwAwEB/zAKBggqhkjOPQQDAgNIADBFAiBI4Q2a0Bu/LW1WVV1fmk+DEFeC12KF2cTHVoSJVGAWPQIhALE61rv4Kx5/AWYWe3q27Ya18zUnFecgHs5jgFtjBzM8',
  ),
}

/** A mail server that accepts every mail, but for these `answers` to whole commands, and the commands it has received. */
const mailServer = async (
  answers: Record<string, string> = {},
  open: (listener: (socket: Socket) => void) => Server = createSocketServer,
) => {
  const lines: string[] = []
  // Offers a login but no STARTTLS. Unencrypted mails get through only because `sendBySmtp` does
  // not insist on encryption for a host in its own network.
  const usual: Record<string, string> = { EHLO: '250-mail\r\n250 AUTH PLAIN', AUTH: '235 ok', DATA: '354 go on' }
  const port = await listen(
    open(socket => {
      let inMail = false
      socket.write('220 mail\r\n')
      socket.on('data', data => {
        // The last piece is what follows the final line break. Dropping it relies on each chunk
        // ending with a whole line.
        for (const line of String(data).split('\r\n').slice(0, -1)) {
          lines.push(line)
          // Between DATA and the single dot the lines are contents. They are noted but get no
          // answer, since the client expects one only after the dot.
          if (inMail && line !== '.') continue
          inMail = line === 'DATA'
          const [word] = line.split(' ')
          // A whole command goes before its first word, so one receiver can be refused while the
          // others pass. `answers` is read anew for each command, which lets a test change the
          // server's mind between two mails.
          socket.write(`${answers[line] ?? answers[word] ?? usual[word] ?? '250 ok'}\r\n`)
        }
      })
    }),
  )
  return { port, lines }
}

/** A provider's web interface that gives these answers one after the other. */
const webProvider = async (...statuses: number[]) => {
  const requests: { url: string; authorization?: string; body: Record<string, string> }[] = []
  const port = await listen(
    createServer(async (request, response) => {
      let body = ''
      for await (const part of request) body += part
      const { url = '', headers } = request
      requests.push({ url, authorization: headers.authorization, body: Object.fromEntries(new URLSearchParams(body)) })
      // When the given statuses are used up, everything is answered with 200.
      response.writeHead(statuses.shift() ?? 200).end('answer')
    }),
  )
  return { address: `http://127.0.0.1:${port}`, requests }
}

const withProvider = async (settings: Record<string, unknown>) => {
  const at = await company()
  for (const [key, value] of Object.entries(settings))
    await at.owner.post('modules/settings', {
      group: 'third_party',
      key,
      value: typeof value === 'string' ? value : JSON.stringify(value),
    })
  // Binds the company, so that the helpers below read and change rows as this tenant and without a
  // request.
  const inTenant = at.database.tenant.bind(null, at.tenant.id) as <T>(work: (db: any) => Promise<T>) => Promise<T>
  return {
    ...at,
    mail: () =>
      inRequest(at, context => sendMail(context, { to: 'mona@example.com', subject: 'أهلا', html: '<b>Hi</b>' })),
    text: () => inRequest(at, context => sendText(context, 'sms', '+201000002000', 'Hi')),
    // Takes the first row that comes, without an order, so it suits tests that send a single
    // message.
    last: () => inTenant(async db => (await db.select().from(outbox))[0] as typeof outbox.$inferSelect),
    makeDue: (id: number) =>
      inTenant(db =>
        db
          .update(outbox)
          .set({ due_at: new Date(0) })
          .where(eq(outbox.id, id)),
      ),
    rows: () => inTenant(db => db.select().from(outbox).orderBy(outbox.id)) as Promise<(typeof outbox.$inferSelect)[]>,
    /** Tries all that has not left for the nth time. */
    tryAgain: async (nth: number) => {
      // Changes all rows of the company. The count is set one lower because the try itself adds
      // one: for the 5th try it is 4. `error` is cleared so that a test cannot take the old
      // failure for the new one.
      await inTenant(db => db.update(outbox).set({ due_at: new Date(0), attempts: nth - 1, error: null }))
      await resumeQueues(at.database, 0)
    },
  }
}

test('a mail leaves by the mail server of the company, from its own address', async () => {
  serverSettings.PRIVATE_HOSTS = 'localhost'
  const { port, lines } = await mailServer()
  const account = {
    host: 'localhost',
    port: String(port),
    encryption: 'tls',
    username: 'info@nile.example',
    password: 'p',
  }
  const { mail, last, owner } = await withProvider({ mail_driver: 'smtp', mail_smtp_integration: account })
  await mail()
  await soon(async () => expect(await last()).toMatchObject({ sent_at: expect.any(Date), body: '' }))
  // The PLAIN login is one text in base64, with a zero byte before the user and another before the
  // password.
  expect(lines).toContain(`AUTH PLAIN ${Buffer.from('\0info@nile.example\0p').toString('base64')}`)
  expect(lines).toContain('RCPT TO:<mona@example.com>')
  // The account names no sender of its own, so the user name, which is an address here, is the
  // sender. Replies go to the owner instead.
  expect(lines).toContain('From: Quorvantis <info@nile.example>')
  expect(lines).toContain(`Reply-To: ${owner.email}`)
  expect(lines).toContain('<b>Hi</b>')
})

const hi = { from: { name: 'Nile', address: 'info@nile.example' }, to: 'mona@example.com', subject: 'Hi', html: 'Hi' }

test('a mail server in the own network may have a certificate of its own', async () => {
  serverSettings.PRIVATE_HOSTS = 'localhost'
  const { port, lines } = await mailServer({}, listener => createSecureServer(ownCertificate, listener))
  await sendBySmtp({ host: 'localhost', port, secure: true }, hi)
  expect(lines).toContain('RCPT TO:<mona@example.com>')
})

test('a mail that one of its receivers does not get has failed, and the others get no second one', async () => {
  serverSettings.PRIVATE_HOSTS = 'localhost'
  const { port, lines } = await mailServer({ 'RCPT TO:<gone@example.com>': '450 away' })
  const sent = sendBySmtp({ host: 'localhost', port }, { ...hi, to: 'mona@example.com, gone@example.com' })
  // 450 alone would mean a later try. But the mail has already gone to Mona, and a second try
  // would reach her again, so the failure is final and names the receiver who was left out.
  await expect(sent).rejects.toThrow(Refused)
  await expect(sent).rejects.toThrow('gone@example.com')
  expect(lines).toContain('Hi')
})

// `rejected` and the wording decide. A 5xx to RCPT is final unless it is 530, carries a code such
// as 5.7.1, 5.1.8 or 5.4.5, or speaks of relaying or the sender; below 500 the receiver is only
// away. Refusals of MAIL and of the contents come without `rejected`, so they stay plain errors.
// The "relay recipient table" is the exception to the word "relay".
test.each([
  ['RCPT', '550 5.1.1 <mona@senders.example>: User unknown', Refused],
  ['RCPT', '550 5.1.1 User unknown in relay recipient table', Refused],
  ['RCPT', '452 Mailbox full', ReceiverAway],
  ['MAIL', '550 Address not verified', Error],
  ['RCPT', '530 Log in first', Error],
  ['RCPT', '553 Not allowed here (#5.7.1)', Error],
  ['RCPT', '550 5.1.8 Unknown domain', Error],
  ['RCPT', '550 5.4.5 Daily sending quota exceeded', Error],
  ['RCPT', '550 Relay not permitted', Error],
  ['RCPT', '550 Sender verify failed', Error],
  ['.', '554 Address not verified', Error],
])('only what concerns the receiver is final: %s is answered by "%s"', async (command, answer, kind) => {
  serverSettings.PRIVATE_HOSTS = 'localhost'
  const { port } = await mailServer({ [command]: answer })
  // The address contains "sender" on purpose. The first answer repeats it, and would be taken for
  // a complaint about the sender if the address were not removed from the text before the search.
  const mail = { ...hi, to: 'mona@senders.example' }
  const error = await sendBySmtp({ host: 'localhost', port }, mail).catch(error => error)
  // Compares the class itself, because a check for `Error` would also accept its subclasses and so
  // miss a wrong `Refused`.
  expect([error.constructor, error.message]).toEqual([kind, expect.stringContaining(answer)])
})

test('a refused login is not tried again at once, unless somebody waits or it has just worked', async () => {
  serverSettings.PRIVATE_HOSTS = 'localhost'
  const answers: Record<string, string> = { AUTH: '535 wrong password' }
  const { port, lines } = await mailServer(answers)
  // Refusals are remembered for the whole process by host, user and password, without the port. A
  // password that no other test uses keeps their logins out of this one.
  const account = { host: 'localhost', port, user: 'nile', password: 'often refused' }
  /** Whether each mail has left, and whether its login was tried. */
  const send = async (within?: number) => {
    const before = lines.length
    const left = await sendBySmtp(account, { ...hi, within }).then(
      () => 'left',
      ({ message }) => /535/.exec(message)?.[0],
    )
    return [left, lines.slice(before).some(line => line.startsWith('AUTH'))]
  }
  // The first refusal is remembered, so the second mail fails with the same error without a
  // connection. The third has somebody waiting, and that skips the memory.
  expect([await send(), await send(), await send(5000)]).toEqual([
    ['535', true],
    ['535', false],
    ['535', true],
  ])
  delete answers.AUTH
  expect(await send(5000)).toEqual(['left', true])
  answers.AUTH = '535 busy'
  // The mail that has just left made this a working login. Its first refusal is forgiven and uses
  // that up, the second is remembered, and the third mail is no longer tried.
  expect([await send(), await send(), await send()]).toEqual([
    ['535', true],
    ['535', true],
    ['535', false],
  ])
})

test('a mail server that goes on talking without an end is left', async () => {
  serverSettings.PRIVATE_HOSTS = 'localhost'
  const port = await listen(
    createSocketServer(socket => {
      // A hyphen after the code announces a further line, so this greeting never ends. Data keeps
      // arriving, so a limit on silence does not help; only the timer over the whole mail, 500 ms
      // here, ends it.
      const talking = setInterval(() => socket.write('220-wait\r\n'), 50)
      socket.on('error', () => {}).on('close', () => clearInterval(talking))
    }),
  )
  await expect(sendBySmtp({ host: 'localhost', port }, { ...hi, within: 500 })).rejects.toThrow('in time')
})

test('mails wait a day for their server and its right password, and the owner hears of it once an hour', async () => {
  serverSettings.PRIVATE_HOSTS = 'localhost'
  const log = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => log.mockRestore())
  const answers: Record<string, string> = { RCPT: '452 mailbox full' }
  const { port } = await mailServer(answers)
  const account = { host: 'localhost', port: String(port), encryption: 'tls', username: 'nile', password: 'p' }
  const { owner, database, mail, rows, tryAgain } = await withProvider({
    mail_driver: 'smtp',
    mail_smtp_integration: account,
  })
  const told = async () =>
    (await owner.get('modules/common/resources/notifications')).body.data.map(({ body }: any) => body)
  // Waits until both mails have been through this many tries and failed. The tests change the
  // server's answers only after that, or a mail still under way could get the wrong one.
  const failed = (attempts: number) =>
    soon(async () => {
      const row = { attempts, error: expect.any(String) }
      expect(await rows()).toMatchObject([row, row])
    })

  await mail()
  await mail()
  await failed(1)
  // A receiver who is away says nothing of the others.
  await tryAgain(5)
  await failed(5)
  delete answers.RCPT
  // Postgres cannot store a zero byte in a text, and a server may send any length. Below, the row
  // must hold exactly 1000 characters, and the notice must stay under 500.
  answers.AUTH = `535 wrong password\0${'!'.repeat(5000)}`
  await tryAgain(4)
  await failed(4)
  // Four tries with a wrong password are not yet worth a notice. The fifth is, and the seventh
  // adds no second one within the hour.
  expect(await told()).toEqual([])
  for (const attempts of [5, 7]) {
    await tryAgain(attempts)
    await failed(attempts)
    await soon(async () => expect(await told()).toEqual([expect.stringContaining('535 wrong password')]))
  }
  expect([(await told())[0].length < 500, (await rows())[0].error!.length]).toEqual([true, 1000])
  // After seven tries the next one is more than 11 hours away, so that the tries stretch over the
  // day.
  expect((await rows())[0].due_at!.getTime()).toBeGreaterThan(Date.now() + 11 * 3_600_000)
  // A server that starts meanwhile does not take this moment for one of a wrong clock.
  await resumeQueues(database, 0)
  // Nothing may happen here, and that cannot be polled for. The pause gives a wrong try the time
  // to show in `attempts`.
  await new Promise(passed => setTimeout(passed, 200))
  await failed(7)

  delete answers.AUTH
  answers.RCPT = '550 unknown'
  await tryAgain(8)
  // After the eighth try both mails have ended: two lines are logged, one of them checked for the
  // receiver, and neither row is due again.
  await soon(async () => expect(log).toHaveBeenCalledTimes(2))
  expect(log).toHaveBeenCalledWith(expect.stringContaining('mona@example.com'))
  expect(await rows()).toMatchObject([{ due_at: null }, { due_at: null }])
})

/** A mail server that has not yet answered the first three mails, so that all others wait. Texts leave at once. */
const withSlowMails = async () => {
  const at = await company()
  const taken: string[] = []
  const answers: (() => void)[] = []
  drivers.mail = async ({ to }) => {
    taken.push(to)
    // The first three calls wait until a test calls their entry in `answers`, and so keep their
    // places taken. From the fourth on, a mail leaves as soon as it gets a place.
    if (answers.length < 3) await new Promise<void>(answer => answers.push(answer))
  }
  drivers.sms = async ({ to }) => taken.push(to)
  // The drivers are removed before the waiting mails are let go, so nothing stays pending when the
  // next test begins.
  onTestFinished(() => {
    delete drivers.mail
    delete drivers.sms
    for (const answer of answers) answer()
  })
  // All receivers of one call go through a single `sendAll`, as in a campaign. `circumstances`
  // replaces parts of the context, for example `afterCommit`.
  const send = (channel: 'mail' | 'sms', receivers: string[], circumstances: Partial<Context> = {}) => {
    const messages = receivers.map(to => ({ to, subject: '', body: '' }))
    return inRequest(at, context => sendAll({ ...context, ...circumstances }, channel, messages))
  }
  return {
    database: at.database,
    taken,
    answers,
    mail: (...receivers: string[]) => send('mail', receivers),
    send,
    /** When this text has left, all before it stand in their line. */
    async text(to: string) {
      await send('sms', [to])
      await soon(async () => expect(taken).toContain(to))
    },
  }
}

test('what is sent alone does not wait behind a campaign, and leaves in its own order', async () => {
  const { mail, text, taken, answers } = await withSlowMails()
  await mail('1', '2', '3', '4', '5')
  for (const receiver of ['code', 'invoice', 'invitation']) await mail(receiver)
  await text('text')
  // Sorted, because mails and texts leave side by side. The list is exact: 4, 5 and the three
  // single mails have no place yet.
  await soon(async () => expect(taken.toSorted()).toEqual(['1', '2', '3', 'text']))
  // The other two places stay taken, so that the rest go one by one.
  answers[0]()
  await soon(async () => expect(taken.slice(4)).toEqual(['code', 'invoice', 'invitation', '4', '5']))
})

test('a row that waits stands in line once, however often it is searched, and an urgent one still goes first', async () => {
  const { mail, text, send, taken, answers, database } = await withSlowMails()
  await mail('1', '2', '3', '4', '5')
  await soon(async () => expect(taken).toHaveLength(3))
  // The search finds the code before its own request has put it into the line.
  const later: (() => unknown)[] = []
  // Collects the work instead of doing it after the commit. The row of the code is then stored
  // while its own request has not put it into the line.
  await send('mail', ['code'], { afterCommit: work => void later.push(work) })
  let asked = 0
  const tenant: typeof database.tenant = (...work) => (asked++, database.tenant(...work))
  for (const round of ['first search', 'second', 'third']) {
    await resumeQueues({ ...database, tenant }, 0)
    await new Promise(passed => setTimeout(passed, 100))
    await text(round)
  }
  // Three searches ran, but the company's data was opened through this counter just once. What
  // stands in line already is not fetched again.
  expect(asked).toBe(1)
  // Now the request's own work comes late and meets a row that a search has already lined up. It
  // must not add it a second time.
  for (const work of later) work()
  await text('last')
  answers[0]()
  // Seven have left before: mails 1 to 3 and the texts of three rounds and `last`. The code comes
  // once, and ahead of 4 and 5, which were stored earlier.
  await soon(async () => expect(taken.slice(7)).toEqual(['code', '4', '5']))
})

test('a provider that fails is asked again, also by the next run of the server; one that refuses is not', async () => {
  const { address, requests } = await webProvider(503, 200, 401, 400)
  const account = { domain: 'nile.example', secret: 'key', endpoint: address }
  const set = { mail_driver: 'mailgun', mail_mailgun_integration: account }
  const { mail, last, makeDue, database } = await withProvider(set)

  await mail()
  // No host is allowed yet, so `reach` refuses the address before any request is made. It still
  // counts as a try, which is why `attempts` is 3 after the 503 and the 200.
  await soon(async () => expect((await last()).error).toContain('private network'))
  expect(requests).toEqual([])

  serverSettings.PRIVATE_HOSTS = '127.0.0.1'
  const { id } = await last()
  const runAgain = async () => {
    await makeDue(id)
    await resumeQueues(database, 0)
  }
  await runAgain()
  await soon(async () => expect((await last()).error).toContain('503'))
  expect((await last()).due_at!.getTime()).toBeGreaterThan(Date.now())
  await runAgain()
  await soon(async () => expect(await last()).toMatchObject({ error: null, due_at: null, attempts: 3 }))
  expect(requests[1]).toMatchObject({
    url: '/v3/nile.example/messages',
    authorization: `Basic ${Buffer.from('api:key').toString('base64')}`,
    body: { to: 'mona@example.com', subject: 'أهلا', html: '<b>Hi</b>' },
  })
  // A wrong key is corrected sooner or later.
  await runAgain()
  // The row that had left was made due once more, only to draw the next answer. 401 concerns the
  // company's account, so the mail stays due; the 400 after it is final.
  await soon(async () =>
    expect(await last()).toMatchObject({ error: expect.stringContaining('401'), due_at: expect.any(Date) }),
  )
  await runAgain()
  await soon(async () => expect(await last()).toMatchObject({ sent_at: null, due_at: null }))
})

test('waiting mails leave at once when the account of their provider is corrected, and no other one', async () => {
  serverSettings.PRIVATE_HOSTS = 'localhost'
  const { port, lines } = await mailServer()
  const account = (password: string) => ({ host: 'localhost', port: String(port), username: 'nile', password })
  const { owner, mail, rows, database, tenant } = await withProvider({
    mail_driver: 'smtp',
    mail_smtp_integration: account('old'),
  })
  await mail()
  await mail()
  await soon(async () => expect(await rows()).toMatchObject([{ attempts: 1, due_at: null }, { due_at: null }]))
  const minutes = (count: number) => new Date(Date.now() + count * 60_000)
  const [{ id }] = await rows()
  // One mail is due in 5 minutes and the other in 90. Only the later one is to be brought forward
  // when the account is corrected; the near one keeps its time.
  const due_at = sql`case when ${outbox.id} = ${id} then ${minutes(5).toISOString()} else ${minutes(90).toISOString()} end::timestamptz`
  await database.tenant(tenant.id, db =>
    db.update(outbox).set({ sent_at: null, due_at, attempts: 6, error: 'refused' }),
  )
  const waiting = await rows()

  const store = (key: string, value: unknown) => owner.post('modules/settings', { group: 'third_party', key, value })
  await store('mail_mailgun_integration', { domain: 'nile.example', secret: 'k' })
  await store('mail_driver', 'default')
  await store('mail_smtp_integration', account('new'))
  // The folder for trials must not swallow them.
  drivers.mail = async () => {}
  onTestFinished(() => void delete drivers.mail)
  await store('mail_driver', 'smtp')
  delete drivers.mail
  // None of these changes may start a mail: the account of another provider, another driver, an
  // account whose driver is not chosen, and the return to `smtp` while a driver for trials is set.
  expect(await rows()).toEqual(waiting)

  await store('mail_smtp_integration', account('new'))
  // Started with 6 tries and ends with 4: the count was lowered to 3 before this one, so the
  // corrected account gets further tries.
  await soon(async () =>
    expect((await rows())[1]).toMatchObject({ sent_at: expect.any(Date), attempts: 4, error: null }),
  )
  expect((await rows())[0]).toEqual(waiting[0])
  // Two from the beginning and one now, so no mail left unnoticed in between.
  expect(lines.filter(line => line.startsWith('RCPT'))).toHaveLength(3)
})

test('mails wait for the address on invoices if it is refused as their sender, and no such one stops login codes', async () => {
  serverSettings.PRIVATE_HOSTS = 'localhost'
  const { port } = await mailServer({ 'MAIL FROM:<new@nile.example>': '550 Address not verified' })
  const { owner, member, mail, last, database, tenant } = await withProvider({
    mail_driver: 'smtp',
    mail_smtp_integration: { host: 'localhost', port: String(port) },
  })
  const clerk = await member({ keys: ['admin'] })
  const store = (value: string | null) =>
    clerk.post('modules/settings', { group: 'invoices', key: 'issuer_email', value })

  expect((await store('new@nile.example')).status).toBe(200)
  await mail()
  await soon(async () => expect((await last()).error).toContain('not verified'))
  // Puts the next try an hour away. If the mail leaves now, it is because the address was taken
  // back.
  await database.tenant(tenant.id, db => db.update(outbox).set({ due_at: new Date(Date.now() + 3_600_000) }))
  expect((await store(null)).status).toBe(200)
  await soon(async () => expect(await last()).toMatchObject({ sent_at: expect.any(Date), error: null }))

  const codes = { group: 'security', key: 'two_fa_disabled', value: false }
  expect((await owner.post('modules/settings', codes)).status).toBe(200)
  // Login codes go by mail from here on. An address that the server refuses would stop them, so
  // storing it fails and the old value stays, while an accepted one passes.
  expect((await store('new@nile.example')).body.errors.mail[0]).toContain('not verified')
  expect((await owner.get('modules/settings/invoices.issuer_email')).body.data.value).toBeNull()
  expect((await store('billing@nile.example')).status).toBe(200)
})

test('mails in a folder are for the user who runs the suite; a folder that exists keeps its rights', async () => {
  const { tenant } = await company()
  const shared = temporaryFolder()
  // `chmod` sets the rights exactly, whereas the mode given when a folder is made is narrowed by
  // the umask of the process.
  chmodSync(shared, 0o775)
  const made = join(shared, 'mails')
  const rights = (path: string) => (statSync(path).mode & 0o777).toString(8)
  // `made` does not exist yet and is created with 700; `shared` exists and keeps 775. The file
  // gets 600 in both, under the same name, since tenant and id are the same.
  for (const folder of [made, shared]) await mailFolder(folder)({ id: 1, to: '1', subject: '', body: 'Hi' }, tenant)
  const [mail] = readdirSync(made)
  expect([made, shared, join(made, mail), join(shared, mail)].map(rights)).toEqual(['700', '775', '600', '600'])
})

test('a server that stops writes down what it has handed over, and the next one sends the rest', async () => {
  const at = await company()
  const log = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => log.mockRestore())
  const taken: string[] = []
  let answer!: () => void
  const answered = new Promise<void>(resolve => (answer = resolve))
  // Notes the receiver at once but stays unanswered until `answer` is called. Three texts are then
  // handed over, and the fourth has no place.
  drivers.sms = ({ to }) => (taken.push(to), answered)
  onTestFinished(() => void delete drivers.sms)
  const states = async () => {
    const rows = await inRequest(at, ({ db }) => db.select({ status: deliveryStatus }).from(outbox).orderBy(outbox.id))
    return rows.map(({ status }) => status).join(' ')
  }
  const numbers = ['1', '2', '3', '4']
  const texts = numbers.map(to => ({ to, subject: null, body: 'Hi' }))
  await inRequest(at, context => sendAll(context, 'sms', texts))
  await soon(async () => expect(await states()).toBe('queued queued queued pending'))
  // One that fails meanwhile ends neither the waiting nor the server.
  const away = answered.then(() => Promise.reject(new Error('away')))
  let asked = 0
  // The second call gets a promise that fails once the texts are answered, while the queues are
  // being paused. Later calls get a working carrier, so the message can leave after the restart.
  tenantCarriers.whatsapp = async () => (++asked === 2 ? away : async () => {})
  onTestFinished(() => void delete tenantCarriers.whatsapp)
  await inRequest(at, context => sendText(context, 'whatsapp', '5', 'Hi'))
  await vi.waitFor(() => expect(asked).toBe(2))

  // Has to be set before the pause, which waits for the three texts that are under way. If the
  // answer came only after it, neither would ever end.
  setTimeout(answer, 100)
  await pauseQueues()
  // Read before the queues go on, because they would change these states at once.
  const whenStopped = await states()
  await resumeQueues(at.database)
  expect(whenStopped).toBe('completed completed completed pending pending')
  await soon(async () => expect(await states()).not.toMatch(/pending|queued/))
  expect(taken.sort()).toEqual(numbers)
})

test('what is sent while the database goes away is noted once that is back, and never sent again', async () => {
  const at = await company()
  const log = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => log.mockRestore())
  let tries = 0
  // Works normally until the text has been taken. The next two calls fail, and the third gets
  // through, so noting the sent text needs several tries.
  const tenant: typeof at.database.tenant = (...work) =>
    taken.length && ++tries < 3 ? Promise.reject(new Error('away')) : at.database.tenant(...work)
  const taken: string[] = []
  drivers.sms = async ({ to }) => taken.push(to)
  onTestFinished(() => void delete drivers.sms)
  const database = { ...at.database, tenant }
  const { ids } = await inRequest({ ...at, database }, context =>
    sendAll(context, 'sms', [{ to: '1', subject: null, body: 'Hi' }]),
  )
  await soon(async () => expect(tries).toBe(1))
  // Five minutes later it would count as left by a server that has stopped.
  await at.database.system(db =>
    db
      .update(outbox)
      .set({ due_at: new Date(0) })
      .where(eq(outbox.id, ids[0])),
  )
  // This search meets a row that is due although its text has left. The server still knows that
  // from its own memory and must not send it again.
  await resumeQueues(at.database, 0)
  // Pausing waits until the sent text is noted. The search after it then finds the row as it
  // really is.
  await pauseQueues()
  await resumeQueues(at.database, 0)
  const [row] = await inRequest(at, ({ db }) => db.select().from(outbox))
  expect(row).toMatchObject({ sent_at: expect.any(Date), due_at: null, attempts: 1 })
  expect(taken).toEqual(['1'])
})

test('a server that comes first after the database was away leaves the others time to note what they have sent', async () => {
  const at = await company()
  const texts = ['sent by another', 'left by another'].map(to => ({ to, subject: null, body: 'Hi' }))
  const { ids } = await inRequest(at, async context => {
    const sent = await sendAll(context, 'sms', texts)
    // Makes both rows look as if another server had begun its first try and never noted the
    // result.
    await context.db.update(outbox).set({ due_at: new Date(0), attempts: 1 })
    return sent
  })
  const taken: string[] = []
  drivers.sms = async ({ to }) => taken.push(to)
  onTestFinished(() => void delete drivers.sms)
  // The search may take up what is overdue only after this second. The other server notes its text
  // after 300 ms, so only the second one is left to send.
  await resumeQueues(at.database, 1000)
  await new Promise(passed => setTimeout(passed, 300))
  const noted = { sent_at: new Date(), due_at: null }
  await inRequest(at, ({ db }) => db.update(outbox).set(noted).where(eq(outbox.id, ids[0])))
  await soon(async () => expect(taken).toEqual(['left by another']))
})

test('what has stopped the server at each of its tries is given up', async () => {
  const at = await company()
  const texts = ['its fifth try', 'five tries'].map(to => ({ to, subject: null, body: 'Hi' }))
  await inRequest(at, async context => {
    const { ids } = await sendAll(context, 'sms', texts)
    // A try is counted before it is made, so a row that is still due with 5 has used them all up
    // without a result. The one with 4 may go once more.
    const attempts = sql`case when ${outbox.id} = ${ids[0]} then 4 else 5 end`
    await context.db.update(outbox).set({ due_at: new Date(0), attempts })
  })
  const taken: string[] = []
  drivers.sms = async ({ to }) => taken.push(to)
  onTestFinished(() => void delete drivers.sms)
  await resumeQueues(at.database, 0)
  const left = () => inRequest(at, ({ db }) => db.select().from(outbox).orderBy(outbox.id))
  await soon(async () =>
    expect(await left()).toMatchObject([
      { error: null, due_at: null },
      { error: expect.stringContaining('stopped'), due_at: null },
    ]),
  )
  expect(taken).toEqual(['its fifth try'])
})

test('a text message goes to the chosen provider with what its form holds', async () => {
  const { address, requests } = await webProvider()
  Object.assign(serverSettings, { PRIVATE_HOSTS: '127.0.0.1', SMS_EPUSH_URL: `${address}/send` })
  const account = { sender_id: 'NILE', username: 'nile', password: 'p', api_key: 'k' }
  const { text, last } = await withProvider({ sms_driver: 'epush', epush_integration: account })
  await text()
  await soon(async () => expect((await last()).sent_at).not.toBeNull())
  expect(requests).toMatchObject([{ url: '/send', body: { ...account, to: '+201000002000', message: 'Hi' } }])
})

test.each([
  'http://127.1/',
  'http://2130706433/',
  'http://localhost/',
  'http://169.254.169.254/latest/meta-data',
  'http://[::1]/',
  'http://[::ffff:10.0.0.1]/',
  'http://[64:ff9b:1::a00:1]/',
  'file:///etc/passwd',
])('%s is not called', async url => {
  await expect(callHost(url)).rejects.toThrow(/private network|cannot be called/)
})
