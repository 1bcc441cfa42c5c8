/*
 * Drives the second factor from outside, through HTTP calls to a running test platform, and reads
 * codes and links from its test mailbox. Most tests log in with a password, take the challenge
 * from the answer, have a code sent or compute one, and hand both back to a verify route. Expiry,
 * waits and grace periods are reached by moving the platform's clock, not by sleeping. All tests
 * share one platform, so each relies on the reset before it. The people and phones are those that
 * the family's seed creates.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readLinkToken, readMessages, readSixDigits } from '../../testMailbox'
import { USERS } from '../users/users'
import { FACTORS } from './factors'
import { SEEDED_APP_KEY } from './secondFactorFamily'
import { codeOfStep, fromBase32, stepAt } from './totp'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
})
// Tests use up limits, move the clock and change passwords, so without this reset the outcome of
// one would depend on those before it.
beforeEach(() => platform.call('POST', '/local/reset'))
afterAll(() => platform.stop())

const TESS_PHONE = '+12015550123'
/**
 * Whatever is in `more` is spread into the call options, which is how a session token or headers
 * get in.
 */
const post = (path: string, body: object, more: object = {}) =>
  platform.call('POST', `/api/auth/mfa/${path}`, { body, ...more })
/**
 * The cookie is the one a browser would send back; with a remembered-device cookie in it the
 * answer can hold a token instead of a challenge.
 */
const logIn = (name: string, cookie = '') =>
  platform.call('POST', '/api/auth/login', {
    body: { email: `${name}@example.com`, password: PASSWORD, remember: true },
    headers: { cookie },
  })
const challengeOf = async (name: string): Promise<string> => (await logIn(name)).body.mfa.challenge
/**
 * Callers give the whole lead over real time, not an increment: a loop passes 31, 62, 93 and then
 * 124 seconds.
 */
const moveClock = (aheadMs: number) => platform.call('POST', '/local/clock', { body: { aheadMs } })
/**
 * Computed from this process's own time, not from the platform's moved clock. `aheadMs` picks a
 * later step when a second, different code is needed.
 */
const appCode = (key: string, aheadMs = 0) => codeOfStep(fromBase32(key), stepAt(Date.now() + aheadMs))
/**
 * Keeps only the name=value part of each Set-Cookie header and joins the parts the way a Cookie
 * request header expects.
 */
const cookiesOf = (headers: Headers) =>
  headers
    .getSetCookie()
    .map((cookie) => cookie.split(';', 1)[0])
    .join('; ')

