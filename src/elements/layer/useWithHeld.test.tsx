/*
 * Plays a host who changes the stage while somebody is busy with a form. One hook puts a hold into
 * the shared heldElements, and a second one, under test, merges the held form into the list. The
 * order of ids matters, as the last of a kind lies on top.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { dismissedElements, dismissElement } from './dismissals'
import { useHeldElement } from './useHeldElement'
import { useWithHeld } from './useWithHeld'

const shown = (id: string) => ({ element: { id, type: 'lead_capture', data: {} }, isStaged: false })

it('keeps a form that somebody fills in when the host shows the next one, until they close it', () => {
  const form = renderHook(({ isAtWork }) => useHeldElement('a', isAtWork), {
    initialProps: { isAtWork: true },
  })
  const [first, second] = [[shown('a')], [shown('b')]]
  const { result, rerender } = renderHook((elements) => useWithHeld(elements), { initialProps: first })
  const ids = () => result.current.map(({ element }) => element.id)
  rerender(second)
  expect(ids()).toEqual(['b', 'a'])
  act(() => dismissElement('a'))
  expect(ids()).toEqual(['b'])

  // With the hold gone, the same change of stage drops the form at once.
  form.rerender({ isAtWork: false })
  rerender(first)
  rerender(second)
  expect(ids()).toEqual(['b'])
  dismissedElements.set([])
})

it('shows the next offer over an order that was sent, but not over one that is sent later', () => {
  const order = renderHook(({ isSent }) => useHeldElement('a', true, { isSent }), {
    initialProps: { isSent: false },
  })
  const { result, rerender } = renderHook((elements) => useWithHeld(elements), {
    initialProps: [shown('a')],
  })
  const ids = () => result.current.map(({ element }) => element.id)
  rerender([shown('b')])
  // Sending alone moves nothing: `b` was already there, so the order stays on top. Only `c`, which
  // is new after the sending, covers it.
  act(() => order.rerender({ isSent: true }))
  expect(ids()).toEqual(['b', 'a'])
  rerender([shown('c')])
  expect(ids()).toEqual(['a', 'c'])
})

it('lets a contract go with the stage while somebody signs it: the room takes no signature then', () => {
  // The hold is filtered out before the merge, so an empty stage leaves nothing.
  renderHook(() => useHeldElement('contract', true, { isOnlyForStage: true }))
  const { result, rerender } = renderHook((elements) => useWithHeld(elements), {
    initialProps: [shown('contract')],
  })
  rerender([])
  expect(result.current).toEqual([])
})
