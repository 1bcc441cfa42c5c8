/*
 * Checks that a component reading a live record through a selector is drawn again only when the
 * content of its selection differs. Each test patches the record inside act, then reads the draw
 * count or the rendered result.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { createLiveRecord } from './Live'
import { useLive } from './useLive'

type Room = { hands: string[]; title: string }

it.each<[string, (room: Room) => unknown]>([
  ['a fresh list', ({ hands }) => hands.filter(Boolean)],
  ['a record of fresh lists', ({ hands }) => ({ raised: hands.filter(Boolean) })],
  ['a list of fresh records', ({ hands }) => hands.map((name) => ({ name }))],
])('draws again only when %s has other content', (_, select) => {
  const room = createLiveRecord<Room>({ hands: ['Gus'], title: 'Demo' })
  // The inner arrow is new at every draw, so the hook can't rely on an unchanged selector and has
  // to compare content.
  const draw = vi.fn(() => useLive(room, (value) => select(value)))
  const { result } = renderHook(draw)

  act(() => room.patch({ title: 'Weekly' }))
  expect(draw).toHaveBeenCalledTimes(1)

  act(() => room.patch({ hands: ['Gus', 'Ida'] }))
  expect(draw).toHaveBeenCalledTimes(2)
  expect(result.current).toEqual(select(room.get()))
})

it('comes to rest with a selection that it cannot compare', () => {
  const room = createLiveRecord<Room>({ hands: ['Gus'], title: 'Demo' })
  // A Set is neither a list nor a plain record, so every fresh one counts as a change; only the
  // selection remembered for the same value and selector ends the redrawing.
  const { result } = renderHook(() => useLive(room, ({ hands }) => new Set(hands)))
  act(() => room.patch({ hands: ['Ida'] }))
  expect([...result.current]).toEqual(['Ida'])
})