describe('a text message', () => {
  it('lets in people who have the phone, and nobody with the password alone', async () => {
    const { body } = await logIn('tess')
    expect(body).toEqual({
      success: true,
      mfa: { required: true, mode: 'challenge', challenge: expect.any(String), maskedPhone: '••• ••• 0123' },
    })
    const { challenge } = body.mfa
    // No text has been sent yet, so an empty code must not pass for a match with a code that does
    // not exist.
    expect((await post('verify', { challenge, code: '' })).body.code).toBe('MFA_CODE_INVALID')
    // A phone named in the body is ignored for someone who already has one on file. The call still
    // answers 200, but the text goes to the phone on file and the other inbox stays empty.
    expect((await post('send', { challenge, phone: '+12015550199' })).status).toBe(200)
    expect(await readMessages(platform, '+12015550199')).toEqual([])

    const code = await readSixDigits(platform, TESS_PHONE)
    const signedIn = await post('verify', { challenge, code })
    expect(signedIn.body).toMatchObject({ success: true, user: { email: 'tess@example.com' } })
    const { token } = signedIn.body
    expect((await platform.call('GET', '/api/auth/profile', { token })).status).toBe(200)
    // Success uses up the challenge, so repeating the same correct pair fails on the challenge and
    // not on the code.
    expect((await post('verify', { challenge, code })).body.code).toBe('MFA_CHALLENGE_EXPIRED')
  })

  it('is accepted from a network where the person has signed in before, however many wrong codes others type there', async () => {
    const signIn = async (name: string, phone: string) => {
      const challenge = await challengeOf(name)
      await post('send', { challenge })
      return (await post('verify', { challenge, code: await readSixDigits(platform, phone) })).status
    }
    // This first success is what makes the network a known one for Tess. The wrong codes must come
    // after it.
    expect(await signIn('tess', TESS_PHONE)).toBe(200)
    // Seven accounts with eight wrong codes each make 56 failures from one network, while no
    // single challenge gets more than eight.
    for (const name of ['nora', 'ada', 'rosa', 'cole', 'other', 'klara', 'dorian']) {
      const token = await platform.signIn(`${name}@example.com`)
      const { challenge } = (await post('enroll/start', { password: PASSWORD }, { token })).body.mfa
      for (let tries = 0; tries < 8; tries += 1) await post('verify', { challenge, code: '000000' })
    }
    // Both type the right code from the same network. Tess has signed in from here before and gets
    // 200; Bea has not and gets 429.
    expect([await signIn('tess', TESS_PHONE), await signIn('bea', '+12015550124')]).toEqual([200, 429])
  })

  it('still comes after somebody else has used up the texts for setting up the same phone', async () => {
    const token = await platform.signIn('nora@example.com')
    const statuses = []
    // Each round starts a new enrolment, so the wait between two texts of one challenge does not
    // interfere. Five texts go out and the sixth is refused.
    for (let texts = 0; texts < 6; texts += 1) {
      const { mfa } = (await post('enroll/start', { password: PASSWORD }, { token })).body
      statuses.push((await post('send', { challenge: mfa.challenge, phone: TESS_PHONE })).status)
    }
    expect(statuses).toEqual([200, 200, 200, 200, 200, 429])
    // Texts for signing in are not held back by the limit that the setup texts have just reached,
    // or the owner of the phone would be shut out.
    expect((await post('send', { challenge: await challengeOf('tess') })).status).toBe(200)
  })

  it('goes to few unproved phones of accounts in one network, until these prove their addresses', async () => {
    const { records, signIn } = platform
    const statuses: number[] = []
    // Leaving out the second argument writes undefined to the user, which lifts the unproved mark
    // set by an earlier call.
    const textAll = async (names: readonly string[], isAddressUnproved?: true) => {
      for (const name of names) {
        const email = `${name}@example.com`
        records.of(USERS).update(records.of(USERS).find({ email })!.id, { isAddressUnproved })
        const { mfa } = (await post('enroll/start', { password: PASSWORD }, { token: await signIn(email) }))
          .body
        // The number of statuses so far gives each text a phone of its own, from +12015551000
        // upwards, so that limits per phone and the resend wait stay out of the count.
        for (let texts = 0; texts < 5; texts += 1)
          statuses.push(
            (await post('send', { challenge: mfa.challenge, phone: `+1201555${1000 + statuses.length}` }))
              .status,
          )
      }
      // splice(0) empties the shared list while reading it, so the next call counts from zero
      // again.
      return statuses.splice(0).filter((status) => status === 200).length
    }
    const names = ['nora', 'ada', 'rosa', 'cole', 'other', 'klara', 'dorian']
    // Seven accounts try five texts each, 35 in all, and 30 get through. The last account alone
    // then sends its five once its address counts as proved, although the network's allowance was
    // spent.
    expect(await textAll(names, true)).toBe(30)
    expect(await textAll(names.slice(-1))).toBe(5)
  })

  it('can be sent again after a wait, with the same code, and only a few times', async () => {
    const challenge = await challengeOf('tess')
    const first = await post('send', { challenge })
    const code = await readSixDigits(platform, TESS_PHONE)
    const early = await post('send', { challenge })
    expect(early).toMatchObject({ status: 429, body: { code: 'MFA_RESEND_NOT_READY' } })
    // A refused early attempt leaves the waiting time as it was; it does not start a new one.
    expect(early.body.resendAfter).toBe(first.body.resendAfter)

    // Four more texts follow the first, each 31 seconds of platform time after the one before,
    // which is just enough for the wait to be over. The sixth, at 155 seconds, meets the limit on
    // the number of texts instead.
    for (let texts = 1; texts < 5; texts += 1) {
      await moveClock(texts * 31_000)
      expect((await post('send', { challenge })).status).toBe(200)
    }
    // Resending repeats the code, so a person may type it from whichever text arrives first.
    expect(await readSixDigits(platform, TESS_PHONE)).toBe(code)
    await moveClock(5 * 31_000)
    const refused = await post('send', { challenge })
    expect(refused).toMatchObject({ status: 429, body: { code: 'MFA_RATE_LIMITED' } })
    expect(refused.body.retryAfterMs).toBeLessThanOrEqual(3_600_000)
  })

  it('may have arrived even if that was not confirmed', async () => {
    // The fault applies to one text only: the platform reports a failure although the message is
    // delivered.
    await platform.call('POST', '/local/faults', { body: { switch: 'text.unconfirmed', times: 1 } })
    const challenge = await challengeOf('tess')
    const unsure = await post('send', { challenge })
    expect(unsure).toMatchObject({ status: 503, body: { code: 'MFA_SEND_UNCONFIRMED' } })
    // Even the 503 answer carries a resend time, and the code that arrived still works. A client
    // should therefore keep the code field open after this error.
    expect(unsure.body.resendAfter).toBeGreaterThan(Date.now())
    const code = await readSixDigits(platform, TESS_PHONE)
    expect((await post('verify', { challenge, code })).status).toBe(200)
  })

  it('cannot be guessed, and expires', async () => {
    const challenge = await challengeOf('tess')
    await post('send', { challenge })
    const code = await readSixDigits(platform, TESS_PHONE)
    // Picks a code that is sure to be wrong, even in the rare case that the real one is 000000.
    const wrong = code === '000000' ? '000001' : '000000'
    // Eight wrong codes exhaust the challenge. The ninth attempt is refused although its code is
    // right, which shows that the limit is checked before the code counts.
    for (let tries = 0; tries < 8; tries += 1) await post('verify', { challenge, code: wrong })
    expect((await post('verify', { challenge, code })).body.code).toBe('MFA_RATE_LIMITED')
    // The notice is needed because the person who types codes knows the password.
    const [notice, ...others] = await readMessages(platform, 'tess@example.com')
    // The owner gets exactly one notice, although refused attempts went on after the limit was
    // reached.
    expect([notice?.subject, others]).toEqual(['Too many wrong sign-in codes', []])
    // Once the challenge has run out, the answer changes from rate limited to expired: a new
    // sign-in is needed, not more patience.
    await moveClock(15 * MINUTE_MS + 1000)
    expect((await post('verify', { challenge, code })).body.code).toBe('MFA_CHALLENGE_EXPIRED')
  })
})

