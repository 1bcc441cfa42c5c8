/*
 * Checks when a form makes room for a later large card, with the form shown at 10 and an offer
 * before or after it.
 */
import { renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { heldElements } from './dismissals'
import { useFormsBehind } from './useFormsBehind'

const FORM = { id: 'form', type: 'lead_capture', data: {}, _shownAt: 10 }

it.each([
  ['steps back behind a later offer', 20, [], true],
  ['covers an earlier one', 5, [], false],
  ['stays in front while somebody fills it in', 20, [{ id: 'form', isSent: false }], false],
  ['steps back once it was sent', 20, [{ id: 'form', isSent: true }], true],
])('a sign-up form %s', (_, _shownAt, held, isBehind) => {
  // The hold names only the id `form`. The contract called `lease` is therefore never protected by
  // it, and steps back whenever the offer is later than 10.
  heldElements.set(held)
  const offer = { id: 'offer', type: 'checkout', data: {}, _shownAt }
  const { result, unmount } = renderHook(() => useFormsBehind([FORM, offer]))
  expect([result.current(FORM), result.current(offer)]).toEqual([isBehind, false])
  expect(result.current({ ...FORM, id: 'lease', type: 'contract' })).toBe(_shownAt > 10)
  unmount()
  heldElements.set([])
})
