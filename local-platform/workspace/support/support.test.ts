/*
 * Tests tickets, their mails, their files and the help search over HTTP, on one platform that all
 * tests share. Tickets and mails therefore pile up from test to test, which is why each test uses
 * its own idempotency keys and some filter what they read. Where no request sets up a state, such
 * as staff notes or an unproved address, the test writes it into the records directly.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { USERS } from '../../accounts/users/users'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'
import { SUPPORT_TICKETS } from './tickets'

const TICKET = {
  category: 'billing',
  subject: 'A question',
  description: 'Where do I find last month’s invoice?',
}

let platform: TestPlatform
let token: string
let stranger: string

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  token = await platform.signIn()
  stranger = await platform.signIn('other@example.com')
})
afterAll(() => platform.stop())

/**
 * The blob claims to be a PNG whatever the name says, and the count can be set apart from the one
 * file that is sent. That lets a test get either of them wrong.
 */
function upload(name: string, count = '1') {
  const body = new FormData()
  body.append('files', new Blob(['picture'], { type: 'image/png' }), name)
  return platform.call('POST', '/api/support/attachments', {
    token,
    body,
    headers: { 'X-Support-File-Count': count },
  })
}

const file = (body: object, key: string, as = token) =>
  platform.call('POST', '/api/support/tickets', { token: as, body, headers: { 'Idempotency-Key': key } })

it('stores one ticket for each key, even after a refusal, and never shows the notes of staff', async () => {
  // The refused request uses up neither the key nor the ticket: the next one with the same key is
  // stored, and only a third returns that stored ticket.
  expect((await file({ ...TICKET, description: 'short' }, 'one')).status).toBe(400)
  const { id } = (await file(TICKET, 'one')).body.data
  expect((await file(TICKET, 'one')).body.data.id).toBe(id)

  const adminNotes = [{ id: 'n', note: 'Known to be rude', authorName: 'Sam', createdAt: '' }]
  platform.records.of(SUPPORT_TICKETS).update(id, { adminNotes })
  const { body: own } = await platform.call('GET', '/api/support/tickets', { token })
  // The host also has seeded tickets, so the list is narrowed to this subject. One entry then
  // proves that the repeated request stored nothing.
  expect(own.data.filter(({ subject }: typeof TICKET) => subject === TICKET.subject)).toMatchObject([
    { id, status: 'open' },
  ])
  expect(JSON.stringify(own)).not.toContain('rude')
  expect((await platform.call('GET', '/api/support/tickets', { token: stranger })).body.data).toEqual([])
})

it('mails nobody a text from somebody with an unproved address', async () => {
  const email = 'ada@example.com'
  const { id } = platform.records.of(USERS).find({ email })!
  const as = await platform.signIn(email)
  // The value also serves as the key, so "true" and "undefined" file two separate tickets and each
  // sends its own mail. The first mail in the box is taken as the latest.
  for (const isAddressUnproved of [true, undefined] as const) {
    platform.records.of(USERS).update(id, { isAddressUnproved })
    await file(TICKET, String(isAddressUnproved), as)
    const [mail] = await readMessages(platform, email)
    expect(mail?.text.includes(TICKET.subject)).toBe(!isAddressUnproved)
  }
})

it('tells an owner of a new connection, however many mails their unproved address has got before', async () => {
  const email = 'other@example.com'
  const { id } = platform.records.of(USERS).find({ email })!
  platform.records.of(USERS).update(id, { isAddressUnproved: true })
  // One ticket more than the mails that are expected to get through: 21 are filed, and the 21
  // mails counted below are 20 others and the notice of the connection.
  for (let mails = 0; mails < 21; mails += 1) await file(TICKET, `flood ${mails}`, stranger)
  await platform.call('POST', '/api/api-keys', { token: stranger, body: { name: 'A thief’s' } })
  platform.records.of(USERS).update(id, { isAddressUnproved: undefined })
  const subjects = (await readMessages(platform, email)).map(({ subject }) => subject)
  expect([subjects[0], subjects.length]).toEqual(['Your workspace has a new connection', 21])
})

it("attaches and deletes only one's own uploads, and keeps those that belong to a ticket", async () => {
  // The first is refused for its name, although its blob claims to be an image; the second because
  // two files were announced and one came.
  expect([(await upload('page.html')).status, (await upload('shot.png', '2')).status]).toEqual([400, 400])
  const [[kept], [dropped]] = [(await upload('shot.png')).body.data, (await upload('other.png')).body.data]
  const remove = async ({ url }: { url: string }, as = token) =>
    (await platform.call('DELETE', '/api/support/attachments', { token: as, body: { url } })).status

  // The file exists, but belongs to somebody else, and is refused like one that is gone.
  expect((await file({ ...TICKET, attachments: [kept] }, 'foreign', stranger)).status).toBe(400)
  expect((await file({ ...TICKET, attachments: [{ url: 'javascript:alert(1)' }] }, 'script')).status).toBe(
    400,
  )
  // The forged name must give way to the stored one. The refusal just before has also left the
  // file free to be attached here.
  const { body } = await file({ ...TICKET, attachments: [{ ...kept, fileName: 'forged.exe' }] }, 'two')
  expect(body.data.attachments).toMatchObject([{ fileName: 'shot.png', category: 'image' }])

  // In order: attached to a ticket, asked for by a stranger, and deleted by its owner. The
  // stranger has to come before the owner, or the 404 would prove nothing.
  expect([await remove(kept), await remove(dropped, stranger), await remove(dropped)]).toEqual([
    404, 404, 200,
  ])
  expect([(await fetch(kept.url)).status, (await fetch(dropped.url)).status]).toEqual([200, 404])
})

// Covers a plural, a capital letter, punctuation, Spanish and Portuguese. Other articles may match
// as well, so the test only asks that the expected one is among them.
it.each([
  ['refunds', 'refunds'],
  ['Stripe', 'payments'],
  ['forgotten password?', 'password'],
  ['reembolsos', 'refunds'],
  ['esqueceu a senha', 'password'],
])('finds help for "%s"', async (search, id) => {
  const { body } = await platform.call('GET', `/api/support/faqs?q=${encodeURIComponent(search)}`, { token })
  expect(body.articles.map((article: { id: string }) => article.id)).toContain(id)
})
