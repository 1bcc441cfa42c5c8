/*
 * Tests the co-host rules as plain functions, then the rendered dashboard over a faked API. The
 * dashboard cases need the mocked user and the faked room to agree, because only an assigned room
 * leads to the attribution request whose answer each case varies.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { judgeBadges } from './CoHostAchievements'
import CoHostDashboard from './CoHostDashboard'
import { isAssignedCoHost, normalizeCoHostRoom, readAttribution } from './coHostRooms'
import { chooseNudge } from './useCoHostAssistant'

// The id has to stand in `coHosts` of the faked room below, or the room is filtered out and its
// attribution is never asked for.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'u1' } }) }))

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

it.each([
  [{ coHostInvites: [' ANA@example.com'] }, true],
  [{ coHosts: [{ _id: 'u1' }] }, true],
  [{ coHosts: ['', {}, 'u2'] }, false],
  [{ coHosts: ['u1'], kind: 'visit' }, false],
])('knows whether %j names the co-host', (room, isAssigned) => {
  expect(isAssignedCoHost(room, { id: 'u1', email: 'ana@example.com' })).toBe(isAssigned)
})

it('takes a room’s own count of clicks, also 0, and else the sum of its links', () => {
  const links = [{ clickCount: 2 }, { click_count: '3' }]
  const clicksOf = (record: object) => readAttribution(normalizeCoHostRoom({}), { links, ...record }).clicks
  // A stored 0 survives because the fallback uses `??`; without the field the links give 2 +
  // Number('3') = 5.
  expect([clicksOf({ clicks: 0 }), clicksOf({})]).toEqual([0, 5])
})

it('names the earned badges and the next three', () => {
  const { earned, next } = judgeBadges({ hasLinks: true, totalClicks: 120, totalConversions: 0 })
  expect(earned.map(({ id }) => id)).toEqual(['first_link', 'first_click', 'clicks_100'])
  expect(next.map(({ percent }) => percent)).toEqual([24, 0, 0])
})

it('gives its tips once, also where they are the first message', () => {
  const figures = { hasLinks: true, totalClicks: 0, totalConversions: 0 }
  const tips = chooseNudge(figures, [])
  expect(tips?.content).toMatch(/^Great!/)
  // With one message the case for tips still applies, as 1 < 2, so it is the comparison of
  // contents that gives null.
  expect(chooseNudge(figures, tips ? [tips] : [])).toBeNull()
})

it.each([
  ['greets a co-host without links', () => ({ data: { links: [] } }), true],
  ['says nothing of links that could not be loaded', () => refusal(500), false],
])('%s', async (_, attribution, isGreeted) => {
  fakeApi({
    'GET /rooms': () => ({ data: [{ roomId: 'r1', name: 'Open day', coHosts: ['u1'] }] }),
    'GET /rooms/cohost-attribution/r1': attribution,
  })
  render(
    <WithQueries>
      <MemoryRouter>
        <CoHostDashboard />
      </MemoryRouter>
    </WithQueries>,
  )
  // Waiting for the room or the alert comes first; a check for absence would pass too early while
  // the requests are still running.
  await (isGreeted ? screen.findByText('Open day') : screen.findByRole('alert'))
  expect(screen.queryByRole('complementary') !== null).toBe(isGreeted)
})
