/*
 * Checks how typed phone numbers are accepted and written out, and how often a promo click is
 * sent.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { readReferralAttribution } from '@/lib/referrals/referralAttribution'
import { fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { trackPromoReferral } from './promo/trackPromoReferral'
import { formatSavedPhone, isValidSignupPhone } from './text-updates/signupRequests'

afterEach(() => vi.unstubAllGlobals())

// A false in the second column means refused: && stops before the number is formatted.
it.each([
  ['+1 (212) 555-0147', '(212) 555-0147'],
  ['2125550147', '(212) 555-0147'],
  ['+4915112345678', '+4915112345678'],
  ['+1 (212) 555-014', false],
  ['(212) 155-0147', false],
  ['+4912345', false],
])('saves the number %s as %s', (typed, saved) => {
  expect(isValidSignupPhone(typed) && formatSavedPhone(typed)).toBe(saved)
})

// The refused call leaves no time stamp, so the next one is sent although it follows at once. 'no
// id' isn't 24 hex digits and doesn't pass for a counted click. The last call falls within the
// 15-second window, which leaves one request.
it('counts an affiliate click again after a failure, and not again after a success', async () => {
  fakeApiAnswer(refusal(500))
  await trackPromoReferral('ann', '')
  const sent = fakeApiAnswer({ click_id: 'a'.repeat(24) })
  await trackPromoReferral('ann', 'no id')
  await trackPromoReferral('ann', '')
  expect([sent.length, readReferralAttribution()?.refCode]).toEqual([1, 'ann'])
})
