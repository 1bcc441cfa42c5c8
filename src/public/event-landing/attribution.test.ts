// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApiAnswer } from '@/lib/testing/fakeApi'
import { captureReferral, readEventAttribution } from './attribution'

// Cookies that captureReferral has written are not cleared here. The tests stay apart because they
// use different event ids, and the id is part of the cookie's name.
afterEach(() => {
  vi.restoreAllMocks()
  sessionStorage.clear()
})

// The event id is "e", so in the fourth row the cookies of another event are ignored, while an
// affiliate cookie counts for any event. The last value is malformed percent-encoding: decoding
// throws, and the cookie counts as absent.
it.each([
  ['halvo_aff_x=a; halvo_ref_e=r; halvo_cohost_e=c', '', { type: 'cohost', token: 'c' }],
  ['halvo_aff_x=a; halvo_ref_e=r', '', { type: 'tier1', token: 'r' }],
  ['halvo_ref_e=r', 'friend', { type: 'tier2', token: 'r', src: 'friend' }],
  ['halvo_cohost_other=c; halvo_ref_other=r; halvo_aff_x=a', '', { type: 'affiliate', token: 'a' }],
  ['halvo_ref_e=%E0%A4%A', '', { type: 'organic', token: null }],
])('credits a visitor with the cookies "%s" and the source "%s"', (cookies, source, credited) => {
  vi.spyOn(document, 'cookie', 'get').mockReturnValue(cookies)
  if (source) sessionStorage.setItem('halvo_ref_e_src', source)
  expect(readEventAttribution('e')).toEqual(credited)
})

// The last column is the number of reported clicks. With first_touch the second link replaces
// nothing and is not counted. With direct_only both links count, but the plain visit forgets the
// referral.
it.each([
  ['first_touch', { type: 'tier2', token: 'first' }, 'first', 1],
  ['last_touch', { type: 'tier1', token: 'second' }, 'second', 2],
  ['direct_only', { type: 'tier1', token: 'second' }, null, 2],
])('credits by the model %s', async (model, afterSecondLink, afterPlainVisit, clicks) => {
  const sent = fakeApiAnswer([{ attribution_model: model, attribution_window: '24h' }])
  await captureReferral(model, 'first', 'leader')
  await captureReferral(model, 'second', null)
  expect(readEventAttribution(model)).toMatchObject(afterSecondLink)
  await captureReferral(model, null, null)
  expect(readEventAttribution(model).token).toBe(afterPlainVisit)
  expect(sent.filter(({ method }) => method === 'POST')).toHaveLength(clicks)
})

it('remembers a link beyond this tab only for those who have followed it, not for an audience that is shown the page', async () => {
  fakeApiAnswer([{ attribution_model: 'last_touch', attribution_window: '24h' }])
  // A parent other than the window itself makes the page look embedded, so the referral is kept
  // for the tab only.
  const frame = vi.spyOn(window, 'parent', 'get').mockReturnValue({} as Window)
  await captureReferral('shown', 'partner', null)
  expect(readEventAttribution('shown').token).toBe('partner')
  sessionStorage.clear()
  expect(readEventAttribution('shown').token).toBe(null)
  frame.mockRestore()
  // Now at the top level, the same link also sets the cookie, which outlives the cleared tab
  // storage.
  await captureReferral('shown', 'partner', null)
  sessionStorage.clear()
  expect(readEventAttribution('shown').token).toBe('partner')
})
