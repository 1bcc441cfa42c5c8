/*
 * Checks row layouts and the delayed change of a tile's shape with plain numbers; time is passed
 * in, so no timers are needed.
 */
import { expect, it } from 'vitest'
import { aspectDwellDeadline, updateAspectDwell } from './aspectDwell'
import { layoutGridRows, layoutJustifiedTiles } from './tileLayouts'

const wide = (count: number) => ({ width: 1280, height: 720, aspects: Array<number>(count).fill(16 / 9) })

it.each([
  [wide(2), '2'],
  [{ ...wide(2), previousKey: '1+1' }, '1+1'],
  [wide(3), '1+2'],
  [{ ...wide(4), previousKey: '4' }, '2+2'],
  [wide(8), '2+3+3'],
  [wide(9), undefined],
])(
  'cuts tiles into the rows that make them largest, and stays with rows that are nearly as good',
  (input, key) => {
    // Nine tiles exceed the limit of eight, so the layout is null and the key undefined.
    expect(layoutJustifiedTiles(input)?.key).toBe(key)
  },
)

it('centers the last row of a grid', () => {
  const fourth = layoutGridRows({ ...wide(5), columns: 3, cellAspect: 16 / 9 })?.tiles[3]
  // Cells are (1280 − 24) / 3 ≈ 418.67 wide and 235.5 high. Two of them with a gap take 849.33,
  // which leaves 215.33 on each side.
  expect(fourth).toMatchObject({ x: expect.closeTo(215.33), y: expect.closeTo(366) })
  expect(layoutGridRows({ ...wide(5), rowSizes: [2, 2] })).toBeNull()
})

it('changes the shape of a tile only when the new one is clearly better and lasts', () => {
  const first = updateAspectDwell(undefined, 1.78, 0)
  // 1.53 is slightly nearer to 4:3 than to 16:9, but by less than the 5% band, so the very same
  // state comes back.
  expect(updateAspectDwell(first, 1.53, 10)).toBe(first)
  const pending = updateAspectDwell(first, 1.4, 100)
  expect(aspectDwellDeadline(pending)).toBe(1100)
  expect(updateAspectDwell(pending, 1.4, 1099).aspect).toBe(16 / 9)
  expect(updateAspectDwell(pending, 1.4, 1100).aspect).toBe(4 / 3)
  expect(updateAspectDwell(pending, 1.78, 500).pending).toBeNull()
})
