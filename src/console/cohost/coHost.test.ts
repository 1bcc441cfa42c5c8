/*
 * Checks the co-host rules as plain functions, without rendering: who counts as a co-host, how
 * clicks are totalled, which badges are earned and which nudge is due.
 */
import { expect, it } from 'vitest'
import { judgeBadges } from './CoHostAchievements'
import { isAssignedCoHost, normalizeCoHostRoom, readAttribution } from './coHostRooms'
import { chooseNudge } from './useCoHostAssistant'

it.each([
  [{ coHostInvites: [' ANA@example.com'] }, true],
  [{ coHosts: [{ _id: 'u1' }] }, true],
  [{ coHosts: ['', {}, 'u2'] }, false],
])('knows whether %j names the co-host', (room, isAssigned) => {
  expect(isAssignedCoHost(room, { id: 'u1', email: 'ana@example.com' })).toBe(isAssigned)
})

it('takes a room’s own count of clicks, also 0, and else the sum of its links', () => {
  const links = [{ clickCount: 2 }, { click_count: '3' }]
  const clicksOf = (record: object) => readAttribution(normalizeCoHostRoom({}), { links, ...record }).clicks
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
  expect(chooseNudge(figures, tips ? [tips] : [])).toBeNull()
})
