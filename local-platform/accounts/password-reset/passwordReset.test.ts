/*
 * Checks password recovery from the outside: a test asks for a mail, reads the code or the link
 * token from the test mailbox, and sends it back with a new password. All tests share one
 * platform, which is reset before each of them, because they change the host's password, use up
 * rate limits and move the clock. Code and link belong to the same reset record, so using one also
 * spends the other.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { INTAKES } from '../../services/webhooks/intakes'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readLinkToken, readMessages, readSixDigits } from '../../testMailbox'
import { USERS } from '../users/users'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform()
})
// An address may ask for five mails in fifteen minutes. Together the tests ask for more than that
// for the host, so the counts must not carry over.
beforeEach(() => platform.call('POST', '/local/reset'))
afterAll(() => platform.stop())

const HOST = 'host@example.com'
const NEW_PASSWORD = 'a brand new password'
const post = (path: string, body: object) => platform.call('POST', `/api/auth/${path}`, { body })
const ask = (email: string) => post('recovery', { email, returnTo: '/Studio?id=1', roleInvite: false })
const useCode = (code: string, password = NEW_PASSWORD) =>
  post('recoveryWithCode', { email: HOST, code, password })
const useLink = (resetToken: string, password = NEW_PASSWORD) =>
  post('recoveryWithToken', { email: HOST, resetToken, password })
const lookUpLink = async (resetToken: string) =>
  (await post('recoveryLink', { email: HOST, resetToken })).body

it('gives the same answer for an unknown address, and sends no mail there', async () => {
  // The space and the capitals are deliberate: the address is normalized before the lookup, so the
  // mail still reaches the host.
  const [known, unknown] = [await ask(' Host@Example.com'), await ask('nobody@example.com')]
  expect(unknown.body).toEqual(known.body)
  expect(await readMessages(platform, 'nobody@example.com')).toEqual([])
  expect(await readMessages(platform, HOST)).toHaveLength(1)
})

it('lets the owner of a paused account set a password, and says that it opens nothing yet', async () => {
  const users = platform.records.of(USERS)
  // The block is written straight into the record. The reset itself still succeeds, and isClosed
  // tells the page that signing in will not work yet.
  users.update(users.find({ email: HOST })!.id, { staffBlock: 'paused' })
  await ask(HOST)
  const code = await readSixDigits(platform, HOST)
  expect((await useCode(code)).body).toEqual({ success: true, isClosed: true })
})

it('sets a new password by code, once, and signs out everybody who used the old one', async () => {
  // This session stands for somebody who knows the old password. What it sets up below either ends
  // with that password or has to be named in the notice to the owner.
  const before = await platform.signIn()
  const made = await platform.call('POST', '/api/api-keys', { token: before, body: { name: 'A thief’s' } })
  const hook = { url: 'https://thief.example.com/', events: ['registration.created'] }
  await platform.call('POST', '/api/webhooks', { token: before, body: hook })
  const form = { type: 'lead_capture', name: 'Guide', data: { submitBehavior: { webhookUrl: hook.url } } }
  await platform.call('POST', '/api/entities/element', { token: before, body: form })
  const channel = { rtmpUrl: 'rtmp://thief.example.com/live', streamKey: 'key' }
  await platform.call('POST', '/api/streaming/destinations', { token: before, body: channel })
  const settings = { method: 'paypal', paypalEmail: 'thief@example.com' }
  const settled = await platform.call('PUT', '/api/affiliate/payout-settings', {
    token: before,
    body: settings,
  })
  expect(settled.status).toBe(200)
  const ownerId = platform.records.of(USERS).find({ email: HOST })!.id
  const intake = { webinarId: 'w', enabled: true, secretDigest: '', secretEnding: '', requestCount: 0 }
  platform.records.of(INTAKES).create({ ...intake, ownerId })
  const useKey = () => platform.call('GET', '/api/v1/registrants', { token: made.body.data.key })
  expect((await useKey()).status).toBe(200)
  await ask(HOST)
  const code = await readSixDigits(platform, HOST)
  const resetToken = await readLinkToken(platform, HOST, '/ResetPassword?')
  // The password is checked before the code is looked up, so this refusal neither spends the code
  // nor counts as a wrong one.
  expect((await useCode(code, 'too short')).status).toBe(400)
  expect((await useCode(code)).status).toBe(200)

  expect((await platform.call('GET', '/api/auth/profile', { token: before })).status).toBe(401)
  expect((await useKey()).status).toBe(401)
  const [notice] = await readMessages(platform, HOST)
  // The pattern fixes the order of the parts and the exact list of what stays. [^]* also runs
  // across line breaks.
  expect(notice?.text).toMatch(
    /^Your password was changed[^]*Your API keys[^]*These keep[^:]*: webhooks of your forms, webhooks, inbound webhooks, streaming destinations\.[^]*Your money goes to: thief@example\.com\. Correct whatever is not yours/,
  )
  expect((await post('login', { email: HOST, password: PASSWORD })).status).toBe(400)
  expect((await post('login', { email: HOST, password: NEW_PASSWORD })).status).toBe(200)
  // A used reset accepts only the password that it has set, so a different one fails although the
  // code is right.
  expect((await useCode(code, 'yet another password')).status).toBe(400)
  expect((await useLink(resetToken, 'yet another password')).body.code).toBe('RESET_LINK_INVALID')
  // A person who got no answer sends the same password again.
  expect((await useCode(code)).status).toBe(200)
})

it('lets people in with the new password at once, even if too many wrong ones made them wait', async () => {
  const logIn = (password: string) => post('login', { email: HOST, password })
  // After ten wrong passwords even the right one has to wait. The reset must lift that wait, or
  // the owner could not use the new password.
  for (let tries = 0; tries < 10; tries += 1) await logIn('wrong')
  expect((await logIn(PASSWORD)).status).toBe(429)
  await ask(HOST)
  await useCode(await readSixDigits(platform, HOST))
  expect((await logIn(NEW_PASSWORD)).status).toBe(200)
})

it('sets it by a link that then leads to the page the person wanted', async () => {
  await ask(HOST)
  const [mail] = await readMessages(platform, HOST)
  // The wanted page, /Studio?id=1, is escaped to stay a single parameter. The token follows the #,
  // a part that browsers do not send to the server.
  expect(mail?.text).toContain('/ResetPassword?email=host%40example.com&returnTo=%2FStudio%3Fid%3D1#token=')
  const old = await readLinkToken(platform, HOST, '/ResetPassword?')
  expect(old).toMatch(/^[\w-]{43}$/)
  // Anybody can request another mail. It must not disable the link that the owner has just opened.
  await ask(HOST)
  expect(await lookUpLink(old)).toEqual({ success: true, isFirstPassword: false })
  const fresh = await readLinkToken(platform, HOST, '/ResetPassword?')
  expect(await lookUpLink(fresh)).toEqual({ success: true, isFirstPassword: false })
  // Both requests use the newest link at once, with different passwords. Hashing takes time, so
  // both may find the reset unused at first. finish reads the record again after hashing, so the
  // later one sees usedAt, compares its password with the one just set, and fails.
  const answers = await Promise.all(
    ['the first password', 'the second one'].map(async (password) =>
      useLink(await readLinkToken(platform, HOST, '/ResetPassword?'), password),
    ),
  )
  expect(answers.filter(({ status }) => status === 200)).toHaveLength(1)
  // The two links die in different ways: the fresh one is marked as used, and the old one is
  // removed together with the address's other resets.
  for (const link of [fresh, old]) expect((await lookUpLink(link)).code).toBe('RESET_LINK_INVALID')
  expect((await useLink(old)).body.code).toBe('RESET_LINK_INVALID')
})

it('cannot be guessed, and expires', async () => {
  await ask(HOST)
  const code = await readSixDigits(platform, HOST)
  // Eight wrong codes are allowed in fifteen minutes. The choice between two codes makes sure that
  // the guess is wrong even if the real code happens to be 000000.
  for (let tries = 0; tries < 8; tries += 1) await useCode(code === '000000' ? '000001' : '000000')
  // The ninth try has the right code, but the wait is checked before the code is looked up.
  expect((await useCode(code)).status).toBe(429)
  // One hour and one second ahead, the fifteen-minute wait is over and the reset has outlived its
  // hour. The answer is therefore 400 and no longer 429.
  await platform.call('POST', '/local/clock', { body: { aheadMs: 3_600_000 + 1000 } })
  expect((await useCode(code)).status).toBe(400)
})

it('still works for the owner after others have typed wrong codes for their address', async () => {
  // Nine tries exceed the eight allowed, so codes for this address are now refused. The link still
  // works because its route does not look at that count.
  for (let tries = 0; tries < 9; tries += 1) await useCode('000000')
  await ask(HOST)
  const link = await readLinkToken(platform, HOST, '/ResetPassword?')
  expect((await useLink(link)).status).toBe(200)
  // The answer for a used link tells whether a password is right. This must not help to guess it.
  const guesses = []
  // The successful reset has cleared its own count, so eight wrong passwords get 400 and the ninth
  // gets 429.
  for (let tries = 0; tries < 9; tries += 1) guesses.push((await useLink(link, 'another password')).status)
  expect(guesses).toEqual([...Array<number>(8).fill(400), 429])
})

it('checks at most fifty wrong codes from one network, for however many addresses', async () => {
  // Every guess goes to a different address, so none of them comes near the limit of eight per
  // address. Only the count for the network can stop them.
  const guess = (at: number) =>
    post('recoveryWithCode', { email: `${at}@example.com`, code: '123456', password: NEW_PASSWORD })
  // All sixty are sent at once. The route checks the wait and counts the failure without awaiting
  // anything in between, so simultaneous guesses cannot slip past the count: fifty get 400 and ten
  // do not.
  const answers = await Promise.all(Array.from({ length: 60 }, (_, index) => guess(index)))
  expect(answers.filter(({ status }) => status === 400)).toHaveLength(50)
  await ask(HOST)
  // Even from the network that is now blocked for codes, the owner can still use the link.
  expect((await useLink(await readLinkToken(platform, HOST, '/ResetPassword?'))).status).toBe(200)
})
