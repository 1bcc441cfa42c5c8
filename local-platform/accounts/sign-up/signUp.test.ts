/*
 * Tests sign-up through the API on two platforms, one with sign-up opened and one with the
 * settings as shipped. The accounts and limits on the open one last through all tests, so their
 * order matters: the last test needs Noor's address to be taken and uses up the limit for the
 * network.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages, readSixDigits } from '../../testMailbox'

let open: TestPlatform
let shipped: TestPlatform
beforeAll(async () => {
  open = await startTestPlatform({ settings: { STUDIO_SIGNUP_DISABLED: '' } })
  shipped = await startTestPlatform()
})
afterAll(() => Promise.all([open.stop(), shipped.stop()]))

const FORM = {
  name: ' Noor New ',
  email: ' Noor@Example.com ',
  password: 'ten letters',
  acceptedTerms: true,
  ageConfirmed: true,
}
const register = (platform: TestPlatform, change: object = {}) =>
  platform.call('POST', '/api/auth/register', { body: { ...FORM, ...change } })

it('is closed as shipped, for the API too', async () => {
  expect((await register(shipped)).status).toBe(403)
})

it.each([
  [{ name: 'N' }, 'name'],
  [{ email: 'nowhere' }, 'email'],
  [{ email: 'host@example.com\u200b' }, 'email'],
  [{ password: 'nine char' }, 'password'],
  [{ ageConfirmed: false }, undefined],
])('refuses %j', async (change, field) => {
  const refused = await register(open, change)
  expect(refused.status).toBe(400)
  expect(refused.body.errors?.[0].field).toBe(field)
})

it('removes links from names, because these appear in mails to people whom the person invites', async () => {
  const { body } = await register(open, { name: 'See https://win.example', email: 'link@example.com' })
  expect(body.user.name).toBe('See win. example')
})

it('opens an account with a workspace, one for each address', async () => {
  const { headers, body } = await register(open)
  expect(body).toMatchObject({
    redirectTo: '/Onboarding',
    user: { name: 'Noor New', email: 'noor@example.com' },
  })
  expect(headers.get('set-cookie')).toContain(body.token)
  const team = await open.call('GET', '/api/team/me', { token: body.token })
  expect(team.body.data.role).toBe('owner')

  const again = await register(open)
  expect(again).toMatchObject({ status: 409, body: { code: 'ACCOUNT_EXISTS', email: 'noor@example.com' } })
})

// The first supported language wins: French is passed over for Portuguese. English in first place
// gives null, even with Spanish after it.
it.each([
  ['es-MX,es;q=0.9,en;q=0.8', 'es-ES'],
  ['fr-FR,pt;q=0.9,en;q=0.8', 'pt-BR'],
  ['en-GB,es;q=0.9', null],
])('a workspace keeps the language in which its owner signed up: %s', async (languages, locale) => {
  const from = (language: string) => ({ headers: { 'accept-language': language } })
  const body = { ...FORM, email: `${languages.slice(0, 2)}@example.com` }
  await open.call('POST', '/api/auth/register', { ...from(languages), body })
  // Signs in with other languages than at sign-up, to show that a later request doesn't change the
  // locale.
  const { token } = (await open.call('POST', '/api/auth/login', { ...from('es,pt'), body })).body
  expect((await open.call('GET', '/api/team/account', { token })).body.data.locale).toBe(locale)
})

it('limits the mails to an unproved address, but still sends what its owner needs to know', async () => {
  const email = 'typed@example.com'
  const { token } = (await register(open, { email })).body
  // 25 changes are more than the limit lets through, so the mailbox stops at 20.
  for (let changes = 0; changes < 25; changes += 1) {
    const body = { method: 'paypal', paypalEmail: `buy-now-${changes}@example.com` }
    await open.call('PUT', '/api/affiliate/payout-settings', { token, body })
  }
  expect(await readMessages(open, email)).toHaveLength(20)

  // The limit is reached by now, yet the recovery code and the notice after it must still arrive.
  await open.call('POST', '/api/auth/recovery', { body: { email } })
  const body = { email, code: await readSixDigits(open, email), password: 'a brand new password' }
  await open.call('POST', '/api/auth/recoveryWithCode', { body })
  expect((await readMessages(open, email))[0]?.text).toContain('Until now nobody had confirmed the address')
})

it('limits how many accounts are opened from one network, because each is stored', async () => {
  // Tries for a taken address count too. The tests before have used seven of the 600, so most of
  // these get 409, and the last ones 429.
  const answers = await Promise.all(Array.from({ length: 620 }, () => register(open)))
  expect(answers.filter(({ status }) => status === 409).length).toBeGreaterThan(500)
  expect(answers.at(-1)?.status).toBe(429)
})
