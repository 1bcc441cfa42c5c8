/*
 * Checks the rules behind the signing page without drawing it: which redirects are accepted and
 * when they fire, what an expired copy tells somebody who signed, and which text color goes on a
 * brand color. The redirect hook runs alone on hand-built states under fake timers.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { FIRST_STATE, type SigningState } from '../session/signingState'
import { viewOf } from '../testing/fakeSigning'
import { brandPalette } from './brandPalette'
import { describeOutcome, describeStatus } from './describeCopy'
import { parseSignerRedirect, useSignerRedirect } from './signerRedirect'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// In order: not https, not a web address at all, a user name before the real host evil.example,
// and a relative path that can't be parsed without a base.
it.each(['http://example.com', 'javascript:alert(1)', 'https://bank.example@evil.example', '/thanks'])(
  'leads no signer to %s',
  (url) => expect(parseSignerRedirect({ url, target: 'same' })).toBeNull(),
)

it.each([
  ['has just signed', true, false, 1],
  ['signed on an earlier visit', false, false, 0],
  ['closes the page in time', true, true, 0],
])('somebody who %s is led on or not', (_, hasSignedHere, closes, navigations) => {
  vi.useFakeTimers()
  // The hook leaves the page by clicking a link it never adds to the document, so the click is
  // caught on the prototype.
  const navigate = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  const view = viewOf({ redirect: { url: 'https://example.com/thanks', target: 'same' } })
  const copy = { view, bytes: null, pages: [], final: false, images: {} }
  const state: SigningState = {
    ...FIRST_STATE,
    isSigned: true,
    hasSignedHere,
    content: { at: 'loaded', copy },
  }
  const { result, rerender } = renderHook(useSignerRedirect, { initialProps: state })
  expect(result.current?.host).toBe('example.com')
  // The hook waits 2500 ms. At 2400 nothing has fired; closing now drops the redirect and clears
  // the timer, and the next 200 ms pass the mark at 2600.
  vi.advanceTimersByTime(2400)
  if (closes) rerender({ ...state, content: { at: 'closed' } })
  vi.advanceTimersByTime(200)
  expect(navigate).toHaveBeenCalledTimes(navigations)
})

it('lets nobody who has signed wait for others who no longer can', () => {
  const facts = { view: viewOf({ status: 'expired' }), isSigned: true, isLive: false }
  // The translator returns each sentence as it is, so the English text can be compared.
  const { detail } = describeStatus(facts, (sentence) => sentence)
  expect([detail, describeOutcome(facts)]).toEqual([
    'This contract has expired.',
    expect.stringContaining('expired before everyone had signed'),
  ])
})

// The yellow is brighter than the luminance limit and takes dark text, the navy is below it and
// takes white. The third is no six-digit hex color, so the default replaces it.
it.each([
  ['#FFD400', '#FFD400', '#111827'],
  ['#0a2540', '#0a2540', '#ffffff'],
  ['red; background: url(x)', '#6a1fbf', '#ffffff'],
])('the sender’s color %s shows as %s under text in %s', (color, brand, brandText) => {
  expect(brandPalette(color)).toMatchObject({ brand, brandText })
})