describe('a remembered browser', () => {
  // Signs in by text with the remember option on and returns the cookies that the browser would
  // keep.
  const provePhone = async (name: string, phone: string) => {
    const challenge = await challengeOf(name)
    await post('send', { challenge })
    const code = await readSixDigits(platform, phone)
    return cookiesOf((await post('verify', { challenge, code, rememberDevice: true })).headers)
  }

  it('skips the step for 30 days, for that person alone', async () => {
    const cookie = await provePhone('tess', TESS_PHONE)
    expect((await logIn('tess', cookie)).body.token).toEqual(expect.any(String))
    // The cookie's name contains the user's id, so Tess's cookie is not even looked at when Bea
    // signs in on the same browser.
    expect((await logIn('bea', cookie)).body.mfa.required).toBe(true)
    // The test goes on sending the cookie after its Max-Age, so it is the expiry stored on the
    // platform that ends the 30 days.
    await moveClock(30 * DAY_MS + 1000)
    expect((await logIn('tess', cookie)).body.mfa.required).toBe(true)
  })

  it('is forgotten after a new password', async () => {
    const cookie = await provePhone('tess', TESS_PHONE)
    const { token } = (await logIn('tess', cookie)).body
    // Old and new password are the same, so logIn keeps working afterwards. The change alone makes
    // the platform forget the browser.
    const body = { oldPassword: PASSWORD, newPassword: PASSWORD }
    await platform.call('POST', '/api/auth/change-password', { token, body })
    expect((await logIn('tess', cookie)).body.mfa.required).toBe(true)
  })

  it('is never remembered for staff', async () => {
    // The code is accepted and the remember option is sent, yet no device cookie comes back for an
    // account with an admin role.
    const cookie = await provePhone('simon', '+12015550125')
    expect(cookie).not.toContain('halvo_device')
    expect((await logIn('simon', cookie)).body.mfa.required).toBe(true)
  })
})

