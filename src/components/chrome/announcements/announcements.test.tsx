/*
 * Tests the announcements bar through what it renders, with the session and the API request mocked
 * and the clock faked. Each openPage call unmounts the old page, sets the next answer, renders and
 * lets the query settle. Storage lasts from one openPage to the next within a test and is cleared
 * before each test.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import { PlatformAnnouncementsBar } from '../PlatformAnnouncementsBar'
import type { PlatformAnnouncement } from './announcements'

/**
 * Vitest moves vi.mock above the imports, so the values its factories use have to be hoisted as
 * well.
 */
const session = vi.hoisted(() => ({ isAuthenticated: true }))
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => session }))
const request = vi.hoisted(() => vi.fn())
vi.mock('@/lib/api/apiRequest', () => ({ apiRequest: request }))

const SLIDE_MS = 300
const NOW = Date.parse('2026-12-26T10:00:00Z')
/**
 * The message carries a title while the row's link and close button don't, so this leaves their
 * texts out.
 */
const shown = () => screen.queryAllByText(/./, { selector: '[title]' }).map(({ textContent }) => textContent)
/**
 * The async form lets promises settle between timers, and act renders the resulting state before
 * the next expectation.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

/** What a reload leaves: the browser's storage, and a page that knows nothing. */
async function openPage(announcements: Partial<PlatformAnnouncement>[], { hidden = false } = {}) {
  cleanup()
  request.mockResolvedValue(
    announcements.map((announcement, index) => ({ id: `a${index}`, ...announcement })),
  )
  render(
    <WithQueries>
      <PlatformAnnouncementsBar hidden={hidden} />
    </WithQueries>,
  )
  await pass(10)
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
  localStorage.clear()
  session.isAuthenticated = true
  request.mockReset()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it('remembers a dismissed announcement until it says something new', async () => {
  await openPage([{ message: 'Maintenance tonight' }])
  fireEvent.click(screen.getByLabelText('Dismiss announcement'))
  // A closed row stays in the document until its slide is over.
  await pass(SLIDE_MS)
  expect(shown()).toEqual([])

  // The end time isn't part of the signature, so changing it doesn't bring the row back; a new
  // message does.
  await openPage([{ message: 'Maintenance tonight', expires_at: '2027-01-01T00:00:00Z' }])
  expect(shown()).toEqual([])
  await openPage([{ message: 'Maintenance moved to Friday' }])
  expect(shown()).toEqual(['Maintenance moved to Friday'])
})

// The module's hiddenForNow outlives this test. Later tests use the id a0 again, but with other
// messages, so their signatures differ and they still show.
it('hides one that may not be dismissed without storing it', async () => {
  await openPage([{ message: 'New terms', dismissible: false }])
  fireEvent.click(screen.getByLabelText('Hide announcement for this session'))
  await pass(SLIDE_MS)
  expect(shown()).toEqual([])
  expect(localStorage).toHaveLength(0)
})

it('opens and closes announcements at their times without new data', async () => {
  await openPage([
    { message: 'Later', starts_at: new Date(NOW + 20_000).toISOString() },
    { message: 'Over soon', expires_at: new Date(NOW + 30_000).toISOString() },
    { message: 'Over', expires_at: new Date(NOW).toISOString() },
  ])
  expect(shown()).toEqual(['Over soon'])
  // The bar's clock ticks at 30 s: "Later" began at 20 s and opens, while "Over soon" ends exactly
  // at 30 s, which counts as over. The next wait lets its slide finish.
  await pass(30_000)
  await pass(SLIDE_MS)
  expect(shown()).toEqual(['Later'])
})

it('links only to addresses that are safe to open', async () => {
  await openPage([
    { message: 'Good', link_url: 'https://halvo.example/news' },
    { message: 'Bad', link_url: 'javascript:alert(1)', link_label: 'Click me' },
  ])
  // getByRole throws when several links match, so this also proves that "Bad" has none.
  const link = screen.getByRole<HTMLAnchorElement>('link')
  expect([link.textContent, link.href, link.rel]).toEqual([
    'Learn more',
    'https://halvo.example/news',
    'noopener noreferrer',
  ])
})

it('asks nothing for visitors or while hidden', async () => {
  await openPage([{ message: 'Hi' }], { hidden: true })
  // First signed in but hidden, then shown but signed out: each condition alone has to stop the
  // request.
  session.isAuthenticated = false
  await openPage([{ message: 'Hi' }])
  expect(request).not.toHaveBeenCalled()
})
