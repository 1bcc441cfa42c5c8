/*
 * Checks that a visit is credited with the click id from the API, and that nothing is sent or
 * saved inside a frame.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { readReferralAttribution } from '@/lib/referrals/referralAttribution'
import { fakeApi } from '@/lib/testing/fakeApi'
import { trackPromoReferral } from './trackPromoReferral'

const COUNTED = 'c'.repeat(24)

// A leftover time stamp for the same code would hold back the request that the test expects.
beforeEach(() => localStorage.clear())

it('credits a visit to its link, but not an audience that is shown the page on a stage', async () => {
  const sent = fakeApi({ 'GET /affiliate/redirect': () => ({ click_id: 'c7' }) })
  // A parent other than the window itself makes the page look framed.
  const frame = vi.spyOn(window, 'parent', 'get').mockReturnValue({} as Window)
  // Tries both ways to credit, since the stage check must come before the shortcut for a counted
  // click.
  for (const counted of ['', COUNTED]) await trackPromoReferral('ada', counted)
  expect([sent.length, readReferralAttribution()]).toEqual([0, null])
  frame.mockRestore()
  await trackPromoReferral('ada', '')
  expect(readReferralAttribution()).toEqual({ refCode: 'ada', clickId: 'c7' })
})
