/*
 * Checks the time-based codes against published vectors, then the window and single use of codes,
 * and the length of the setup address.
 */
import { expect, it } from 'vitest'
import { codeOfStep, findStep, fromBase32, newSetupKey, setupUri, stepAt, toBase32 } from './totp'

// The test vectors of RFC 6238, appendix B, for SHA-1.
it.each([
  [59, '94287082'],
  [1111111109, '07081804'],
  [1111111111, '14050471'],
  [1234567890, '89005924'],
  [2000000000, '69279037'],
  [20000000000, '65353130'],
])('makes the code of second %i as every authenticator app does', (second, code) => {
  // The vectors have eight digits, hence the last argument. Second 59 still lies in step 1, since
  // 59 / 30 is rounded down.
  expect(codeOfStep(Buffer.from('12345678901234567890'), stepAt(second * 1000), 8)).toBe(code)
})

it('takes a code a step early or late, and each one once', () => {
  const key = newSetupKey()
  expect(key).toMatch(/^[A-Z2-7]{32}$/)
  expect(toBase32(fromBase32(key))).toBe(key)
  const now = 1_700_000_000_000
  const codeAt = (ms: number) => codeOfStep(fromBase32(key), stepAt(ms))
  const current = stepAt(now)
  expect(findStep(key, codeAt(now - 30_000), now)).toBe(current - 1)
  expect(findStep(key, codeAt(now + 30_000), now)).toBe(current + 1)
  // 90 seconds are three whole steps, beyond the one step allowed either way.
  expect(findStep(key, codeAt(now - 90_000), now)).toBeNull()
  // The current step was already used, so its code is over.
  expect(findStep(key, codeAt(now), now, current)).toBeNull()
  expect(findStep(key, '', now)).toBeNull()
})

it('keeps the address in the QR code short enough for pages, even for a long email address', () => {
  // Encoding makes this long: `ä` takes six characters and `+` three, so 40 pairs become 360.
  const uri = setupUri(newSetupKey(), `${'ä+'.repeat(40)}@example.com`)
  expect(uri).toMatch(/^otpauth:\/\/totp\//)
  expect(uri.length).toBeLessThanOrEqual(600)
})