describe('an authenticator app', () => {
  it('gives codes that count once', async () => {
    const { mfa } = (await logIn('otto')).body
    expect(mfa).toMatchObject({ method: 'totp', methods: ['totp'], mode: 'challenge' })
    const code = appCode(SEEDED_APP_KEY)
    const used = { challenge: mfa.challenge, code, method: 'totp' }
    expect((await post('totp/verify', used)).body).toMatchObject({ success: true, member: null })
    // The second try has a fresh challenge, so the refusal can only be due to the app code having
    // been used already.
    const again = { ...used, challenge: await challengeOf('otto') }
    expect((await post('totp/verify', again)).body.code).toBe('MFA_CODE_INVALID')
  })

  it('can be replaced by a text where a phone is on file', async () => {
    const { mfa } = (await logIn('bea')).body
    expect(mfa).toMatchObject({ methods: ['sms', 'totp'], phoneLast4: '0124' })
    const { challenge } = mfa
    expect((await post('totp/send', { challenge })).body).toEqual({ success: true, phoneLast4: '0124' })
    const code = await readSixDigits(platform, '+12015550124')
    // The code is right but named as coming from the app, so it is checked against the wrong
    // factor and refused. That failure leaves the text's code usable for the next line.
    expect((await post('totp/verify', { challenge, code, method: 'totp' })).status).toBe(400)
    expect((await post('totp/verify', { challenge, code, method: 'sms' })).body.token).toBeTruthy()
  })
})

