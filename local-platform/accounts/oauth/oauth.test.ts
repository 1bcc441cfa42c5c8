/*
 * Drives the authorization code flow over HTTP against one running platform, with the local
 * automation service as the client. Several tests first let that service build its request, then
 * sign somebody in and post the same fields to the authorize route, as the page would. Where HTTP
 * alone would be a detour, they read or write the records directly. Nothing is reset between the
 * tests, so grants are counted by account.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { digestOf } from '../../ground/oneTimeSecrets'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'
import { TEAM_MEMBERS, USERS } from '../users/users'
import { GRANTS } from './grants'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
afterAll(() => platform.stop())

/**
 * Redirects are not followed, because the tests read the location, the cookie and the status of
 * the redirect itself.
 */
const connect = (request: RequestInit = {}) =>
  fetch(`${platform.origin}/api/outside/automation/connect`, { redirect: 'manual', ...request })

/**
 * The automation service's request to the page, and the cookie by which it recognizes this request
 * later.
 */
async function startConnecting() {
  const start = await connect({ method: 'POST' })
  const api = new URL(start.headers.get('location') ?? '', platform.origin)
  // This second hop is the API's own authorize route, which passes its query on to the page of the
  // same name.
  const page = await fetch(api, { redirect: 'manual' })
  const wish = new URL(page.headers.get('location') ?? '', platform.origin)
  expect(wish.pathname).toBe('/oauth/authorize')
  // Only the name and value of the cookie are kept. Attributes after the first semicolon are not
  // part of what a browser sends back.
  return {
    wish: Object.fromEntries(wish.searchParams),
    cookie: start.headers.get('set-cookie')?.split(';', 1)[0] ?? '',
  }
}

it('connects a registered service to the signed-in account', async () => {
  const { wish, cookie } = await startConnecting()
  const token = await platform.signIn()
  const { body } = await platform.call('POST', '/api/oauth/authorize', { token, body: wish })
  const comeBack = (headers = {}) => fetch(body.redirectUrl, { headers }).then((answer) => answer.text())

  const news = async () => (await readMessages(platform, 'host@example.com'))[0]?.subject

  // A link with somebody else's code must not connect that account here. Its owner must get no
  // notice either.
  expect(await comeBack()).toContain('Halvo is not connected')
  expect(await news()).not.toBe('Your workspace has a new connection')
  // This also shows that the visit without the cookie did not use up the code, which can be
  // exchanged just once.
  expect(await comeBack({ cookie })).toContain('Your automations work with host@example.com.')
  expect(await news()).toBe('Your workspace has a new connection')
  // The exchange has set codeDigest to null, so the same code finds no grant any more.
  expect(await comeBack({ cookie })).toContain('Halvo is not connected')
})

it('ends the connections of a member who leaves the team', async () => {
  const { records } = platform
  const member = records
    .of(TEAM_MEMBERS)
    .list()
    .find(({ status }) => status === 'active')
  const user = records.of(USERS).need(member?.userId ?? '')
  const { wish } = await startConnecting()
  const token = await platform.signIn(user.email)
  await platform.call('POST', '/api/oauth/authorize', { token, body: wish })
  // The grant exists as soon as the code is issued, even though no service has exchanged it here.
  expect(records.of(GRANTS).count({ ownerId: user.id })).toBe(1)
  const owner = await platform.signIn(records.of(USERS).need(member?.ownerId ?? '').email)
  await platform.call('DELETE', `/api/team/members/${member?.id}`, { token: owner })
  expect(records.of(GRANTS).count({ ownerId: user.id })).toBe(0)
})

it('starts no connection from a link or a form on another site', async () => {
  const foreign = { Origin: 'https://attacker.example', 'Sec-Fetch-Site': 'cross-site' }
  const answers = [await connect(), await connect({ method: 'POST', headers: foreign })]
  expect(answers.map(({ status, headers }) => [status, headers.get('location')])).toEqual([
    [404, null],
    [403, null],
  ])
})

// Each row spoils one field of an otherwise valid request, so the refusal must come from that
// field.
it.each([
  ['an unknown service', { client_id: 'somebody' }],
  ['another address', { redirect_uri: 'https://attacker.example.com/' }],
  ['a longer address', { redirect_uri: 'REGISTERED/../elsewhere' }],
  ['another way', { response_type: 'token' }],
])('gives no code to %s', async (_, change) => {
  // The registered address contains the platform's origin, which is unknown when the table is
  // built, so REGISTERED is filled in here. The longer address starts with the registered one but
  // resolves to /api/outside/automation/elsewhere. It is refused because needClient compares whole
  // strings.
  const { wish } = await startConnecting()
  const asked = Object.entries({ ...wish, ...change }).map(([name, value]) => [
    name,
    value.replace('REGISTERED', wish.redirect_uri ?? ''),
  ])
  const token = await platform.signIn()
  const refused = await platform.call('POST', '/api/oauth/authorize', {
    token,
    body: Object.fromEntries(asked),
  })
  expect(refused.status).toBe(400)
  expect(refused.body.redirectUrl).toBeUndefined()
})

it('tells a service whether the address of an account is proved', async () => {
  const verdicts = []
  for (const isAddressUnproved of [undefined, true] as const) {
    const account = { email: `${isAddressUnproved}@example.com`, name: 'Eva', passwordHash: null }
    const user = platform.records.of(USERS).create({ ...account, ownsWorkspace: true, isAddressUnproved })
    // findGrant searches by accessDigest alone, so the other fields can hold fillers. The flag
    // also goes into the email, which gives the two accounts different addresses.
    const wish = { userId: user.id, clientId: 'x', redirectUri: 'x', scope: '', codeExpiresAt: '' }
    const token = `access of ${user.id}`.replaceAll(' ', '-')
    platform.records.of(GRANTS).create({ ...wish, codeDigest: null, accessDigest: digestOf(token) })
    verdicts.push((await platform.call('GET', '/api/oauth/me', { token })).body.email_verified)
  }
  expect(verdicts).toEqual([true, false])
})
