/*
 * Weaves strokes into every other dot of small pictures and checks that `evenOut` brings
 * neighbouring dots close together, while solid strokes stay untouched. It works in place, so each
 * test reads the array it passed in.
 */
import { expect, it } from 'vitest'
import { evenOut } from './evenOut'

/**
 * Three blocks of 24 dots, so the dots checked below lie in the middle one.
 */
const SIDE = 72
const WHITE = -1
const BLACK = 255 << 24
const RED = BLACK | 255

const draw = (dotAt: (column: number, row: number) => number) =>
  Int32Array.from({ length: SIDE * SIDE }, (_, index) => dotAt(index % SIDE, Math.floor(index / SIDE)))

/** A stroke of a letter, three dots wide. */
const isInk = (column: number) => column % 9 < 3

it.each<[string, (column: number, row: number) => number]>([
  ['columns', (column) => (isInk(column) && column % 2 === 1 ? BLACK : WHITE)],
  ['rows', (column, row) => (isInk(column) && row % 2 === 1 ? BLACK : WHITE)],
  ['dots, in one color', (column, row) => (isInk(column) && (column + row) % 2 === 1 ? RED : WHITE)],
  ['columns of white on black', (column) => (isInk(column) && column % 2 === 1 ? WHITE : BLACK)],
])('lets nobody read words that only every other one of its %s contains', (_, dotAt) => {
  const dots = draw(dotAt)
  evenOut(dots, SIDE)
  // Red and white differ in green but not in red.
  const greenOf = (column: number, row: number) => (dots[row * SIDE + column]! >> 8) & 255
  const apart = (one: number, other: number) => Math.abs(one - other)
  // Next to each other, in the middle of a stroke.
  for (const column of [28, 37, 46]) {
    // 28 is the middle of the stroke from 27 to 29. Unsoftened, it would differ by 255 from a
    // neighbour.
    expect(apart(greenOf(column, 30), greenOf(column + 1, 30))).toBeLessThan(70)
    expect(apart(greenOf(column, 30), greenOf(column, 31))).toBeLessThan(70)
  }
})

it('leaves print as it is', () => {
  const dots = draw((column, row) => (isInk(column) && row % 31 < 22 ? BLACK : WHITE))
  const before = dots.slice()
  evenOut(dots, SIDE)
  expect(dots).toEqual(before)
})
