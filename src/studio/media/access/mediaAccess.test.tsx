/*
 * These tests run the whole admission path against a fake server: followMediaAccess asks for a
 * token, and the refusal's route decides whether studio.mediaAccess changes, a gate callback runs
 * or the session ends. A list of answers scripts the server, and fake timers move through the
 * pauses between asks. Most tests build their studio through standAtDoor, advance the clock and
 * then read mediaAccess, the gate's mocks or the requests sent. The last test calls
 * renewMediaToken directly, without following access.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { ASK_DOOR_EVENT } from '@/realtime/room/records/admission'
import { createTestStudio } from '../../testing/createTestStudio'
import { followMediaAccess, retryMediaAccess } from './followMediaAccess'
import { renewMediaToken } from './tokenRequests'

const TOKEN = { token: 't1', appId: 'app', uid: 1_000_001 }
/**
 * The async variant also lets promises settle between timers. An ask needs that, because its next
 * pause is only scheduled once the answer has been handled.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/**
 * Returns a function, so that a refusal which serves several asks is built anew for each of them.
 */
const no =
  (code: string, more = {}, status = 403) =>
  () =>
    refusal(status, { code, ...more })

/**
 * Stands for the life of the page: its signal ends the watches and pending asks that a test
 * started.
 */
let page: AbortController
beforeEach(() => {
  vi.useFakeTimers()
  page = new AbortController()
})
afterEach(() => {
  // Aborting comes first, while the fake clock still holds the pending pauses, so that no ask or
  // door listener reaches into the next test.
  page.abort()
  vi.useRealTimers()
})

/** The door gives these answers in turn, and the last one from then on. */
function standAtDoor(answers: (() => object)[], given?: Parameters<typeof createTestStudio>[0]) {
  // An answer is only shifted off while another follows it, so a list with one entry repeats that
  // entry for ever. An empty list answers null.
  const sent = fakeApi({ '*': () => (answers.length > 1 ? answers.shift() : answers[0])?.() ?? null })
  const made = createTestStudio(given)
  followMediaAccess(made.studio, page.signal)
  return { ...made, sent }
}

it('waits for the host as long as it takes, then enters', async () => {
  // Asks go out every 15 seconds. The eight refusals cover 0 to 105 seconds, so at 110 the page
  // still waits, and the ninth ask at 120 gets the token before the check at 125.
  const { studio, sent } = standAtDoor([...Array<() => object>(8).fill(no('ROOM_NOT_STARTED')), () => TOKEN])
  await pass(110_000)
  expect(studio.mediaAccess.get().at).toBe('not-started')
  await pass(15_000)
  expect(studio.mediaAccess.get()).toMatchObject({ at: 'granted', pass: { channel: 'demo', token: 't1' } })
  expect(sent.at(-1)?.body).toMatchObject({ freshRoomEntry: true, participantId: 'me' })
})

it('promises nothing before a room that is switched off, and enters once it is on', async () => {
  // The code is the same as for a room that hasn't started. Only the reason turns the display from
  // "not-started" into "refused", while the recheck after 15 seconds stays.
  const isOff = no('ROOM_NOT_STARTED', { reason: 'room_switched_off' })
  const { studio } = standAtDoor([isOff, () => TOKEN])
  await pass(100)
  expect(studio.mediaAccess.get()).toMatchObject({ at: 'refused', refusal: { code: 'ROOM_NOT_STARTED' } })
  await pass(15_000)
  expect(studio.mediaAccess.get().at).toBe('granted')
})

it.each([
  ['a server that fails', no('', {}, 500), 10_000],
  ['a server that cannot be reached', () => Promise.reject(new TypeError('Failed to fetch')), 140_000],
])('offers a retry after %s', async (_, answer, ms) => {
  // With a single answer the server fails on every ask, so the page has to give up on its own
  // within the given time, both at first and after the retry.
  const { studio } = standAtDoor([answer])
  await pass(ms)
  const refused = { at: 'refused', refusal: { message: expect.stringContaining('Please retry') } }
  expect(studio.mediaAccess.get()).toMatchObject(refused)
  // The screen stays until there is an answer.
  retryMediaAccess(studio)
  expect(studio.mediaAccess.get()).toMatchObject({ ...refused, isRetrying: true })
  await pass(ms)
  // toEqual also proves that isRetrying is gone again, which toMatchObject would let pass.
  expect(studio.mediaAccess.get()).toEqual(refused)
})

it.each([
  ['WAITING_ROOM_REQUIRED', 0, 'onWaitingRoomRequired'],
  ['ROOM_PASSWORD_REQUIRED', 0, 'onRoomPasswordRequired'],
  ['ROOM_DELETED', 0, 'onRoomDeleted'],
  ['PARTICIPANT_ID_IN_USE', 0, 'renewIdentity'],
  ['PARTICIPANT_ID_IN_USE', 1, 'navigate'],
  ['PARTICIPANT_BANNED', 0, 'navigate'],
])('hands %s in identity %i to %s', async (code, identityEpoch, step) => {
  // An identityEpoch of 0 allows one new identity. With 1 the same code finds no route of its own
  // and ends in the general exit, which navigates.
  const { gate } = standAtDoor([no(code)], { entry: { identityEpoch } })
  await pass(100)
  // Collects the names of all gate callbacks that ran, so a second step beside the expected one
  // fails the test too.
  expect(
    Object.entries(gate)
      .filter(([, call]) => call.mock.calls.length > 0)
      .map(([name]) => name),
  ).toEqual([step])
})

