/*
 * Tests campaigns from the outside, through the requests of members with different rights. The
 * tests cover what may be saved, that a campaign goes out once, what deleting does while mails are
 * under way, and who may see, change, send or delete what. In each test `provider` sets up the
 * mail carrier, and the function it returns gives the mails that were sent.
 */
import { expect, test, vi } from 'vitest'
import { drivers } from '../../core/outbox'
import { provider } from '../../testing/outbox'
import { salesTeam } from '../../testing/crm'
import { company } from '../../testing/suite'

const path = 'modules/ems/campaigns'
const letter = {
  name: 'Fair',
  subject: 'Meet us',
  message: '<p>Hall 2<img src="/plan.png"><script>steal()</script></p>',
}

test('a campaign goes out once, to each address once, and its status tells what became of the mails', async () => {
  const here = await company()
  const { owner } = here
  const wrong = await owner.post(path, { ...letter, recipients: ['a@x.example', 'b@x.example,c@x.example'] })
  expect(Object.keys(wrong.body.errors)).toEqual(['recipients'])
  // This letter takes two bytes in UTF-8, so the text has 600,000 bytes. It exceeds the limit of
  // 500,000 although it has only 300,000 characters.
  const endless = await owner.post(path, { ...letter, message: 'أ'.repeat(300_000), recipients: ['a@x.example'] })
  expect(Object.keys(endless.body.errors)).toEqual(['message'])

  // One step hands over 200 mails at most, so 203 recipients need a second step.
  const many = Array.from({ length: 203 }, (_, index) => `reader${index}@x.example`)
  // The address in capitals equals reader1 once it is in lower case, so the total stays at 203.
  const { id, status } = (await owner.post(path, { ...letter, recipients: [...many, 'READER1@x.example'] })).body.data
  const send = () => owner.post(`${path}/${id}/send`)
  expect(status).toBe('pending')
  // There is no mail provider yet. The refusal must leave the campaign unstarted, or the sending
  // below would fail.
  expect((await send()).status).toBe(409)

  // The carrier refuses the address given here, which leaves 202 of 203 mails sent.
  const sent = provider(here, 'mail', many[7])
  // Of two requests at the same time only one may start the campaign. The other is refused and has
  // no data, hence the `undefined`.
  const answers = await Promise.all([send(), send()])
  expect(answers.map(({ body }) => body.data?.status).sort()).toEqual(['ready', undefined])
  const mails = await sent()
  expect(mails.map(({ to }) => to).sort()).toEqual(many.filter(to => to !== many[7]).sort())
  // The script is gone, and the path of the picture has become a full address.
  expect(mails[0].body).toBe(`<div dir="auto"><p>Hall 2<img src="http://localhost/plan.png" /></p></div>`)
  expect((await owner.get(`${path}/${id}`)).body.data).toMatchObject({
    status: 'sent',
    progress: { total: 203, sent: 202, waiting: 0, error: 'Unknown receiver' },
  })
  expect((await owner.put(`${path}/${id}`, { subject: 'Other' })).status).toBe(409)

  // With a single recipient who is refused, nothing is sent and nothing waits, so the status is
  // "failed" and not "sent".
  const lost = (await owner.post(path, { ...letter, recipients: [many[7]] })).body.data
  await owner.post(`${path}/${lost.id}/send`)
  await sent()
  expect((await owner.get(`${path}/${lost.id}`)).body.data.status).toBe('failed')
})

test('of a deleted campaign leaves only what is on its way', async () => {
  const here = await company()
  const recipients = Array.from({ length: 250 }, (_, index) => `reader${index}@x.example`)
  const { id } = await here.owner.create(path, { ...letter, recipients })
  const sent = provider(here, 'mail')
  const take = drivers.mail!
  const answers: (() => void)[] = []
  // Holds each mail until the test answers it, so that the campaign can be deleted while mails are
  // under way.
  drivers.mail = async (...mail) => {
    await new Promise<void>(answer => answers.push(answer))
    return take(...mail)
  }
  await here.owner.post(`${path}/${id}/send`)
  // Three mails are now with the driver. The other 247 must never reach it after the deletion.
  await vi.waitFor(() => expect(answers).toHaveLength(3))
  expect((await here.owner.delete(`${path}/${id}`)).status).toBe(200)
  for (const answer of answers) answer()
  expect(await sent()).toHaveLength(3)
})

test("a group holds the sender's own customers, and members keep to their own campaigns", async () => {
  const { here, owner, customer } = await salesTeam()
  const keys = ['ems_view_campaigns', 'ems_create_campaigns', 'ems_update_campaigns'] as const
  const writer = await here.member({ apps: ['ems'], keys: [...keys] })
  const reader = await here.member({ apps: ['ems'], keys: [...keys, 'ems_view_campaigns_all', 'crm_delete_campaigns'] })
  let number = 201_170_000_000
  for (const [name, member, referral] of [
    ['own', writer, 'Google'],
    ['unmatched', writer, 'Website'],
    ['foreign', reader, 'Google'],
  ] as const) {
    const contacts = [{ name, email: `${name}@x.example`, contact_phone: `+${++number}` }]
    await customer(name, member, { referral, contacts })
  }
  // A group without filters is refused, so that nobody writes to all customers by mistake.
  expect((await writer.post(path, { ...letter, target_type: 'group' })).status).toBe(422)
  const { id } = (await writer.post(path, { ...letter, target_type: 'group', filters: { referral: 'Google' } })).body
    .data
  const own = `${path}/${id}`
  const sent = provider(here, 'mail')

  expect((await reader.get(path)).body.total).toBe(1)
  // The reader sees all campaigns but may change only his own, and the writer has no right to
  // delete, not even his own.
  for (const tried of [reader.post(`${own}/send`), reader.put(own, letter), reader.delete(own), writer.delete(own)])
    expect([403, 404]).toContain((await tried).status)
  // Either of the two keys is enough to delete one's own campaign.
  for (const key of ['ems_delete_campaigns', 'crm_delete_campaigns'] as const) {
    const sweeper = await here.member({ apps: ['ems'], keys: [...keys, key] })
    const { data } = (await sweeper.post(path, { ...letter, recipients: ['a@x.example'] })).body
    expect((await sweeper.delete(`${path}/${data.id}`)).status).toBe(200)
  }
  // The filter leaves out the customer from "Website". The writer reaches only his own customer,
  // the owner also the foreign one.
  expect([(await writer.get(`${own}/reach`)).body, (await owner.get(`${own}/reach`)).body]).toEqual([1, 2])
  await writer.post(`${own}/send`)
  expect(await sent()).toMatchObject([{ to: 'own@x.example' }])
})
