/*
 * Checks the integration routes over HTTP, and their effects in the outbox and the records. One
 * platform and one signed-in token serve all tests, and nothing is reset between them. Changed
 * accounts are therefore set back within the test that changes them, and mails sent earlier stay
 * in the outbox.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { registrationsIn } from '../../events/registrations/registration'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'

let platform: TestPlatform
let token: string
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  token = await platform.signIn()
})
afterAll(() => platform.stop())

/**
 * Sends as the shared account unless a test passes the token of somebody else.
 */
const ask = (name: string, body: object, as = token) =>
  platform.call('POST', `/api/integrations/${name}`, { token: as, body })
const outbox = async () => (await platform.call('GET', '/local/outbox')).body

it('puts one mail for each receiver into the outbox, also while mail is held back', async () => {
  await ask('send-email', { to: 'a@example.com, b@example.com', subject: 'Hello', body: 'Text' })
  // The outbox lists the newest mail first, so the second receiver comes before the first. The
  // pattern ends with a line break because the small print follows the text.
  expect((await outbox()).slice(0, 2)).toMatchObject([
    { to: 'b@example.com', subject: 'Hello', text: expect.stringMatching(/^Text\n/) },
    { to: 'a@example.com' },
  ])
  // The switch is set for one request only. That request is refused with 409, yet its mail must be
  // in the outbox: the refusal comes after the mail is stored.
  await platform.call('POST', '/local/faults', { body: { switch: 'mail.captured', times: 1 } })
  const held = await ask('send-email', { to: 'c@example.com', text: 'Later' })
  expect(held).toMatchObject({ status: 409, body: { code: 'STUDIO_MAIL_CAPTURED' } })
  expect(await readMessages(platform, 'c@example.com')).toHaveLength(1)
})

it('sends what people write as their own words, without their HTML', async () => {
  // Each part tests one rule of the HTML reader: styles are dropped, `&amp;` is decoded, `<br>`
  // breaks a line within its paragraph, and a link with a script address keeps only its label.
  const html = `<style>p { color: red }</style><h2>Recap &amp; plans</h2><p>First<br>second</p>
    <p><a href="javascript:steal()">Not a link</a> <a href="https://example.com/r">Watch</a></p><form><input></form>`
  await ask('send-email', { to: 'd@example.com', subject: 'Recap', html })
  const [mail] = await readMessages(platform, 'd@example.com')
  expect(mail).toMatchObject({ fromName: 'Demo Host', replyTo: 'host@example.com' })
  expect(mail?.text).toBe(
    'Recap & plans\n\nFirst\nsecond\n\nNot a link\n\nWatch:\nhttps://example.com/r\n\nSent by Demo Host (host@example.com) with Halvo Studio.',
  )
  expect(mail?.html).not.toMatch(/javascript|<form|color: red/)
  // Only the copy to the writer's own address has the other small print, although both receivers
  // are in one request.
  await ask('send-email', { to: 'host@example.com, d@example.com', subject: 'Planned', text: 'Your event' })
  const [toHost] = await readMessages(platform, 'host@example.com')
  expect(toHost?.text).toBe('Your event\n\nSent by your own account at Halvo Studio.')
})

it('sends no mail in the name of an unproved address', async () => {
  const users = platform.records.of(USERS)
  const id = users.find({ email: 'other@example.com' })?.id ?? ''
  // The flag is set before the request and removed right after it, because other tests share these
  // records.
  users.update(id, { isAddressUnproved: true })
  await ask('send-email', { to: 'e@example.com', text: 'Hi' }, await platform.signIn('other@example.com'))
  users.update(id, { isAddressUnproved: undefined })
  const [mail] = await readMessages(platform, 'e@example.com')
  expect(mail?.replyTo).toBeUndefined()
  expect(mail?.text).not.toContain('other@example.com')
})

it('lets only people of a workspace write, co-hosts only to people whom it knows, and limits the mails', async () => {
  const ownerId = platform.records.of(TEAM_MEMBERS).find({ email: 'cole@example.com' })?.ownerId ?? ''
  // The address and phone number are written into an existing registration of this workspace. That
  // alone makes them known to it.
  const known = { ownerId, email: 'known@example.com', phone: '(201) 555-0134' }
  const registrations = registrationsIn(platform)
  registrations.update(registrations.find({ ownerId })?.id ?? '', known)
  const mailAs = async (name: string, to: string) =>
    (await ask('send-email', { to, text: 'Hi' }, await platform.signIn(`${name}@example.com`))).status
  // Nora has no workspace, and Remy was removed from one.
  expect([await mailAs('nora', known.email), await mailAs('remy', known.email)]).toEqual([403, 403])
  // Cole is a co-host, so the known registrant is allowed and the stranger is refused.
  expect([await mailAs('cole', known.email), await mailAs('cole', 'ceo@example.org')]).toEqual([200, 403])
  const textTo = async (to: string) => (await ask('send-sms', { to, message: 'Hi' })).status
  // The second number differs in its last digits and belongs to no registrant.
  expect([await textTo(known.phone), await textTo('+12015550135')]).toEqual([200, 403])
  // Numbers can be imported, and a text costs money.
  platform.records.of(USERS).update(ownerId, { isAddressUnproved: true })
  // The same number is refused now, because texting depends on the address of the account's owner.
  expect(await textTo(known.phone)).toBe(403)
  platform.records.of(USERS).update(ownerId, { isAddressUnproved: undefined })

  // Fifty is the most that one request may have. The part number in each address makes all
  // receivers different, so each of them counts as new.
  const strangers = (part: number) => Array.from({ length: 50 }, (_, n) => `s${part}-${n}@example.org`).join()
  const sent = []
  for (let part = 0; part < 41; part += 1)
    sent.push((await ask('send-email', { to: strangers(part), text: 'Recap' })).status)
  // The first 39 requests make 39 * 50 = 1,950 mails and must pass. The last one must fail. The
  // request between them is left open, so the test doesn't fix the exact point of the limit.
  expect([sent.slice(0, 39), sent.at(-1)], 'the recaps of a busy team').toEqual([
    Array<number>(39).fill(200),
    429,
  ])
  const toKnown = []
  // Here the receiver is known and stays the same, so this meets a limit that holds for people on
  // the list too.
  while (toKnown.length < 25) toKnown.push((await ask('send-email', { to: known.email, text: 'Hi' })).status)
  expect([toKnown[0], toKnown.at(-1)], 'a host has put them on the list').toEqual([200, 429])
})

it('answers a language model’s question in the shape that was asked for', async () => {
  // `tone` has no type on purpose: a choice must be answered from its `enum` alone, with the first
  // value.
  const schema = {
    type: 'object',
    properties: {
      title: { type: 'string' },
      options: { type: 'array', minItems: 2, items: { type: 'string' } },
      tone: { enum: ['calm', 'loud'] },
      seconds: { type: 'integer', minimum: 5 },
    },
  }
  const { body } = await ask('invoke-llm', { prompt: 'A poll about tea', response_json_schema: schema })
  expect(JSON.parse(body.response)).toEqual({
    title: expect.stringContaining('tea'),
    options: [expect.any(String), expect.any(String)],
    tone: 'calm',
    seconds: 5,
  })
})

it('draws a picture whose words cannot become markup', async () => {
  const { body } = await ask('generate-image', { prompt: '<script>alert(1)</script> at sea' })
  // The picture is loaded from its address, so this checks the stored file and not just the reply.
  const picture = await (await fetch(body.image_url)).text()
  expect(picture).toContain('at sea')
  expect(picture).not.toContain('<script')
})