it('takes in who is early for the next event in a room once that has begun', async () => {
  // This refusal is rechecked after 10 seconds: at 9 the page still shows it, at 11 the second ask
  // has brought the token.
  const { studio } = standAtDoor([no('WEBINAR_OCCURRENCE_ACTIVE'), () => TOKEN])
  await pass(9_000)
  expect(studio.mediaAccess.get().at).toBe('refused')
  await pass(2_000)
  expect(studio.mediaAccess.get().at).toBe('granted')
})

it('stays in the channel while it asks for the token of a new role', async () => {
  const { studio, room } = standAtDoor([() => TOKEN, () => ({ ...TOKEN, token: 't2' })], {
    room: { sessionType: 'webinar' },
  })
  await pass(100)
  room.patch({ roleAssignments: { me: 'presenter' } })
  // Read before the clock moves, so the new token can't have arrived: the old pass has to survive
  // the change of role itself.
  expect(studio.mediaAccess.get()).toMatchObject({ pass: { token: 't1' } })
  await pass(100)
  expect(studio.mediaAccess.get()).toMatchObject({ pass: { token: 't2' } })
})

it('keeps a working call while the server fails to answer for the new role, and asks again', async () => {
  const failure = no('', {}, 500)
  // The three failures use up the first 10 seconds without touching the pass. The page must then
  // ask again by itself, since nothing in the test triggers the later request.
  const { studio, room } = standAtDoor(
    [() => TOKEN, failure, failure, failure, () => ({ ...TOKEN, token: 't2' })],
    { room: { sessionType: 'webinar' } },
  )
  await pass(100)
  room.patch({ roleAssignments: { me: 'presenter' } })
  await pass(10_000)
  expect(studio.mediaAccess.get()).toMatchObject({ pass: { token: 't1' } })
  await pass(10_000)
  expect(studio.mediaAccess.get()).toMatchObject({ pass: { token: 't2' } })
})

it('ends the call of somebody whom the door refuses after a change of role', async () => {
  // Unlike a failing server, a refusal with a code is an answer about the person, so the old pass
  // must not outlive it.
  const { studio, room } = standAtDoor([() => TOKEN, no('PARTICIPANT_BANNED')], {
    room: { sessionType: 'webinar' },
  })
  await pass(100)
  room.patch({ roleAssignments: { me: 'presenter' } })
  await pass(10_000)
  expect(studio.mediaAccess.get().at).toBe('refused')
})

it('follows into a breakout room, where a refusal no longer leads away', async () => {
  const { studio, gate, sent } = standAtDoor([() => TOKEN, no('MEETING_LOCKED')])
  await pass(100)
  studio.session.patch({ breakoutChannel: 'demo-breakout-1' })
  await pass(5_000)
  expect(sent.at(-1)?.body).toMatchObject({ channelName: 'demo-breakout-1', parentChannelName: 'demo' })
  // The four requests are one for the room's own channel and three for the breakout channel.
  // Having been inside, the person gets further attempts and then a refusal on the screen, but no
  // navigation.
  expect([sent.length, studio.mediaAccess.get().at, gate.navigate.mock.calls]).toEqual([4, 'refused', []])
})

describe('somebody who was cut off, and whom the room no longer takes', () => {
  async function comeBackTo(answer: () => object) {
    const made = standAtDoor([() => TOKEN, answer])
    // The pass has to be granted before the event, since these cases are about somebody who was
    // already inside. The second answer is then the one for the question at the door.
    await pass(100)
    window.dispatchEvent(new CustomEvent(ASK_DOOR_EVENT, { detail: { meetingId: 'demo' } }))
    await pass(100)
    return made
  }

  it('leaves when the meeting has ended', async () => {
    const { studio } = await comeBackTo(no('ADMISSION_GRANT_REQUIRED', { reason: 'meeting_ended' }))
    expect(studio.session.get().isEnded).toBe(true)
  })

  it('leaves when another device has the seat', async () => {
    const { gate } = await comeBackTo(no('REGISTRATION_SEAT_IN_USE'))
    expect(gate.navigate).toHaveBeenCalledWith(expect.stringContaining('seat-in-use'))
  })

  it('stays while the door cannot answer', async () => {
    const { studio, gate } = await comeBackTo(no('', {}, 500))
    // A failure says nothing about the person's right to be here, so both the pass and the page
    // stay as they were.
    expect([studio.mediaAccess.get().at, gate.navigate.mock.calls]).toEqual(['granted', []])
  })
})

it('renews only for the channel that was asked for, and passes on why a share is refused', async () => {
  const { studio } = createTestStudio()
  // The first answer holds a valid token for another media channel. Handing it out for "demo"
  // would give the engine a token that doesn't fit, so the result is null.
  const answers = [{ ...TOKEN, mediaChannel: 'other' }, refusal(403, { code: 'SCREEN_SHARE_BLOCKED' })]
  fakeApi({ '*': () => answers.shift() ?? null })
  expect(await renewMediaToken(studio, 'demo', null)).toBeNull()
  await expect(renewMediaToken(studio, 'demo', 999_000_001)).rejects.toMatchObject({
    shareRejection: { code: 'SCREEN_SHARE_BLOCKED' },
  })
})
