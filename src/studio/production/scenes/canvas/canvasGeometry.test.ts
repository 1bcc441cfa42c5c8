/*
 * Pins the arithmetic of moving, resizing and snapping boxes, including the limits at the stage
 * edge and the minimum size.
 */
import { expect, it } from 'vitest'
import { moveBox, resizeBox, snapBox } from './canvasGeometry'

const BOX = { x: 20, y: 30, w: 20, h: 10 }

it('keeps a moved box on the stage', () => {
  expect(moveBox(BOX, 500, -500)).toEqual({ ...BOX, x: 80, y: 0 })
})

it.each([
  ['w', 90, 0, { x: 35, w: 5 }],
  ['e', 90, 9, { w: 80 }],
  ['nw', -90, -1.26, { x: 0, w: 40, y: 28.7, h: 11.3 }],
  ['s', 9, -90, { h: 5 }],
] as const)('resizes at %s by %d, %d', (handle, dx, dy, changes) => {
  expect(resizeBox(BOX, handle, dx, dy)).toEqual({ ...BOX, ...changes })
})

// At 23.7 the nearest guide, 25, is 1.3 away and out of reach; at 44.5 the middle, 49.5, catches
// 50, which gives x 45.
it.each([
  [24, 20, 25, 25],
  [23.7, 20, 23.7, undefined],
  [44.5, 10, 45, 50],
  [65.1, 30, 66, 96],
  [5, 30, 4, 4],
])('snaps a box at %d that is %d wide to %d', (x, w, snappedX, guide) => {
  expect(snapBox({ ...BOX, x, w })).toEqual({ box: { ...BOX, x: snappedX, w }, guides: { x: guide } })
})
