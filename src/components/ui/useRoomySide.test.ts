/*
 * Runs the pure `roomySide` with a menu 224 px wide, varying its height and the trigger's place
 * until left, right and none have each come out.
 */
import { expect, it } from 'vitest'
import { roomySide } from './useRoomySide'

const PHONE = { width: 390, height: 844 }
/**
 * Leaves 844 - 462 = 382 px below, 370 after the clearance: enough for a height of 360, not for
 * 600. To the left remain 340 - 12 = 328 px.
 */
const atRightEdge = { left: 340, right: 372, top: 430, bottom: 462 }

it.each([
  { name: 'fits below', height: 360, trigger: atRightEdge, side: undefined },
  { name: 'fits above', height: 600, trigger: { ...atRightEdge, top: 700, bottom: 732 }, side: undefined },
  { name: 'fits on neither side', height: 600, trigger: atRightEdge, side: 'left' },
  { name: 'is higher than the window', height: 900, trigger: atRightEdge, side: 'left' },
  { name: 'hangs at the left', height: 600, trigger: { ...atRightEdge, left: 8, right: 40 }, side: 'right' },
  {
    name: 'has no room beside',
    height: 600,
    trigger: { ...atRightEdge, left: 180, right: 212 },
    side: undefined,
  },
])('a menu that $name stands where it shows most of itself', ({ height, trigger, side }) => {
  expect(roomySide({ width: 224, height }, trigger, PHONE)).toBe(side)
})
