/*
 * Checks which part of an area `clearOf` leaves for a picture, with the 12 px gap to each card: a
 * poll at y = 340 leaves a height of 328.
 */
import { expect, it } from 'vitest'
import { clearOf } from './clearOf'

const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height })
const UPRIGHT_PHONE = box(0, 0, 378, 600)
const SIDEWAYS_PHONE = box(0, 0, 762, 330)

it.each([
  ['nothing lies on it', UPRIGHT_PHONE, [box(0, 700, 378, 100)], UPRIGHT_PHONE],
  ['a poll at the foot of an upright phone', UPRIGHT_PHONE, [box(16, 340, 346, 260)], box(0, 0, 378, 328)],
  [
    'an offer in the middle and a poll under it',
    UPRIGHT_PHONE,
    [box(0, 232, 378, 110), box(16, 350, 346, 250)],
    box(0, 0, 378, 220),
  ],
  ['a poll beside it on a sideways phone', SIDEWAYS_PHONE, [box(362, 102, 384, 210)], box(0, 0, 350, 330)],
  ['cards that leave next to nothing', SIDEWAYS_PHONE, [box(100, 20, 560, 290)], SIDEWAYS_PHONE],
])('a picture keeps clear of cards: %s', (_, area, cards, free) => {
  expect(clearOf(area, cards)).toEqual(free)
})

it('slides with controls under them lie partly under a card rather than shrink to nothing', () => {
  const [area, poll] = [box(12, 12, 479, 500), box(238, 204, 384, 311)]
  expect(clearOf(area, [poll])).toEqual(box(12, 12, 479, 180))
  // Above the poll, 180 − 84 = 96 px of height allow a width of about 171; to its left there are
  // 214. Both are below half of 479, so the whole area is returned.
  expect(clearOf(area, [poll], 84)).toEqual(area)
})