describe('setting up', () => {
  it('is asked for at the sign-in once it is due, by app or by text', async () => {
    // Emil is seeded with a due time of now and no factor, so his first sign-in already demands
    // the setup.
    const { mfa } = (await logIn('emil')).body
    expect(mfa).toMatchObject({ mode: 'enroll', methods: ['sms', 'totp'], email: 'emil@example.com' })
    expect(mfa.setupUri).toContain(`secret=${mfa.setupKey}`)
    const code = appCode(mfa.setupKey)
    expect((await post('totp/verify', { challenge: mfa.challenge, code, method: 'totp' })).status).toBe(200)
    expect((await logIn('emil')).body.mfa).toMatchObject({ mode: 'challenge', methods: ['totp'] })
  })

  it('cannot replace a factor that was set up meanwhile, nor outlive the password', async () => {
    // All three challenges are issued before any factor exists, so each is valid at first. What
    // happens afterwards has to invalidate them.
    const [thief, owner, late] = [(await logIn('emil')).body, (await logIn('emil')).body, await logIn('emil')]
    const enroll = ({ mfa }: { mfa: { challenge: string; setupKey: string } }) =>
      post('totp/verify', { challenge: mfa.challenge, code: appCode(mfa.setupKey), method: 'totp' })
    expect((await enroll(owner)).status).toBe(200)
    expect((await enroll(thief)).body.code).toBe('MFA_ALREADY_ENROLLED')

    const email = 'emil@example.com'
    await platform.call('POST', '/api/auth/recovery', { body: { email } })
    const reset = { email, code: await readSixDigits(platform, email), password: 'another long password' }
    await platform.call('POST', '/api/auth/recoveryWithCode', { body: reset })
    // A factor exists by now, yet the answer is expired and not already enrolled: the password
    // reset ended the challenge itself.
    expect((await enroll(late.body)).body.code).toBe('MFA_CHALLENGE_EXPIRED')
  })

  it('ends with the password that is reset by mail while it is new, and never after', async () => {
    const newPassword = 'a wholly new password'
    // Resets the password by mail and signs in with it. A token in the answer means that no second
    // factor was asked for, so the old one is gone. The login gets the reset's body as it is, with
    // a code it has no use for.
    const isLetInAfterReset = async (name: string) => {
      const email = `${name}@example.com`
      await platform.call('POST', '/api/auth/recovery', { body: { email } })
      const reset = { email, code: await readSixDigits(platform, email), password: newPassword }
      await platform.call('POST', '/api/auth/recoveryWithCode', { body: reset })
      const { body } = await platform.call('POST', '/api/auth/login', { body: reset })
      return Boolean(body.token)
    }
    // Signs in with the seeded password, so it has to run before that person's password is reset.
    // The phone read here is Tess's.
    const readCodeFor = async (name: string) => {
      const { challenge } = (await logIn(name)).body.mfa
      await post('send', { challenge })
      return { challenge, code: await readSixDigits(platform, '+12015550123') }
    }
    // A thief can set up a first factor with only the password.
    const { mfa } = (await logIn('emil')).body
    const code = appCode(mfa.setupKey)
    const { token } = (await post('totp/verify', { challenge: mfa.challenge, code, method: 'totp' })).body
    const passwords = { oldPassword: PASSWORD, newPassword }
    await platform.call('POST', '/api/auth/change-password', { token, body: passwords })
    expect((await readMessages(platform, 'emil@example.com'))[0]?.text).toContain('set up only lately')
    // Emil's factor was set up moments ago, so the mailed reset removes it and he gets straight
    // in.
    expect(await isLetInAfterReset('emil')).toBe(true)

    // Simon's factor is just as new, but staff keep theirs whatever its age.
    expect(await isLetInAfterReset('simon'), 'of staff').toBe(false)
    // After four days the seeded factors no longer count as new, so Otto's survives the reset.
    await moveClock(4 * DAY_MS)
    expect(await isLetInAfterReset('otto')).toBe(false)

    // Two of her codes are enough for a thief to replace the phone.
    const sms = await readCodeFor('tess')
    const thief = (await post('verify', sms)).body
    // The whole sign-in answer is passed as call options, because it carries the token that the
    // settings routes need.
    const { challenge } = (await post('settings/start', { action: 'set_sms' }, thief)).body
    await post('settings/send', { challenge }, thief)
    const second = await readSixDigits(platform, '+12015550123')
    await post('settings/verify', { challenge, method: 'sms', code: second }, thief)
    await post('settings/sms/send', { challenge, phone: '+12025550177' }, thief)
    const his = await readSixDigits(platform, '+12025550177')
    expect((await post('settings/sms/confirm', { challenge, code: his }, thief)).body.stage).toBe('done')
    // Tess's account is as old as Otto's, but her phone was replaced just now. Newness is counted
    // from the last replacement, so the reset by mail lets her back in.
    expect(await isLetInAfterReset('tess')).toBe(true)
  })

  it('warns people who are signed in, then stops them until their phone is proven', async () => {
    const token = await platform.signIn('greta@example.com')
    const profile = () => platform.call('GET', '/api/auth/profile', { token })
    // Greta's setup is due three days after the seeding, so more than two must be left here. Four
    // days on, the same session is stopped with 403.
    expect((await profile()).body.user.mfaGraceUntil).toBeGreaterThan(Date.now() + 2 * DAY_MS)
    await moveClock(4 * DAY_MS)
    expect(await profile()).toMatchObject({ status: 403, body: { code: 'MFA_REQUIRED' } })

    // An open session alone would let a stranger set up a phone, and lock the owner out.
    expect((await post('enroll/start', {}, { token })).body.code).toBe('PASSWORD_INCORRECT')
    const password = PASSWORD
    const { challenge, mode } = (await post('enroll/start', { password }, { token })).body.mfa
    expect(mode).toBe('enroll')
    // A rejected number does not spend the challenge; the next line uses it again with a proper
    // one.
    expect((await post('send', { challenge, phone: '12' })).body.code).toBe('MFA_PHONE_REJECTED')
    // The number is typed in a local format, and the text arrives at its international form.
    await post('send', { challenge, phone: '(201) 555-0177' })
    const code = await readSixDigits(platform, '+12015550177')
    // A code counts only for the phone it was sent to. Otherwise someone could prove one phone and
    // register another.
    const other = { challenge, code, phone: '+12015550178' }
    expect((await post('verify', other)).body.code).toBe('MFA_CODE_INVALID')
    expect((await post('verify', { ...other, phone: '+12015550177' })).status).toBe(200)
    // The session that was blocked works again with its old token; no new sign-in is needed.
    expect((await profile()).status).toBe(200)
    expect((await post('enroll/start', {}, { token })).body.code).toBe('MFA_ALREADY_ENROLLED')
  })
})

