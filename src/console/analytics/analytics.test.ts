/*
 * Feeds malformed and duplicated server answers to two readers and checks the plain values that
 * come back; nothing is rendered or fetched.
 */
import { expect, it } from 'vitest'
import { parseRoomCohosts } from './cohosts/cohostApi'
import { readGlobalStats } from './engagement/globalStats'

it('reads a malformed answer as nothing measured', () => {
  const stats = readGlobalStats({
    totalAttendees: {},
    seriesData: 'x',
    topSessions: [null],
    retentionCurve: { values: [100] },
  })
  // One retention value is too few for a curve, so it reads as null, while the null session stays
  // as a row of zeros.
  expect(stats).toMatchObject({
    totalAttendees: 0,
    replayRate: 0,
    retention: null,
    topSessions: [{ views: 0 }],
  })
  expect(stats.series.map(({ values, axis }) => `${values.length} ${axis}`)).toEqual([
    '12 left',
    '12 left',
    '12 right',
  ])
})

it('lists an invited address once, and not at all when it is a co-host’s', () => {
  const room = {
    coHostPeople: [{ id: 7, email: 'Ada@example.com' }, { name: 'No id' }],
    coHostInviteEmails: ['ada@EXAMPLE.com', ' new@example.com', 'new@example.com', ''],
  }
  // Letter case and outer spaces don't make a new address.
  expect(parseRoomCohosts({ data: room })).toMatchObject({
    coHosts: [{ id: '7' }],
    pendingInvites: ['new@example.com'],
  })
})
