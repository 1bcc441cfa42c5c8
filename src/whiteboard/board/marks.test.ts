/*
 * Checks that linesAt leaves out pale ink, ink out of reach and ink that a later eraser took away
 * at that spot.
 */
import { expect, it } from 'vitest'
import type { Line } from '@protocol/whiteboard'
import { linesAt } from './marks'

it('finds the pencil lines that are still there at a spot', () => {
  const line = (id: string, x = 0, more: Partial<Line> = {}): Line => ({
    id,
    kind: 'ink',
    color: [0, 0, 0],
    size: 4,
    points: [
      [x, 0],
      [x, 100],
    ],
    ...more,
  })
  // The order matters: an eraser affects only lines before it. The last one passes 50 units away,
  // so the line before it still counts.
  const marks = [
    line('rubbed out'),
    line('spared', 0, { layer: 1 }),
    line('eraser', 0, { kind: 'rub', spares: [1] }),
    line('drawn after it'),
    line('of an earlier guest', 0, { isPast: true }),
    line('elsewhere', 50),
    line('rubbed out elsewhere'),
    line('eraser elsewhere', 50, { kind: 'rub' }),
  ]
  expect(linesAt(marks, [0, 50], 5).map(({ id }) => id)).toEqual([
    'spared',
    'drawn after it',
    'rubbed out elsewhere',
  ])
})
