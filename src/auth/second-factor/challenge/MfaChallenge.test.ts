/*
 * Pins down how parseMfaState sorts a sign-in answer into 'none', 'unusable' or 'challenge', and
 * what it makes of odd field values. The helpers text and app build answers that count as a
 * challenge, and each case changes a field or two, so a failing row points to the rule that broke.
 * The last test covers hasRawChallengeField, which works on raw text.
 */
import { describe, expect, it } from 'vitest'
import { hasRawChallengeField, parseMfaState } from './MfaChallenge'

/**
 * Has each letter from A to Z and each digit from 2 to 7 once, the Base32 alphabet; the digit 1 in
 * a case below falls outside it.
 */
const KEY = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'
/**
 * The first argument changes the inner block, the second the answer around it. Both are spread
 * last, so an explicit undefined wipes out a default.
 */
const text = (mfa: object = {}, answer: object = {}) => ({
  success: true,
  mfa: { required: true, mode: 'challenge', challenge: 'c1', maskedPhone: '••• 42', ...mfa },
  ...answer,
})
const app = (mfa: object = {}) =>
  text({ method: 'totp', maskedPhone: undefined, setupKey: KEY, setupUri: 'otpauth://totp/x', ...mfa })

describe('parseMfaState', () => {
  it.each([
    ['no block', { success: true, token: 't' }, 'none'],
    ['a block that says nothing', { success: true, mfa: {} }, 'none'],
    ['no record at all', 'nonsense', 'none'],
    ['a block that is switched off', text({ required: false }), 'unusable'],
    ['an answer that also signs in', text({}, { token: 't' }), 'unusable'],
    ['an answer that also names the user', text({}, { userData: { id: '1' } }), 'unusable'],
    ['an answer without success', text({}, { success: undefined }), 'unusable'],
    ['another mode', text({ mode: 'later' }), 'unusable'],
    ['a challenge of 200 characters', text({ challenge: 'c'.repeat(200) }), 'challenge'],
    ['a challenge of 201 characters', text({ challenge: 'c'.repeat(201) }), 'unusable'],
    ['no phone to prove', text({ maskedPhone: '  ' }), 'unusable'],
    ['no phone yet', text({ maskedPhone: '', mode: 'enroll' }), 'challenge'],
    ['an app to prove, without its key', app({ setupKey: undefined, setupUri: undefined }), 'challenge'],
    ['an app to set up', app({ mode: 'enroll' }), 'challenge'],
    ['a key with the digit 1', app({ mode: 'enroll', setupKey: KEY.replace('7', '1') }), 'unusable'],
    ['an address that is no setup', app({ mode: 'enroll', setupUri: 'https://example.com' }), 'unusable'],
    [
      'a setup address too long',
      app({ mode: 'enroll', setupUri: 'otpauth://totp/'.padEnd(601, 'x') }),
      'unusable',
    ],
  ])('%s', (_, answer, kind) => expect(parseMfaState(answer).kind).toBe(kind))

  it('keeps only what a step can use', () => {
    // Bad facts are dropped without refusing the challenge: 'email' goes while the repeated 'sms'
    // stays, and the address of 255 characters and the "12a4" both become empty.
    const facts = { methods: ['sms', 'email', 'sms'], email: 'a'.repeat(255), phoneLast4: '12a4' }
    expect(parseMfaState(app(facts))).toMatchObject({
      challenge: { methods: ['sms', 'sms'], email: '', phoneLast4: '' },
    })
    // An empty list falls back to 'totp', the method that app puts in the block.
    expect(parseMfaState(app({ methods: [] }))).toMatchObject({ challenge: { methods: ['totp'] } })
    // A time sent as a string comes out as a number, and a negative one below becomes 0.
    expect(parseMfaState(text({ resendAfter: '1700000000000' }))).toMatchObject({
      challenge: { resendAfter: 1_700_000_000_000 },
    })
    expect(parseMfaState(text({ resendAfter: -5 }))).toMatchObject({ challenge: { resendAfter: 0 } })
  })
})

it('finds a challenge in an answer that cannot be read', () => {
  // Cut off, so JSON.parse would throw; the space before the colon must not hide the field.
  expect(hasRawChallengeField('{"mfa":{"challenge" : "c1"')).toBe(true)
  // The word inside a message is not a field name.
  expect(hasRawChallengeField('{"message":"a challenge: try again"}')).toBe(false)
})
