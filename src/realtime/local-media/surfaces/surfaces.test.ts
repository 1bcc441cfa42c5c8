/*
 * Checks the pure rules for fit, aspect and encoder size with tables of numbers, without a DOM or
 * real clock. Time enters only as the now value of each measurement. Most rows sit close to a
 * threshold, so changing a limit in the rules is likely to fail a row here.
 */
import { expect, it } from 'vitest'
import { computeEncoderConfig } from './encoderSizing'
import { chooseSurfaceFit } from './fitRules'
import { nextSourceAspectState, type SourceAspectState } from './sourceAspect'

const WIDE = 16 / 9
const UPRIGHT = 9 / 16

// 4:3 differs from 16:9 by a quarter, between 0.12 and 0.35, so the surface decides. In cover
// mode, a box of 3 is 1.69 times the picture's aspect and fills, while 4 is 2.25 times and does
// not.
it.each([
  ['adaptive', WIDE, WIDE, 'grid', 'cover'],
  ['adaptive', 4 / 3, WIDE, 'featured', 'cover'],
  ['adaptive', 4 / 3, WIDE, 'grid', 'contain'],
  ['adaptive', 1, WIDE, 'featured', 'contain'],
  ['adaptive', UPRIGHT, 0.5, 'grid', 'cover'],
  ['adaptive', WIDE, 0.5, 'grid', 'contain'],
  ['meeting-camera', WIDE, 1.7, 'featured', 'cover'],
  ['meeting-camera', WIDE, WIDE, 'grid', 'contain'],
  ['cover', WIDE, 3, 'grid', 'cover'],
  ['cover', WIDE, 4, 'grid', 'contain'],
  ['cover', UPRIGHT, 1.5, 'grid', 'cover'],
  ['cover', WIDE, WIDE, 'screen_share', 'contain'],
  ['cover', null, WIDE, 'grid', 'contain'],
  ['cover', null, 1.5, 'grid', 'cover'],
] as const)(
  '%s: a picture of %s in a box of %s on %s is shown as %s',
  (mode, source, box, surfaceKind, fit) => {
    expect(
      chooseSurfaceFit({ sourceAspectRatio: source, containerAspectRatio: box, surfaceKind }, mode, null),
    ).toBe(fit)
  },
)

// The turn is first seen at 10, so 1009 is 999 ms later and still waits, while 1010 completes the
// dwell. A wide measurement at 500 drops the candidate, and the wait restarts.
it.each([
  [
    'the same orientation at once',
    [
      [0, WIDE],
      [1, 4 / 3],
    ],
    4 / 3,
  ],
  [
    'no turn within the dwell',
    [
      [0, WIDE],
      [10, UPRIGHT],
      [1_009, UPRIGHT],
    ],
    WIDE,
  ],
  [
    'a turn that has held',
    [
      [0, WIDE],
      [10, UPRIGHT],
      [1_010, UPRIGHT],
    ],
    UPRIGHT,
  ],
  [
    'no turn that was taken back',
    [
      [0, WIDE],
      [10, UPRIGHT],
      [500, WIDE],
      [1_010, UPRIGHT],
    ],
    WIDE,
  ],
  ['no first picture that lies across its box', [[0, UPRIGHT]], null],
  [
    'that picture after the dwell',
    [
      [0, UPRIGHT],
      [1_000, UPRIGHT],
    ],
    UPRIGHT,
  ],
] as const)('follows %s', (_name, measurements, committed) => {
  let state: SourceAspectState | null = null
  for (const [now, observed] of measurements)
    state = nextSourceAspectState(state, { now, observed, containerAspectRatio: WIDE })
  expect(state?.committed).toBe(committed)
})

// 1920 by 1080 is scaled by two thirds to 1280 by 720, which is exactly the lower limit of the
// middle bitrates.
it.each([
  [
    { width: 1920, height: 1080 },
    { width: 1280, height: 720, bitrateMax: 3_000 },
  ],
  [
    { width: 720, height: 1280 },
    { width: 720, height: 1280, bitrateMax: 3_000 },
  ],
  [
    { width: 640, height: 480, sizeToSource: true },
    { width: 640, height: 480, bitrateMax: 1_800 },
  ],
  [
    { width: 3840, height: 2160, maxLongEdge: 1920 },
    { width: 1920, height: 1080, bitrateMax: 4_780 },
  ],
  [{ width: 0 }, { width: 1280, height: 720, bitrateMax: 3_000 }],
])('sends %o as %o', (source, sent) => expect(computeEncoderConfig(source)).toMatchObject(sent))
