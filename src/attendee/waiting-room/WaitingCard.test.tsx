/*
 * Checks the words of the waiting card: the date and title it gives for a series, and its heading
 * when a session is full.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { readEventBrand } from './usePublicWebinar'
import { WaitingCard } from './WaitingCard'

afterEach(() => {
  cleanup()
  // Without this the frozen clock of one test would carry over into the next.
  vi.useRealTimers()
})

it('names the next date of a series, not its first, and does not say that it is about to start', () => {
  // The clock stands at March 18, after the first show on March 5. Weekly steps lead to March 12
  // and then March 19, the first date still ahead.
  vi.useFakeTimers({ now: Date.parse('2026-03-18T12:00:00Z') })
  const event = {
    title: 'Office hours',
    scheduled_start: '2026-03-05T12:00:00Z',
    timezone: 'UTC',
    recurringEvent: true,
    frequency: 'weekly',
  }
  render(<WaitingCard state="not-started" brand={readEventBrand(event)} event={event} />)
  expect(screen.getByText(/March 19/)).toBeDefined()
  expect(screen.getByText("The host hasn't started this session yet")).toBeDefined()
})

// Only the webinar is called by its own name; a live_stream gets the general word.
it.each([
  ['webinar', 'This webinar is full right now'],
  ['live_stream', 'This session is full right now'],
])('says that a %s is full', (session_type, title) => {
  const event = { title: 'Office hours', session_type }
  render(<WaitingCard state="full" brand={readEventBrand(event)} event={event} />)
  expect(screen.getByRole('heading', { name: title })).toBeDefined()
})
