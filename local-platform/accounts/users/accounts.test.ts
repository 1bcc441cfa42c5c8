/*
 * Checks sign-in, sessions, profiles and account deletion from the outside, by sending requests to
 * one test platform that all tests share. It starts once, and a reset before each test keeps one
 * test's accounts and sessions out of the next. Time passes by a request that moves the platform's
 * clock, so days go by without waiting. Whether a session still lives is judged by whether its
 * token opens the profile.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'
import { SIGN_INS } from './signIns'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
beforeEach(() => platform.call('POST', '/local/reset'))
afterAll(() => platform.stop())

/**
 * Any answer but 200 counts as dead, so a failing profile route would look like an ended session.
 */
const isAlive = async (token: string) =>
  (await platform.call('GET', '/api/auth/profile', { token })).status === 200
/**
 * Asks for a remembered session, which is what sets the cookie. The test about pauses sends its
 * own request, because it needs a session that is not remembered.
 */
const logIn = (email: string, password: string) =>
  platform.call('POST', '/api/auth/login', { body: { email, password, remember: true } })

describe('sign-in', () => {
  it('answers a wrong password and an unknown address alike, then asks to wait', async () => {
    const wrong = await logIn('host@example.com', 'wrong')
    expect(wrong).toMatchObject({ status: 400, body: { message: 'Incorrect email or password' } })
    expect((await logIn('nobody@example.com', 'wrong')).body).toEqual(wrong.body)
    // Tries at the same time count as much as tries one after another.
    const answers = await Promise.all(Array.from({ length: 20 }, () => logIn('host@example.com', 'wrong')))
    // One wrong try came before these 20. With the nine answered here that makes ten, and the
    // other eleven are turned away.
    expect(answers.filter(({ status }) => status === 400)).toHaveLength(9)

    // Even the right password is refused while the wait lasts, so an answer gives no hint that a
    // guess was right.
    const refused = await logIn('host@example.com', PASSWORD)
    expect(refused).toMatchObject({ status: 429, body: { code: 'SIGN_IN_RATE_LIMITED' } })
    // Moves the clock by exactly the wait that the refusal named, so the answer must not promise
    // too short a time. The next sign-in also shows that spaces and capitals in the address don't
    // matter.
    await platform.call('POST', '/local/clock', { body: { aheadMs: refused.body.retryAfterSeconds * 1000 } })
    expect((await logIn(' Host@Example.com ', PASSWORD)).status).toBe(200)
  })

  it('gives the remembered session back from the cookie until the person signs out', async () => {
    const { headers, body } = await logIn('host@example.com', PASSWORD)
    // Keeps only the name and value, as a browser would send them back, and drops attributes such
    // as HttpOnly.
    const cookie = headers.get('set-cookie')?.split(';', 1)[0] ?? ''
    expect(headers.get('set-cookie')).toMatch(/HttpOnly; SameSite=Lax/)
    const restore = (more = {}) =>
      platform.call('GET', '/api/auth/restore-token', { headers: { cookie, ...more } })
    expect((await restore()).body).toEqual({ success: true, token: body.token })
    // Browsers set this header themselves, and a page's script can't change it. It tells a page
    // load in a frame from a fetch by the interface.
    const onStage = await restore({ 'Sec-Fetch-Dest': 'iframe' })
    expect(onStage.body, 'a page that opens the address shows no token').toEqual({ success: false })

    await platform.call('POST', '/api/auth/clear-token?reason=signed-out', { headers: { cookie } })
    expect((await restore()).body).toEqual({ success: false })
    expect(await isAlive(body.token)).toBe(false)
    // The token is dead by now, yet this route still answers it, and says that the person signed
    // out rather than that an account is being deleted.
    const status = await platform.call('GET', '/api/auth/account-deletion-status', { token: body.token })
    expect(status.body).toEqual({ success: true, signedOut: true })
  })

  it('ends after its time and after a new password elsewhere, and cannot be forged', async () => {
    const [here, elsewhere] = [await platform.signIn(), await platform.signIn()]
    // A token has three parts joined by dots. Another person's middle part is put between this
    // person's header and signature, so the signature no longer fits what it should vouch for.
    const [header, , signature] = here.split('.')
    const [, stolen] = (await platform.signIn('other@example.com')).split('.')
    expect(await isAlive([header, stolen, signature].join('.'))).toBe(false)

    // Both refused changes must come before the successful one, which ends the session of `here`
    // that all three use.
    const change = (oldPassword: string, newPassword = 'another long password') =>
      platform.call('POST', '/api/auth/change-password', { token: here, body: { oldPassword, newPassword } })
    expect((await change('wrong')).status).toBe(400)
    expect((await change(PASSWORD, 'Short-123')).status).toBe(400)
    // The token of this browser may have been copied, so it is replaced.
    const { token: renewed } = (await change(PASSWORD)).body
    expect(await Promise.all([renewed, here, elsewhere].map(isAlive))).toEqual([true, false, false])

    await platform.call('POST', '/local/clock', { body: { aheadMs: 61 * 86_400_000 } })
    expect(await isAlive(renewed)).toBe(false)
  })

  it('ends quickly together with all others, even if a program has signed in thousands of times', async () => {
    const { call, records } = platform
    // Returns how many transactions a password change takes when the person has this many other
    // sessions.
    const countWork = async (others: number) => {
      await call('POST', '/local/reset')
      const token = await platform.signIn()
      const signIns = records.of(SIGN_INS)
      const [own] = signIns.list()
      // Copies the real session, so that all of them belong to the same person and are still open.
      for (let count = 0; count < others; count += 1) signIns.create({ ...own! })
      // The spy still runs the real method. It is set only now, so that creating the copies
      // doesn't count.
      const work = vi.spyOn(records, 'transaction')
      const body = { oldPassword: PASSWORD, newPassword: 'another long password' }
      await call('POST', '/api/auth/change-password', { token, body })
      // Only the session that replaces this browser's own is left open.
      expect(signIns.count({ userId: own!.userId, endedAt: null })).toBe(1)
      const { length } = work.mock.calls
      // Puts the real method back, so that the second run starts counting from zero.
      work.mockRestore()
      return length
    }
    expect(await countWork(100)).toBeLessThan((await countWork(1)) + 100)
  })

  it('never ends in the middle of a meeting, but in the next pause, or after a day at most', async () => {
    // Returns those of the given hours at which the session was still alive. Each look is itself a
    // request, so the list also sets how long the person pauses between requests.
    const aliveAt = async (hours: readonly number[]) => {
      await platform.call('POST', '/local/reset')
      const body = { email: 'host@example.com', password: PASSWORD, remember: false }
      const { token } = (await platform.call('POST', '/api/auth/login', { body })).body
      const alive = []
      for (const hour of hours) {
        await platform.call('POST', '/local/clock', { body: { aheadMs: hour * 3_600_000 } })
        if (await isAlive(token)) alive.push(hour)
      }
      return alive
    }
    // The session outlives the pause of 3 hours before 26, but not the 5 hours before 31.
    expect(await aliveAt([23, 26, 31])).toEqual([23, 26])
    const allDay = [21, 24, 27, 30, 33, 36, 39, 42, 45, 48, 51]
    // With a request every 3 hours there is no long pause, so the session passes 24 hours. It is
    // still alive at 45 and gone at 48, a day later.
    expect((await aliveAt(allDay)).at(-1)).toBe(45)
  })
})

