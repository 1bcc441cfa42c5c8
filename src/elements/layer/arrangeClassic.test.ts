import { expect, it } from 'vitest'
import { footUnder, footUnderCards, sideOf } from './arrangeClassic'

const element = (type: string, data: Record<string, unknown> = {}) => ({ id: type, type, data })

it('lifts elements over a band of prices at the foot, and a host’s also over the controls of a deck', () => {
  const stage = [element('crypto_ticker'), element('presentation')]
  expect(footUnder('poll', stage, 'host')).toBeGreaterThan(footUnder('poll', stage, 'attendee'))
  expect(footUnder('crypto_ticker', stage, 'attendee')).toBe(0)
  expect(footUnderCards(stage, 'recorder')).toBe(footUnder('poll', stage, 'attendee'))
  for (const data of [{ position: 'top' }, { displayStyle: 'grid' }])
    expect(footUnder('poll', [element('crypto_ticker', data)], 'attendee')).toBe(0)
})

it('parts a poll and a wheel only when both are shown', () => {
  const [poll, wheel] = [element('poll'), element('spin_wheel')]
  expect(['poll', 'spin_wheel', 'timer'].map((kind) => sideOf(kind, [poll, wheel]))).toEqual([
    'left',
    'right',
    undefined,
  ])
  expect([sideOf('poll', [poll]), sideOf('spin_wheel', [wheel])]).toEqual([undefined, undefined])
})
