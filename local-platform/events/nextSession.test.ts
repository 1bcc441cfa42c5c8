import { expect, it } from 'vitest'
import { startLiveTest } from '../live/startLiveTest'

const test = startLiveTest()
const MINUTE = 60_000

/** What somebody in the lobby hears when the host ends the session that runs, `startsInMs` before another one. */
async function endBefore(startsInMs: number | null, { isItself = false, isCancelled = false } = {}) {
  const token = await test.platform.signIn()
  const start = new Date(Date.now() + (startsInMs ?? 0)).toISOString()
  const body = { title: 'Coaching', session_type: 'meeting', room_id: 'lobby', scheduled_start: start }
  const session =
    startsInMs !== null &&
    (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  const address = `/api/entities/scheduled-meeting/${session && session.id}`
  if (isCancelled) await test.platform.call('PUT', address, { token, body: { status: 'cancelled' } })
  const join = isItself ? { scheduledMeetingId: session.id } : {}
  const hana = await test.host({ room: 'lobby', join }).enter()
  const gus = await test.page('Gus', { room: 'lobby' }).connect()
  gus.tell('join-waiting-room', { odId: gus.participantId, odName: 'Gus' })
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
  ['the next one begins tomorrow', 24 * 60 * MINUTE, {}, 'closed'],
  ['it was the planned one itself', -10 * MINUTE, { isItself: true }, 'closed'],
  ['the next one was cancelled', 5 * MINUTE, { isCancelled: true }, 'closed'],
  ['the next one begins soon', 5 * MINUTE, {}, 'session-pending'],
  ['the next one is late', -5 * MINUTE, {}, 'session-pending'],
])('tells those who wait at the end of a session, when %s', async (_, startsInMs, more, told) => {
  expect(await endBefore(startsInMs, more)).toBe(told)
})
