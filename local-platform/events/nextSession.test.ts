/*
 * Checks which message reaches people in the lobby when the host ends a session: that the room is
 * closed, or that another session is pending. `endBefore` plans up to two meetings in one room,
 * lets the host enter and a guest wait, and then ends the session. The table varies the second
 * meeting's start and status, and how the first one was planned.
 */
import { expect, it } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { startLiveTest } from '../live/startLiveTest'

const test = startLiveTest()

/** What somebody in the lobby hears when the host ends the session that runs, `startsInMs` before another one. */
async function endBefore(
  startsInMs: number | null,
  { isUnplanned = false, isCancelled = false, ownStartInMs = -10 * MINUTE_MS } = {},
) {
  const token = await test.platform.signIn()
  const plan = async (title: string, inMs: number) => {
    const start = new Date(Date.now() + inMs).toISOString()
    const body = { title, session_type: 'meeting', room_id: 'lobby', scheduled_start: start }
    return (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  }
  // Without a plan the host enters with no event id at all. Otherwise the session belongs to a
  // meeting that began ten minutes ago, or begins in ten minutes where a row sets `ownStartInMs`
  // to a positive value.
  const join = isUnplanned ? {} : { scheduledMeetingId: (await plan('Coaching', ownStartInMs)).id }
  const next = startsInMs !== null && (await plan('The next one', startsInMs))
  if (isCancelled) {
    const body = { status: 'cancelled' }
    await test.platform.call('PUT', `/api/entities/scheduled-meeting/${next && next.id}`, { token, body })
  }
  const hana = await test.host({ room: 'lobby', join }).enter()
  const gus = await test.page('Gus', { room: 'lobby' }).connect()
  gus.tell('join-waiting-room', { odId: gus.participantId, odName: 'Gus' })
  // Gus must be waiting before the session ends, since the messages below go to people in the
  // waiting room.
  await gus.next('waiting-room-join-complete')
  await hana.ask('meeting-state:end')
  return Promise.race(
    ['closed', 'session-pending'].map(async (told) => {
      await gus.next(`waiting-room-${told}`)
      return told
    }),
  )
}

it.each([
  ['no other session is near', null, {}, 'closed'],
  ['the next one begins tomorrow', 24 * 60 * MINUTE_MS, {}, 'closed'],
  ['the next one was cancelled', 5 * MINUTE_MS, { isCancelled: true }, 'closed'],
  ['the next one begins soon', 5 * MINUTE_MS, {}, 'session-pending'],
  ['the next one is late', -5 * MINUTE_MS, {}, 'session-pending'],
  ['its host has only tried the room out', null, { ownStartInMs: 10 * MINUTE_MS }, 'session-pending'],
  ['the host sees people without a plan', null, { isUnplanned: true }, 'session-pending'],
])(
  'tells people who wait at the end of a session whether another one follows, when %s',
  async (_, startsInMs, more, told) => {
    expect(await endBefore(startsInMs, more)).toBe(told)
  },
)
