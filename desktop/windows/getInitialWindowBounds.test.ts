/*
 * Checks the size of a first window on large and small work areas, and then the place of a further
 * window for openers in different states. The screens are plain objects with just the two lookups
 * that the function calls.
 */
import type { Rectangle } from 'electron'
import { expect, test } from 'vitest'
import type { Runtime, ShellWindow } from '../runtime/Runtime'
import { StandInWindow } from '../stand-in/StandInWindow'
import { getInitialWindowBounds } from './getInitialWindowBounds'

const PRIMARY = { x: 0, y: 0, width: 1920, height: 1040 }
const SECOND = { x: 1920, y: 0, width: 1600, height: 1000 }

const screenWith = (primary: Rectangle) =>
  ({
    getPrimaryDisplay: () => ({ workArea: primary }),
    // Only the left edge decides: x = 2000 lies on the second screen, x = 470 on the first.
    getDisplayMatching: ({ x }: Rectangle) => ({ workArea: x < SECOND.x ? primary : SECOND }),
  }) as Runtime['screen']

// For 1024 × 600, a margin of 80 leaves 944 × 520, and the least height drops from 560 to 520. For
// 400 × 500, it would leave 320 × 420, so the floors of 360 and 480 apply.
test.each([
  [1920, 1040, [1440, 960, 800, 560]],
  [1280, 720, [1200, 640, 800, 560]],
  [1024, 600, [944, 520, 800, 520]],
  [400, 500, [360, 480, 360, 480]],
])('a work area of %d × %d', (areaWidth, areaHeight, [width, height, minWidth, minHeight]) => {
  const screen = screenWith({ x: 0, y: 0, width: areaWidth, height: areaHeight })
  expect(getInitialWindowBounds(screen)).toEqual({ width, height, minWidth, minHeight })
})

test.each([
  ['a little below and beside its opener', { x: 100, y: 50 }, '', { x: 128, y: 78 }],
  ['inside the screen', { x: 470, y: 900 }, '', { x: 480, y: 80 }],
  ['centered beside a maximized opener, on its screen', { x: 2000, y: 0 }, 'maximize', { x: 2000, y: 40 }],
  ['centered on the first screen for a minimized opener', { x: 2000, y: 0 }, 'minimize', { x: 240, y: 40 }],
])('a further window stands %s', (_, place, state, expected) => {
  const opener = new StandInWindow({ ...place, width: 1440, height: 960 })
  if (state === 'maximize') opener.maximize()
  if (state === 'minimize') opener.minimize()
  expect(getInitialWindowBounds(screenWith(PRIMARY), opener as unknown as ShellWindow)).toMatchObject(
    expected,
  )
})
