/*
 * The tests render charts into a test DOM and compare path strings, axis figures and the pointer's
 * readout, and they call `findPeakDrop` directly too. Rendered trees are removed after each test,
 * so none leaks into the next one's queries.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { MultiSeriesChart } from './MultiSeriesChart'
import { findPeakDrop, RetentionCurve } from './RetentionCurve'

afterEach(cleanup)

it('scales each axis by itself and reads out the point under the pointer', () => {
  const series = [
    { name: 'People', color: 'red', values: [0, 500, 2000] },
    { name: 'Share', color: 'blue', values: [10, 40], axis: 'right' as const },
  ]
  const { container } = render(
    <MultiSeriesChart series={series} xLabels={['Mon', 'Tue', 'Wed']} rightAxisMax={100} />,
  )
  expect(container.querySelector('[stroke=red]')?.getAttribute('d')).toBe(
    'M0.0,1000.0L500.0,750.0L1000.0,0.0',
  )
  expect(container.querySelector('[stroke=blue]')?.getAttribute('d')).toBe('M0.0,900.0L500.0,600.0')

  const plot = container.querySelector('svg')?.parentElement as HTMLElement
  // The box is set by hand: a pointer at 480 is (480 - 100) / 400 = 0.95 of the way across,
  // nearest to the last of three points.
  plot.getBoundingClientRect = () => new DOMRect(100, 0, 400, 200)
  fireEvent.pointerMove(plot, { clientX: 480 })
  expect(screen.getByText('People').parentElement?.textContent).toBe('WedPeople2,000Share (right axis)0')
})

it('writes the true figure beside each line of a small scale', () => {
  render(<MultiSeriesChart series={[{ name: 'People', color: 'red', values: [0, 3, 2] }]} />)
  expect(screen.getByRole('img').firstElementChild?.textContent).toBe('43210')
})

it('marks where most people really left, and draws no curve without measurements', () => {
  // The first list drops by 0, -4, 1, 5 and 1, so index 3 wins; the second never drops.
  expect([findPeakDrop([5, 9, 8, 3, 2]), findPeakDrop([1, 2, 2])]).toEqual([3, null])
  render(<RetentionCurve data={[7]} />)
  expect(screen.queryByRole('img')).toBeNull()
})
