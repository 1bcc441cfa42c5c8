/*
 * Lets sign-ins and password changes race with the very step that should shut them out, on a
 * running test platform. In most tests four loops repeat one request until it is refused, while
 * the test resets, changes, deletes or suspends. Afterwards no token that the loops have won may
 * work, or the old password must be refused. The last test sends two changes at once instead. The
 * tests share one platform, which is reset before each of them.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'
import { CLIENT_MEMBERS } from '../../workspace/members/clientMembers'
import { USERS } from './users'

let platform: TestPlatform
beforeAll(async () => void (platform = await startTestPlatform({ seed: 'checks' })), 30_000)
beforeEach(() => platform.call('POST', '/local/reset'))
afterAll(() => platform.stop())

const NEW_PASSWORD = 'a brand new password'
const post = (path: string, body: object, token?: string) =>
  platform.call('POST', `/api/${path}`, { body, token })
const logIn = (email: string, password = PASSWORD) => post('auth/login', { email, password, remember: true })
const isAlive = async (token: string) => (await platform.call('GET', '/api/rooms', { token })).status === 200
const idOf = (email: string) => platform.records.of(USERS).find({ email })?.id ?? ''

async function resetPassword(email: string) {
  await post('auth/recovery', { email })
  // Searches for the mail with a code, because the other requests send mails, too.
  const mail = (await readMessages(platform, email)).find(({ text }) => text.includes('Your reset code is'))
  const code = /\b\d{6}\b/.exec(mail?.text ?? '')?.[0]
  return post('auth/recoveryWithCode', { email, code, password: NEW_PASSWORD })
}

/** Sends the same request in four parallel loops. Each ends when it is refused. */
function keepTrying(send: () => Promise<{ status: number; body: { token?: string } }>) {
  const tokens: string[] = []
  const loops = Array.from({ length: 4 }, async () => {
    // Nothing but an answer other than 200 ends a loop, so `end` would wait without end if the
    // sender were never shut out. A right password clears the count of tries, so the limit on
    // sign-ins doesn't stop the loops early.
    for (;;) {
      const { status, body } = await send()
      if (status !== 200) return
      if (body.token) tokens.push(body.token)
    }
  })
  return { tokens, end: () => Promise.all(loops) }
}

describe('a thief who signs in at the same moment is signed out', () => {
  const OTHER = 'other@example.com'
  const ways: [string, string, (token: string) => Promise<{ status: number }>][] = [
    ['a reset', OTHER, () => resetPassword(OTHER)],
    [
      'a changed password',
      OTHER,
      (token) => post('auth/change-password', { oldPassword: PASSWORD, newPassword: NEW_PASSWORD }, token),
    ],
    [
      'the deletion of the account',
      OTHER,
      (token) => post('auth/delete-account', { password: PASSWORD, confirmation: 'DELETE' }, token),
    ],
    [
      'the staff’s word',
      OTHER,
      async () => {
        const stella = await platform.signIn('stella@example.com')
        return post(`admin/platform/users/${idOf(OTHER)}/access`, { mode: 'disable' }, stella)
      },
    ],
    [
      'a suspension by the client',
      'maya@northlight.example.com',
      async () => {
        const userId = idOf('maya@northlight.example.com')
        const member = platform.records.of(CLIENT_MEMBERS).find({ userId })
        const token = await platform.signIn('alma@example.com')
        const body = { status: 'suspended' }
        return platform.call('PATCH', `/api/agency/members/${member?.id}`, { token, body })
      },
    ],
  ]
  it.each(ways)('by %s', async (_, email, close) => {
    const own = await platform.signIn(email)
    const thief = keepTrying(() => logIn(email))
    // Gives the loops time to have requests under way. The race is about a sign-in whose password
    // was checked before the account was closed and which finishes after it.
    await sleep(150)
    expect((await close(own)).status).toBe(200)
    await thief.end()
    // With no tokens the next check would pass without having tested anything.
    expect(thief.tokens.length).toBeGreaterThan(0)
    expect(await Promise.all(thief.tokens.map(isAlive))).not.toContain(true)
  })
})

it('never lets a change with the old password undo a reset', async () => {
  const email = 'ada@example.com'
  let token = await platform.signIn(email)
  // Old and new password are the same, so that the loops can repeat the change until the reset
  // makes the old one wrong.
  const change = { oldPassword: PASSWORD, newPassword: PASSWORD }
  const thief = keepTrying(async () => {
    const answer = await post('auth/change-password', change, token)
    // A remembered sign-in gets a new token with the change, and the former one stops working.
    token = answer.body.token ?? token
    return answer
  })
  await sleep(150)
  expect((await resetPassword(email)).status).toBe(200)
  await thief.end()
  // Had a late change undone the reset, the old password would give 200 and the new one 400.
  expect([(await logIn(email)).status, (await logIn(email, NEW_PASSWORD)).status]).toEqual([400, 200])
})

it('accepts only one of two changes that are sent at once, because the other names an old password', async () => {
  const email = 'ada@example.com'
  // This sign-in isn't remembered, so the first change doesn't renew its token. The second is then
  // refused for its old password, not for an outdated token.
  const { token } = (await post('auth/login', { email, password: PASSWORD })).body
  const wishes = [NEW_PASSWORD, 'the password of a thief']
  const change = (newPassword: string) =>
    post('auth/change-password', { oldPassword: PASSWORD, newPassword }, token)
  const isTaken = (await Promise.all(wishes.map(change))).map(({ status }) => status === 200)
  const opens = (await Promise.all(wishes.map((wish) => logIn(email, wish)))).map(
    ({ status }) => status === 200,
  )
  expect(isTaken.filter(Boolean)).toHaveLength(1)
  // Compared by position: if the first change was taken, both lists are true, false. The accepted
  // password must be the one that signs in.
  expect(opens).toEqual(isTaken)
})