describe('a lost phone', () => {
  const TESS = 'tess@example.com'
  // The request token goes to the browser that asks, while the confirm and cancel tokens go out by
  // mail. Only someone who reads the mailbox can move the recovery on or stop it.
  const ask = async () => {
    const asked = await post('recovery/request', { challenge: await challengeOf('tess') })
    const confirmToken = await readLinkToken(platform, TESS, 'action=confirm')
    const cancelToken = await readLinkToken(platform, TESS, 'action=cancel')
    return { ...asked.body, confirmToken, cancelToken }
  }
  const stateOf = async (requestToken: string) =>
    (await post('recovery/status', { requestToken })).body.recovery?.state

  it('is replaced after confirmation, a waiting period and a review, with the app that was on it', async () => {
    const factors = platform.records.of(FACTORS)
    const holderOf = (wanted: string | null) => factors.list().find(({ phone }) => phone === wanted)
    // Gives Tess the app key of the one seeded factor without a phone, so that she has both a
    // phone and an app to lose.
    factors.update(holderOf(TESS_PHONE)?.id ?? '', { appKey: holderOf(null)?.appKey })
    // An app code counts once, so each sign-in needs a step of its own: step 1 asks for the code
    // 30 seconds ahead, which is accepted too.
    const signIn = async (step: number) => {
      const code = appCode(SEEDED_APP_KEY, step * 30_000)
      return (await post('totp/verify', { challenge: await challengeOf('tess'), method: 'totp', code })).body
        .token
    }
    const isIn = async (token: string) => (await platform.call('GET', '/api/rooms', { token })).status === 200
    const [onLostPhone, onLaptop] = [await signIn(0), await signIn(1)]
    const { requestToken, confirmToken } = await ask()
    expect(requestToken).toMatch(/^[\w-]{43}$/)
    const open = await post('recovery/request', { challenge: await challengeOf('tess') })
    expect(open).toMatchObject({ status: 409, body: { code: 'MFA_RECOVERY_OPEN' } })
    const complete = async () =>
      post('recovery/complete', { requestToken, challenge: await challengeOf('tess') })

    expect((await post('recovery/confirm', { token: confirmToken })).body.recovery.state).toBe('waiting')
    // Confirming is not enough: completion is refused until staff have approved.
    expect((await complete()).body.code).toBe('MFA_RECOVERY_UNAVAILABLE')
    const token = await platform.signIn('stella@example.com')
    const recoveries = async () => {
      const { items } = (await platform.call('GET', '/api/admin/platform/mfa-help', { token })).body.data
      return items.filter(({ isRecovery }: { isRecovery: boolean }) => isRecovery)
    }
    // Staff do not see the recovery while the waiting period runs, so they cannot approve it
    // early.
    expect(await recoveries()).toEqual([])
    const dayAfterMs = 26 * 60 * MINUTE_MS
    await moveClock(dayAfterMs)
    // After 26 hours the state is still waiting, but the request now shows up for staff. Only
    // their decision makes it approved.
    expect(await stateOf(requestToken)).toBe('waiting')
    const [{ id }] = await recoveries()
    await platform.call('POST', `/api/admin/platform/mfa-help/${id}/clear`, { token, body: {} })
    expect(await stateOf(requestToken)).toBe('approved')
    // The request token is Tess's and approved, but the challenge belongs to Bea, so the pair is
    // refused.
    const stranger = { requestToken, challenge: await challengeOf('bea') }
    expect((await post('recovery/complete', stranger)).status).toBe(409)

    const { challenge } = (await complete()).body.mfa
    expect(await stateOf(requestToken)).toBe('completing')
    // Completing is a passing state: a person who breaks off can try again, and the challenge
    // already issued still works below.
    await moveClock(dayAfterMs + 6 * MINUTE_MS)
    expect(await stateOf(requestToken), 'they were interrupted').toBe('approved')
    await post('send', { challenge, phone: '+12015550188' })
    const code = await readSixDigits(platform, '+12015550188')
    // The laptop's session cookie goes along with the final step. That session and the new one
    // survive, while the session from the lost phone is ended.
    const headers = { cookie: `halvo_session=${onLaptop}` }
    const signedIn = await post('verify', { challenge, code, phone: '+12015550188' }, { headers })
    const tokens = [onLostPhone, onLaptop, signedIn.body.token]
    expect(await Promise.all(tokens.map(isIn))).toEqual([false, true, true])
    expect(await stateOf(requestToken)).toBe('completed')
    expect((await logIn('tess')).body.mfa.maskedPhone).toContain('0188')
  })

  it('stays in use when the owner cancels', async () => {
    const { requestToken, confirmToken, cancelToken } = await ask()
    await post('recovery/confirm', { token: confirmToken })
    expect((await post('recovery/cancel', { token: cancelToken })).body.cancelled).toBe(true)
    expect(await stateOf(requestToken)).toBe('cancelled')
    // Cancelling kills both mailed links, the confirming one as well as the one just used.
    for (const action of ['confirm', 'cancel']) {
      const token = action === 'confirm' ? confirmToken : cancelToken
      expect((await post(`recovery/${action}`, { token })).body.code).toBe('MFA_RECOVERY_UNAVAILABLE')
    }
  })

  it('can be cancelled until staff have decided', async () => {
    const { requestToken, confirmToken, cancelToken } = await ask()
    await post('recovery/confirm', { token: confirmToken })
    await moveClock(40 * DAY_MS)
    const { recovery } = (await post('recovery/status', { requestToken })).body
    // With the waiting period over and no decision made, there is no date left to show, and the
    // recovery does not lapse even after 40 days.
    expect(recovery).toEqual({ state: 'waiting', waitUntil: null, expiresAt: null })
    expect((await post('recovery/cancel', { token: cancelToken })).body.cancelled).toBe(true)
  })

  it('is forgotten when nobody confirms in time', async () => {
    const { requestToken, confirmToken } = await ask()
    await moveClock(DAY_MS + 1000)
    expect((await post('recovery/confirm', { token: confirmToken })).body.code).toBe('MFA_CHALLENGE_EXPIRED')
    // An unconfirmed request lasts a day. After that even its status is answered as expired
    // instead of with a state.
    expect((await post('recovery/status', { requestToken })).body.code).toBe('MFA_CHALLENGE_EXPIRED')
  })
})