describe('profile', () => {
  it('changes what a person may change, and no rights', async () => {
    const token = await platform.signIn()
    const body = { name: 'Hanna Host', adminRole: 'super_admin', isAdmin: true, email: 'x@example.com' }
    const { body: changed } = await platform.call('PATCH', '/api/auth/profile', { token, body })
    expect(changed.user).toMatchObject({ name: 'Hanna Host', email: 'host@example.com', isAdmin: false })
    // Password hashes are made with scrypt, so its name in the answer would mean that the hash was
    // sent along.
    expect(JSON.stringify(changed)).not.toContain('scrypt')
  })

  it.each([
    [{ name: { first: 'Hana' } }],
    [{ name: ' ' }],
    [{ name: null }],
    [{ phone: ['+1 555 000 0000'] }],
    [{ logo: 'javascript:alert(1)' }],
    [{ onboardingCompleted: 'yes' }],
    [{ studio_settings: 'loud' }],
    [{ installed_overlay_packs: [{}] }],
  ])("refuses %j, which other people's pages would have to show", async (body) => {
    const token = await platform.signIn()
    // Read before the refused change, to show that nothing of it was stored.
    const before = (await platform.call('GET', '/api/auth/profile', { token })).body.user
    expect((await platform.call('PATCH', '/api/auth/profile', { token, body })).status).toBe(400)
    expect((await platform.call('GET', '/api/auth/profile', { token })).body.user).toEqual(before)
  })

  it.each([
    ['host', { role: 'owner', all_rooms: true, room_ids: [] }],
    ['ada', { role: 'admin', all_rooms: true }],
    ['cole', { role: 'cohost', all_rooms: false }],
    ['remy', null],
    ['nora', null],
  ])('says what %s is in the workspace', async (name, expected) => {
    const token = await platform.signIn(`${name}@example.com`)
    const { body } = await platform.call('GET', '/api/team/me', { token })
    expect(body).toMatchObject({ success: true, data: expected })
  })
})

