/*
 * Checks joining, refusals, forced leaves and the telling of a lifted mute against a fake room
 * with a simulated clock. A test opens the client with `hold`, plays the server through `say`,
 * `admit` and `refuse`, lets time go by with `pass`, and then reads the store or the times at
 * which an event went out. All times are in seconds from the start, so a list such as 0, 2, 6
 * shows both the number of tries and the waits between them.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { createFakeRoom } from '../testing/createFakeRoom'
import { staysAfterWebinar } from './followForcedLeave'

const JOIN = 'meeting-state:join'

// Puts the real clock back, so that simulated time does not leak into the next test.
afterEach(() => void vi.useRealTimers())

describe('a join', () => {
  it('waits for a grant and then goes out once', async () => {
    const room = createFakeRoom()
    room.server.grant = null
    room.client.hold()
    await room.pass(5)
    expect(room.timesOf(JOIN)).toEqual([])
    room.server.grant = 'late'
    await room.pass(5)
    expect(room.timesOf(JOIN)).toHaveLength(1)
    // The grant came at 5 seconds, so the client has a tenth of a second to notice it.
    expect(room.timesOf(JOIN)[0]).toBeLessThanOrEqual(5.1)
  })

  it('that nobody answers is repeated, each time more patiently', async () => {
    const room = createFakeRoom()
    // The answer carries a join's number, which shows that this server numbers its answers.
    room.client.hold()
    // Number 0 belongs to no join that the client waits for, so this answer confirms nothing and
    // the repeats go on.
    room.say('meeting-state:join-saved', { joinAttemptId: 0 })
    await room.pass(100)
    // The waits grow by ten seconds each time: 10, 20, 30 and 40.
    expect(room.timesOf(JOIN)).toEqual([0, 10, 30, 60, 100])
    room.admit()
    expect(room.client.store.get().link.at).toBe('joined')
  })

  it('counts as taken by a server that does not number its answers', () => {
    const room = createFakeRoom()
    room.client.hold()
    // The list has Ben, who is this page's person, but no join number. Since no numbered answer
    // came before, his presence in it is enough.
    room.say('meeting-state:participants-sync', {
      participants: { 7: { participantId: 'ben', name: 'Ben' } },
    })
    expect(room.client.store.get().link.at).toBe('joined')
  })

  it('is not confirmed by the answer to an earlier one', async () => {
    const room = createFakeRoom()
    room.client.hold()
    room.admit()
    // This list lacks Ben, so the client believes itself lost and sends a second join.
    room.say('meeting-state:participants-sync', {
      participants: { 9: { participantId: 'ana', name: 'Ana' } },
    })
    await room.pass(4)
    expect(room.timesOf(JOIN)).toHaveLength(2)
    // Ben is back in the list, but it answers join 1 while join 2 is under way. Taking it would
    // confirm a join that the room may not have handled.
    room.say('meeting-state:participants-sync', {
      participants: { 7: { participantId: 'ben', name: 'Ben' } },
      joinAttemptId: 1,
    })
    expect(room.client.store.get().link).toEqual({ at: 'joining', again: true })
  })

  it('goes out once when the room has lost somebody who is there', async () => {
    const room = createFakeRoom()
    room.client.hold()
    room.admit()
    const withoutBen = { participants: { 9: { participantId: 'ana', name: 'Ana' } }, joinAttemptId: 1 }
    // Five lists without Ben, and then the news that he left, all report the same loss. They must
    // lead to one new join, not six.
    for (let turn = 0; turn < 5; turn += 1) room.say('meeting-state:participants-sync', withoutBen)
    room.say('meeting-state:participant-left', {
      agoraUid: '7',
      participantId: 'ben',
      reason: 'connection_lost',
    })
    // Stays below the ten seconds after which an unanswered join would be repeated, so the second
    // join can only come from the loss.
    await room.pass(9)
    expect(room.timesOf(JOIN)).toHaveLength(2)
  })

  it('also tells which breakout room a co-host visits', () => {
    const room = createFakeRoom()
    room.client.hold()
    room.admit()
    // Ben is no host and visits no room yet, so entering the channel registers nothing.
    expect(room.timesOf('breakout:register-host')).toHaveLength(0)
    room.client.actions.emitBreakoutHostRoomTransition('b1')
    // The channel is entered once for each connection, so it takes a new one for the visit to be
    // told.
    room.connection.disconnect('transport close')
    room.connection.connect()
    room.admit()
    expect(room.timesOf('breakout:register-host')).toHaveLength(1)
  })

  it('is not repeated by somebody whom the host removed', async () => {
    const room = createFakeRoom()
    room.client.hold()
    room.admit()
    room.say('meeting-state:participant-left', {
      agoraUid: '7',
      participantId: 'ben',
      reason: 'removed_by_host',
    })
    room.say('meeting-state:force-disconnect', { reason: 'removed_by_host', targetParticipantId: 'ben' })
    room.connection.disconnect('transport close')
    room.connection.connect()
    await room.pass(60)
    // Only the very first join is there: neither the news of the removal nor the new connection
    // brought another.
    expect(room.timesOf(JOIN)).toHaveLength(1)
    expect(room.client.store.get().forceDisconnectDetails?.reason).toBe('removed_by_host')
  })
})

describe('a refused join', () => {
  it('of an identity in use is tried again ever later, and shown after 35 seconds', async () => {
    const room = createFakeRoom()
    room.refuse('active_identity_in_use')
    room.client.hold()
    // Just before the limit of 35 seconds the refusal must still be hidden, though several tries
    // have failed by then.
    await room.pass(34.9)
    expect(room.client.store.get().admissionBlockedReason).toBeNull()
    await room.pass(25.1)
    expect(room.client.store.get().admissionBlockedReason).toBe('active_identity_in_use')
    // The waits are 2, 4, 8, 8, 8, 15 and 15 seconds. Showing the reason does not end the tries:
    // the joins at 45 and 60 come after it.
    expect(room.timesOf(JOIN)).toEqual([0, 2, 6, 14, 22, 30, 45, 60])
  })

  it('is not shown when the room then gives another reason', async () => {
    const room = createFakeRoom()
    room.refuse('active_identity_in_use')
    room.client.hold()
    // The first reason has lasted 20 of its 35 seconds when the other one replaces it, so its time
    // must not run on.
    await room.pass(20)
    room.refuse('meeting_locked')
    await room.pass(60)
    expect(room.client.store.get().admissionBlockedReason).toBeNull()
  })

  it('by a changed door asks for a grant and does not flood the room with the refused one', async () => {
    const room = createFakeRoom()
    room.refuse('door_changed')
    room.client.hold()
    await room.pass(13)
    // Thirteen seconds end just before the next try, which would follow at 14. The door is asked
    // on a rhythm of its own, after 4 and then 6 more seconds.
    expect(room.timesOf(JOIN)).toEqual([0, 2, 6])
    expect(room.doorAskedAt).toEqual([0, 4, 10])

    room.server.grant = 'grant-2'
    room.server.onEvent = () => undefined
    // A new grant is used within 0.2 seconds, without waiting for the try that was due at 14.
    await room.pass(0.2)
    room.admit()
    expect(room.timesOf(JOIN)).toHaveLength(4)
    await room.pass(60)
    expect(room.timesOf(JOIN)).toHaveLength(4)
  })

  it('with the grant of an earlier meeting is followed at once by one with the grant that has come since', async () => {
    const room = createFakeRoom()
    room.refuse('door_changed')
    room.client.hold()
    room.server.grant = 'grant-2'
    room.server.onEvent = () => undefined
    await room.pass(0.2)
    // The refused join went out with the old grant. As a different one is there already, the next
    // join follows after a tenth of a second instead of the usual two.
    expect(room.timesOf(JOIN)).toEqual([0, 0.1])
  })

  it('of a room that is just closing is tried every second', async () => {
    const room = createFakeRoom()
    room.refuse('room_finishing')
    room.client.hold()
    await room.pass(3.5)
    expect(room.timesOf(JOIN)).toEqual([0, 1, 2, 3])
    expect(room.client.store.get().roomFinishing).toBe(true)
  })

  it('by a socket of a former session brings a new connection, once for each session', async () => {
    const room = createFakeRoom()
    // The sign-in now differs from the one with which the socket was opened, and only a new
    // connection can carry it.
    room.server.token = 'new'
    room.refuse('socket_session_identity_mismatch')
    room.client.hold()
    const first = room.connection.id
    await room.pass(0.3)
    expect(room.connection.id).not.toBe(first)
    const second = room.connection.id
    await room.pass(10)
    // The room goes on refusing, but the token is still the same, so the client keeps this
    // connection and only repeats the join. Otherwise it would reconnect without end.
    expect(room.connection.id).toBe(second)
    expect(room.timesOf(JOIN).length).toBeGreaterThan(2)
  })

  it('for a session that is over is followed by one without it', async () => {
    const room = createFakeRoom()
    const resumed: unknown[] = []
    room.client.hold()
    room.admit()
    room.say('meeting-state:started-at', { meetingStartedAt: 5, sessionId: 'demo-1' })
    room.server.onEvent = (event, payload: { resumeSessionId?: string; joinAttemptId: number }) => {
      if (event !== JOIN) return
      resumed.push(payload.resumeSessionId)
      const refusal = { reason: 'session_expired', joinAttemptId: payload.joinAttemptId }
      // The refusal waits for a microtask, so that it arrives after the client has finished
      // sending, as a real answer would. Only a join that wants to resume is refused.
      if (payload.resumeSessionId) queueMicrotask(() => room.say('meeting-state:admission-required', refusal))
    }
    room.connection.disconnect('transport close')
    room.connection.connect()
    await room.pass(3)
    // The first join went out before the handler was set and is not in the list. The second try
    // drops the session id, which the room had called over.
    expect(resumed).toEqual(['demo-1', undefined])
  })
})

it.each([
  ['another page of this account took over', { userId: 'u1', clientSessionId: 'other' }, true],
  ['this very page took over', { userId: 'u1', clientSessionId: 'own' }, false],
  ['somebody else is meant', { targetParticipantId: 'ana' }, false],
  ['the whole room is meant', { reason: 'rate_limited' }, true],
])('when %s', (_case, notice, isOut) => {
  const room = createFakeRoom({ accountUserId: 'u1' })
  room.client.hold()
  room.admit()
  // The page's session id exists only once the room is made, so the table says `own` and the real
  // id is put in here. Every other case gets an id that is not this page's.
  const clientSessionId =
    'clientSessionId' in notice && notice.clientSessionId === 'own' ? room.client.self.clientSessionId : 'x'
  room.say('meeting-state:force-disconnect', { ...notice, clientSessionId })
  expect(room.client.store.get().forceDisconnectDetails !== null).toBe(isOut)
})

// The third case shows that a co-host goes when only hosts are kept, and the fourth that a role
// alone can make somebody a co-host.
it.each([
  ['the host', { isHost: true, isCohost: false, role: null }, ['host'], true],
  ['a co-host', { isHost: false, isCohost: true, role: null }, ['host', 'cohost'], true],
  ['a co-host', { isHost: false, isCohost: true, role: null }, ['host'], false],
  ['an admin by role', { isHost: false, isCohost: false, role: 'moderator' }, ['cohost'], true],
  ['a guest', { isHost: false, isCohost: false, role: null }, ['host', 'cohost'], false],
])('%s stays after a webinar (%j, %j): %s', (_who, person, keepRoles, stays) => {
  expect(staysAfterWebinar(person, keepRoles)).toBe(stays)
})

describe('a microphone that its person switched on again', () => {
  const UNMUTED = 'meeting-state:self-unmuted'

  // Plays one story with different answers: a host mutes Ben with version 3, the connection
  // breaks, he lifts the mute while offline, and after the new join the room repeats the old mute.
  // The repeat has the same version, so it counts as a replay and not as a new mute.
  async function openMuted(answer: unknown) {
    const room = createFakeRoom()
    // Only the news of the lifted mute gets the answer under test. Other events stay without one.
    room.server.onEvent = (event) => (event === UNMUTED ? answer : undefined)
    const onSelfUnmuteRestore = vi.fn()
    room.client.hold()
    room.admit()
    room.client.actions.registerMuteCallbacks({ onSelfUnmuteRestore })
    const mute = { targetParticipantId: 'ben', forceMuteVersion: 3 }
    room.say('meeting-state:force-muted', mute)
    room.connection.disconnect('transport close')
    room.client.actions.clearSelfForceMute()
    room.connection.connect()
    room.admit()
    room.say('meeting-state:force-muted', { ...mute, replay: true })
    // Long enough for every try: the first comes 1.5 seconds after the connection, the others 3
    // and then 6 seconds after a failure.
    await room.pass(60)
    return { tries: room.timesOf(UNMUTED).length, isRestored: onSelfUnmuteRestore.mock.calls.length }
  }

  // A superseded mute is a final answer, so it ends the tries without giving the microphone back.
  // A plain failure is retried twice and then given up.
  it.each([
    ['comes back once the room knows', { ok: true }, { tries: 1, isRestored: 1 }],
    ['stays off when a host muted anew', { ok: false, code: 'mute_superseded' }, { tries: 1, isRestored: 0 }],
    ['is told three times to a room that fails', { ok: false }, { tries: 3, isRestored: 0 }],
  ])('%s', async (_what, answer, expected) => {
    await expect(openMuted(answer)).resolves.toEqual(expected)
  })
})
