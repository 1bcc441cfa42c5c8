/*
 * Checks the layout arithmetic of the classic stage with plain objects, without rendering
 * anything. The cases cover the space that bands and deck bars take at the edges, the shares of
 * large cards, closed cards on phones, and the room kept for a timer.
 */
import { expect, it } from 'vitest'
import { bandsOf, footUnder, footUnderCards, placeOf } from './arrangeClassic'

/**
 * The id equals the kind, which is why `folded: ['checkout']` below, a list of ids, matches the
 * checkout element.
 */
const element = (type: string, data: Record<string, unknown> = {}) => ({ id: type, type, data })

it('lifts elements over a band of prices at the foot, and a host’s also over the controls of a deck', () => {
  const stage = [element('crypto_ticker'), element('presentation')]
  // For the host, 5 rem of deck bar and 2.75 of band make 7.75; an attendee gets the band's 2.75
  // alone.
  expect(footUnder('poll', stage, 'host')).toBeGreaterThan(footUnder('poll', stage, 'attendee'))
  expect(footUnder('crypto_ticker', stage, 'attendee')).toBe(0)
  expect(footUnderCards(stage, 'recorder')).toBe(footUnder('poll', stage, 'attendee'))
  expect(footUnder('crypto_ticker', stage, 'host')).toBe(0)
  for (const data of [{ position: 'top' }, { displayStyle: 'grid' }])
    expect(footUnder('poll', [element('crypto_ticker', data)], 'attendee')).toBe(0)
  expect(bandsOf([element('crypto_ticker', { position: 'top' })])).toMatchObject({ foot: 0, top: 2.75 })
  expect(bandsOf([element('crypto_ticker', { displayStyle: 'grid' })])).toEqual({ foot: 0, top: 0 })
})

const DESK = { hasDesignedCards: false, isUpright: false }
const PHONE = { ...DESK, isUpright: true }

it('parts the stage among large cards only, without gaps, and keeps a single one where it is', () => {
  const [poll, checkout, qrCode] = [element('poll'), element('checkout'), element('qr_code')]
  const shares = (shape: typeof DESK, ...kinds: string[]) =>
    kinds.map((kind) => placeOf(kind, [poll, checkout, qrCode], shape))
  // Poll and checkout weigh 5 each, so each leaves 50 percent to the other. The QR code has no
  // weight on wide screens and gets no place.
  expect(shares(DESK, 'poll', 'checkout', 'qr_code')).toMatchObject([
    { before: 0, after: 50 },
    { before: 50, after: 0 },
    null,
  ])
  // On a phone the weights are 4, 7 and 8 of 19, so the code leaves 79 after it, the poll has 21
  // before and 42 after, and the checkout has 58 before. Separate rounding could open a gap, hence
  // the sums to 100.
  const [code, vote, sale] = shares(PHONE, 'qr_code', 'poll', 'checkout')
  expect(code?.before).toBe(0)
  expect(vote?.before).toBe(100 - (code?.after ?? 0))
  expect(sale?.before).toBe(100 - (vote?.after ?? 0))
  expect(placeOf('poll', [poll, qrCode], DESK)).toBeNull()
  expect(placeOf('poll', [poll], { ...DESK, hasDesignedCards: true })).toMatchObject({ after: 0 })
  expect(placeOf('poll', [poll], { ...DESK, leavesLeftSide: true })?.before).toBeGreaterThan(50)
})

it('gives the part of a closed checkout to the others on a phone, over its button', () => {
  const stage = [element('product_showcase'), element('checkout')]
  const shape = { ...PHONE, folded: ['checkout'] }
  expect(placeOf('product_showcase', stage, shape)).toMatchObject({ before: 0, after: 0, bottom: 4.5 })
  expect(placeOf('checkout', stage, shape)).toBeNull()
  // Folding counts only on upright screens, so here the checkout keeps its half.
  expect(placeOf('checkout', stage, { ...shape, isUpright: false })?.before).toBe(50)
})

it('leaves a timer its edge on a phone, and its corner on wide screens', () => {
  const stage = [element('timer'), element('spin_wheel')]
  expect(placeOf('spin_wheel', stage, PHONE)?.top).toBeGreaterThan(0)
  expect(placeOf('spin_wheel', stage, DESK)).toBeNull()
  expect(placeOf('timer', stage, PHONE)).toBeNull()
  // A lone checkout stands at the right, so it must clear this timer even on a wide screen; a
  // talking point does so only on a phone.
  const low = [element('timer', { _timerPosition: 'bottom_right' }), element('checkout')]
  expect(placeOf('checkout', low, DESK)).toMatchObject({ top: 0, bottom: expect.any(Number) })
  expect(placeOf('talking_point', low, PHONE)?.bottom).toBeGreaterThan(0)
  expect(placeOf('talking_point', low, DESK)).toBeNull()
})
