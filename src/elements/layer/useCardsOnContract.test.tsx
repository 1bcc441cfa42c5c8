/*
 * Runs the hook that places a card around a jointly signed contract, one card at a time, and
 * compares the whole style it returns. The start of the contract goes in through the shared
 * contentRoom before the hook renders.
 */
import { renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { contentRoom } from '@/stage/contentRoom'
import { useCardsOnContract } from './useCardsOnContract'

it.each([
  ['steps back behind a later contract', 20, 10, { display: 'none' }],
  [
    'stays in front while people bid on it',
    20,
    10,
    { zIndex: 48 },
    { _auctionSession: { id: 'run', status: 'active' } },
  ],
  ['lies in front of an earlier one', 5, 10, { zIndex: 48 }],
  ['is in front as a host’s own preview', 5, undefined, { zIndex: 48 }],
  ['stays as it is without a contract', null, 10, undefined],
])('a card %s', (_, contractSince, _shownAt, style, data?: object) => {
  // The room is module state that outlives a test, so the last line sets it back to null, after
  // unmounting, when no hook listens any more.
  contentRoom.patch({ contractSince })
  const { result, unmount } = renderHook(() => useCardsOnContract(48))
  expect(result.current([{ id: 'form', type: 'lead_capture', data: { ...data }, _shownAt }])).toEqual(style)
  unmount()
  contentRoom.patch({ contractSince: null })
})
