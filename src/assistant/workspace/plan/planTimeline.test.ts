/*
 * Checks the timeline's geometry on small plans and the cases that give no timeline. `A` has its
 * dates swapped and `B` depends on itself and on an unknown id, so the expected values also cover
 * those.
 */
import { expect, test } from 'vitest'
import { layOutTimeline, parsePlanDate, planTimelineRows } from './planTimeline'

const A = { id: 'a', title: 'A', start: '2026-02-05', end: '2026-02-03' }
const B = { id: 'b', title: 'B', end: '2026-02-06', dependsOn: ['a', 'b', 'gone'] }

function layOut(items: (typeof A | typeof B)[], today: string) {
  const timeline = planTimelineRows(items)
  return (
    timeline && layOutTimeline(timeline, { rowHeight: 38, divisor: 4, now: Date.parse(`${today}T15:00`) })
  )
}

test('bars, ticks, arrows and today lie on whole days', () => {
  // The plan runs from 3 to 6 February, four days of 25% each. `A` fills three, and today's middle
  // is 75 + 12.5 = 87.5.
  expect(layOut([A, B], '2026-02-06')).toMatchObject({
    marks: [
      { left: 0, right: 75 },
      { left: 75, right: 100 },
    ],
    ticks: [0, 25, 50, 75].map((left) => ({ left })),
    arrows: ['M75 19h1.2V57H75'],
    today: 87.5,
  })
  expect(layOut([A, B], '2026-02-07')?.today).toBeNull()
  expect(layOut([A, { ...B, end: '2026-03-04' }], '2026-01-01')?.ticks).toHaveLength(4)
})

test('one step alone, or one without a real date, makes no timeline', () => {
  expect([[A], [A, A, { ...B, end: 'soon' }]].map(planTimelineRows)).toEqual([null, null])
  expect(['2026-02-30', '2026-13-01', '26-1-1'].map(parsePlanDate)).toEqual([null, null, null])
})
