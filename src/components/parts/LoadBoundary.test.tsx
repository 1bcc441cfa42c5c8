/*
 * Draws a lazy part beside a counter that changes about every millisecond, and expects the part to
 * take the place of its fallback although the page never pauses between updates.
 */
import { render, screen } from '@testing-library/react'
import { expect, it, onTestFinished } from 'vitest'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { LoadBoundary } from './LoadBoundary'

/** Takes as long to draw as a part does on a slow machine. */
function Slow({ ms }: { ms: number }) {
  const until = performance.now() + ms
  while (performance.now() < until);
  return null
}

it('shows a part that has loaded also on a page that changes all the time', async () => {
  const level = createLive(0)
  const Level = () => <p>{useLive(level)}</p>
  const speaking = setInterval(() => level.update((now) => now + 1), 1)
  onTestFinished(() => clearInterval(speaking))
  const Dialog = lazyPage(async () => ({
    // Ten pieces of 4 ms make the part cost at least 40 ms to draw, far longer than the gap
    // between two updates, so updates keep arriving while it is being drawn.
    default: () => (
      <>
        {Array.from({ length: 10 }, (_, row) => (
          <Slow key={row} ms={4} />
        ))}
        <p>Breakout rooms</p>
      </>
    ),
  }))
  render(
    <>
      <Level />
      <LoadBoundary pending="Coming">
        <Dialog />
      </LoadBoundary>
    </>,
  )
  screen.getByText('Coming')
  await screen.findByText('Breakout rooms', undefined, { timeout: 3_000 })
  expect(screen.queryByText('Coming')).toBeNull()
})
