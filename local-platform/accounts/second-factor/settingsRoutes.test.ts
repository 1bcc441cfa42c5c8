/*
 * Tests how signed-in people change their second factor through the settings routes. Each change
 * follows the same path: start names an action and gives a challenge, verify proves the present
 * factor or the password, and a confirm step proves the new one. The tests run in order on one
 * platform; the first needs it fresh, and the later ones reset it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { PASSWORD, startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { readMessages, readSixDigits } from '../../testMailbox'
import { USERS } from '../users/users'
import { codeOfStep, fromBase32, stepAt } from './totp'

let platform: TestPlatform
beforeAll(async () => void (platform = await startTestPlatform()), 30_000)
afterAll(() => platform.stop())

it('changes a second factor only after the present one or the password is proved, and never removes the last', async () => {
  const token = await platform.signIn()
  const post = async (path: string, body: object) =>
    (await platform.call('POST', `/api/auth/mfa/settings/${path}`, { token, body })).body
  const [phone, otherPhone] = ['+12015550188', '+12015550199']

  // The host has no factor yet, so the password is the only proof on offer.
  let { challenge, verifyMethods } = await post('start', { action: 'set_sms' })
  expect(verifyMethods).toEqual(['password'])
  // No new phone is texted before the proof, so the challenge is refused as if it had expired. The
  // failed proof after it leaves the challenge usable.
  expect(await post('sms/send', { challenge, phone })).toMatchObject({ code: 'MFA_CHALLENGE_EXPIRED' })
  expect(await post('verify', { challenge, method: 'password' })).toMatchObject({
    code: 'PASSWORD_INCORRECT',
  })
  await post('verify', { challenge, method: 'password', password: PASSWORD })
  await post('sms/send', { challenge, phone })
  const added = await post('sms/confirm', { challenge, code: await readSixDigits(platform, phone) })
  expect(added).toMatchObject({ replaced: false, methods: { sms: { active: true, phoneLast4: '0188' } } })
  expect(await post('start', { action: 'remove_sms' })).toMatchObject({ code: 'MFA_LAST_METHOD' })

  ;({ challenge } = await post('start', { action: 'set_sms' }))
  // Now that a phone is on file, a text to another one has to wait until a code from the present
  // phone is accepted.
  expect(await post('sms/send', { challenge, phone: otherPhone })).toMatchObject({
    code: 'MFA_CHALLENGE_EXPIRED',
  })
  await post('send', { challenge })
  const code = await readSixDigits(platform, phone)
  expect(await post('verify', { challenge, method: 'totp', code })).toMatchObject({
    code: 'MFA_CODE_INVALID',
  })
  expect(await post('verify', { challenge, method: 'sms', code })).toMatchObject({ stage: 'setup_sms' })
  // The code that proved the old phone cannot also confirm the new one.
  expect(await post('sms/confirm', { challenge, code })).toMatchObject({ code: 'MFA_CODE_INVALID' })

  ;({ challenge } = await post('start', { action: 'set_totp' }))
  await post('send', { challenge })
  // The key for the app is handed out only after the proof.
  const { setupKey } = await post('verify', {
    challenge,
    method: 'sms',
    code: await readSixDigits(platform, phone),
  })
  // The step is fixed once, so that codes 0 and 1 stay neighbours even if time moves on during the
  // test.
  const step = stepAt(Date.now())
  const appCode = (ahead: number) => codeOfStep(fromBase32(setupKey), step + ahead)
  await post('totp/confirm', { challenge, code: appCode(0) })

  ;({ challenge } = await post('start', { action: 'remove_sms' }))
  const verify = (ahead: number) => post('verify', { challenge, method: 'totp', code: appCode(ahead) })
  // Code 0 was used up by confirming the app, so the next step's code is needed. A removal has
  // nothing new to prove and is done as soon as verify succeeds.
  expect(await verify(0)).toMatchObject({ code: 'MFA_CODE_INVALID' })
  expect(await verify(1)).toMatchObject({
    stage: 'done',
    methods: { sms: { active: false }, totp: { active: true } },
  })

  // The owner hears of each change, newest first, and of nothing else.
  const mails = await readMessages(platform, 'host@example.com')
  expect(mails.map(({ text }) => text.split('\n', 1)[0])).toEqual([
    'Sign-in codes no longer come by text message.',
    'A new authenticator app now gives your sign-in codes.',
    'Sign-in codes now go to the phone ending in 0188.',
  ])
}, 30_000)

it('cancels an unfinished change of the second factor when the password changes', async () => {
  const email = 'host@example.com'
  const post = async (path: string, body: object, token?: string) =>
    (await platform.call('POST', `/api/auth/${path}`, { token, body })).body
  await platform.call('POST', '/local/reset')
  const { token } = await post('login', { email, password: PASSWORD })
  const { challenge } = await post('mfa/settings/start', { action: 'set_totp' }, token)
  // The proof is given and the key is known before the password changes, so only the confirmation
  // is left to be stopped.
  const { setupKey } = await post('mfa/settings/verify', { challenge, password: PASSWORD }, token)
  const newPassword = 'another long password'
  expect(await post('change-password', { oldPassword: PASSWORD, newPassword }, token)).toEqual({
    success: true,
  })
  const code = codeOfStep(fromBase32(setupKey), stepAt(Date.now()))
  expect(await post('mfa/settings/totp/confirm', { challenge, code }, token)).toMatchObject({
    code: 'MFA_CHALLENGE_EXPIRED',
  })
})

it('lets staff set up their first sign-in codes, and leaves it to others to change them', async () => {
  await platform.call('POST', '/local/reset')
  const token = await platform.signIn()
  const users = platform.records.of(USERS)
  // The role is given after the sign-in, so the same session goes on as staff.
  users.update(users.find({ email: 'host@example.com' })!.id, { adminRole: 'super_admin' })
  const call = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api/auth/mfa/settings${path}`, { token, body })).body
  expect((await call('GET', '')).readOnly).toBe(false)
  const { challenge } = await call('POST', '/start', { action: 'set_totp' })
  const { setupKey } = await call('POST', '/verify', { challenge, password: PASSWORD })
  const code = codeOfStep(fromBase32(setupKey), stepAt(Date.now()))
  expect((await call('POST', '/totp/confirm', { challenge, code })).methods.totp.active).toBe(true)
  // Having a factor is what turns the settings read-only for staff; before the first one they
  // could still set it up. A further start then yields no challenge.
  expect((await call('GET', '')).readOnly).toBe(true)
  expect((await call('POST', '/start', { action: 'set_sms' })).challenge).toBeUndefined()
})