it('deletes an account with its records, and tells how far it is without a session', async () => {
  const token = await platform.signIn('other@example.com')
  const folder = { name: 'Mine' }
  const created = await platform.call('POST', '/api/entities/element-folder', { token, body: folder })
  const path = `/api/entities/element-folder/${created.body.id}`
  const remove = (password: string, confirmation: string) =>
    platform.call('POST', '/api/auth/delete-account', { token, body: { password, confirmation } })
  // The confirmation must match in capitals too, and the right password doesn't make up for it.
  expect((await remove(PASSWORD, 'delete')).status).toBe(400)
  expect((await remove('wrong', 'DELETE')).status).toBe(400)

  const started = await remove(PASSWORD, 'DELETE')
  expect(started.body).toMatchObject({ pending: true, completed: false })
  expect(await isAlive(token)).toBe(false)
  expect((await logIn('other@example.com', PASSWORD)).body.code).toBe('ACCOUNT_DELETION_IN_PROGRESS')
  expect((await readMessages(platform, 'other@example.com')).map(({ subject }) => subject)).toEqual([
    'Your account is being deleted',
  ])

  await platform.call('POST', '/local/clock', { body: { aheadMs: 10_000 } })
  // Moving the clock only makes the deletion due. This short real wait lets it run in the
  // background.
  await sleep(50)
  // The browser may hold either token: the one of its ended session, or the one it got when the
  // deletion started.
  for (const known of [token, started.body.deletionStatusToken]) {
    const status = await platform.call('GET', '/api/auth/account-deletion-status', { token: known })
    expect(status.body).toMatchObject({ pending: false, completed: true })
  }
  expect((await platform.call('GET', path, { token: await platform.signIn() })).status).toBe(404)
})

it('limits the size of a profile, because every request of its owner loads it', async () => {
  const token = await platform.signIn()
  const remember = async (name: string) =>
    (
      await platform.call('PATCH', '/api/auth/device-preferences', {
        token,
        body: { [name]: 'x'.repeat(60_000) },
      })
    ).status
  // Writing `camera` twice replaces its 60,000 characters and adds none. `microphone` would bring
  // the total to about 120,000, which is too much.
  expect([await remember('camera'), await remember('camera'), await remember('microphone')]).toEqual([
    200, 200, 413,
  ])
})
