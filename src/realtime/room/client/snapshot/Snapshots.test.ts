/*
 * Runs a fake room through its snapshot reads: late replies, a new session, an ended meeting,
 * refused or failing reads, a state that the page brings, and recording notices. A test sets
 * room.server.readSnapshot to decide the next reply, drives the client, and then looks at the
 * store. The reply has to be set before the read that should meet it.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { MeetingSnapshot } from '@protocol/room/records'
import { toast } from '@/lib/toasts/toast'
import { createFakeRoom } from '../testing/createFakeRoom'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const person = (participantId: string, agoraUid: string) => ({ participantId, agoraUid, name: participantId })

/**
 * Ben holds seat 7 and Ana, the host, seat 8. Tests below go past the start time 5 with 9, and
 * past the policy revision 1 with 2.
 */
const SNAPSHOT = {
  meetingStartedAt: 5,
  sessionId: 'demo-1',
  hostId: 'ana',
  participants: { 7: person('ben', '7'), 8: person('ana', '8') },
  hostControls: { allowGuestChat: true, __policyRevision: 1, __waitingRoomPolicyRevision: 0 },
  raisedHands: [],
  isLiveStreaming: false,
  sessionType: 'meeting',
} as unknown as MeetingSnapshot

function openWith(snapshot: Partial<MeetingSnapshot> = SNAPSHOT) {
  const room = createFakeRoom()
  room.server.readSnapshot = () => Promise.resolve({ exists: true, snapshot })
  room.client.hold()
  return room
}

it('does not take back what the room said while a snapshot was on its way', async () => {
  const room = openWith()
  room.admit()
  await room.pass(1)
  let arrive = (_reply: unknown) => {}
  // The reply stays open until arrive is called, so the notices below land while the read is under
  // way.
  room.server.readSnapshot = () => new Promise((resolve) => (arrive = resolve))
  const refreshed = room.client.refreshSnapshot('manual')
  room.say('meeting-state:livestream-changed', { isLiveStreaming: true })
  room.say('meeting-state:hand-raised', { participantId: 'ana', agoraUid: '8', raisedAt: 6 })
  room.say('meeting-state:host-controls-changed', {
    hostControls: { allowGuestChat: false, __policyRevision: 2, __waitingRoomPolicyRevision: 0 },
  })
  // The late reply still says no livestream, no raised hands and policy revision 1. What was heard
  // meanwhile must win over it, while activeSceneId, which no notice touched, is taken from it.
  arrive({ exists: true, snapshot: { ...SNAPSHOT, activeSceneId: 'welcome' } })
  await expect(refreshed).resolves.toBe(true)
  expect(room.client.store.get()).toMatchObject({
    isLiveStreaming: true,
    raisedHands: [{ participantId: 'ana' }],
    hostControls: { allowGuestChat: false },
    activeSceneId: 'welcome',
  })
})

it('shows nothing of the last session in the next one', async () => {
  const stageLayout = { layoutId: 'focus', version: 3, setByParticipantId: 'ana', setAt: 6 }
  const featured = { featuredComment: { id: 'm1', message: 'Hi' }, featuredCommentUpdatedAt: 6 }
  const brandKit = { lowerThirdName: 'Hana' }
  const first: object = { ...SNAPSHOT, stageLayout, brandKit, ...featured }
  const room = openWith(first)
  room.admit()
  await room.pass(1)
  expect(room.client.store.get()).toMatchObject({ stageLayout, liveBrandKit: brandKit, ...featured })
  // A later start and another session id, but no layout, brand kit or featured comment: their
  // absence must clear what the first session left.
  const next = { ...SNAPSHOT, meetingStartedAt: 9, sessionId: 'demo-2' }
  room.server.readSnapshot = () => Promise.resolve({ exists: true, snapshot: next })
  await room.client.refreshSnapshot('reconnect')
  expect(room.client.store.get()).toMatchObject({
    stageLayout: { layoutId: null, version: 0 },
    featuredComment: null,
    liveBrandKit: null,
  })
})

it('ends the meeting for whoever was in it, and for nobody who comes to the next one', async () => {
  const over = { exists: false, controlEvent: { type: 'meeting_ended' } }
  const room = openWith()
  const { readSnapshot } = room.server
  // Nobody has been admitted yet, so the same reply that ends the meeting further down must not
  // end it here.
  room.server.readSnapshot = () => Promise.resolve(over)
  await room.client.refreshSnapshot()
  expect(room.client.store.get().isMeetingEnded).toBe(false)
  room.server.readSnapshot = readSnapshot
  room.admit()
  await room.pass(1)
  room.server.readSnapshot = () => Promise.resolve(over)
  await room.client.refreshSnapshot()
  expect(room.client.store.get().isMeetingEnded).toBe(true)
})

// Whichever status the read fails with, the room must still count as loaded and the person's own
// entry must be in the roster.
it.each([403, 404, 500])(
  'a room that may not be read (%i) is known as far as the socket tells',
  async (status) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const room = createFakeRoom()
    room.server.readSnapshot = () => Promise.reject(Object.assign(new Error('no'), { status }))
    room.client.hold()
    room.admit()
    await room.pass(1)
    expect(room.client.store.get()).toMatchObject({ isSnapshotLoaded: true, rosterIncludesSelf: true })
  },
)

it('reads the room again when that failed once, also while nothing happens in it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const room = openWith({ ...SNAPSHOT, isLiveStreaming: true })
  const { readSnapshot } = room.server
  room.server.readSnapshot = () => Promise.reject(Object.assign(new Error('busy'), { status: 503 }))
  room.admit()
  await room.pass(1)
  expect(room.client.store.get().isLiveStreaming).toBe(false)
  room.server.readSnapshot = readSnapshot
  // No notice is sent between the two passes, so the client has to read again of its own accord.
  await room.pass(2)
  expect(room.client.store.get().isLiveStreaming).toBe(true)
})

it('shows the room that the page itself brings, and asks nobody for another one', async () => {
  const room = createFakeRoom({ isHost: true })
  room.server.readSnapshot = vi.fn()
  window.__HALVO_E2E_MEETING_STATE__ = { activeElements: [{ id: 'p1', type: 'poll', data: {} }] }
  room.client.hold()
  await expect(room.client.refreshSnapshot()).resolves.toBe(false)
  expect(room.server.readSnapshot).not.toHaveBeenCalled()
  expect(room.client.store.get()).toMatchObject({
    isSnapshotLoaded: true,
    hostControlsSnapshotReady: true,
    snapshot: { participants: { 7: { name: 'Ben', role: 'owner' } } },
    stages: { '': { elements: [{ id: 'p1' }] } },
  })
})

it.each([
  ['those who run the room', ['ben'], 1],
  ['nobody else', [], 0],
])('troubles of the recording are told to %s, and once', async (_who, cohostIds, times) => {
  // The failure goes to toast.error, as it is not marked isPlanned, and the skipped captions go to
  // toast.message, so each spy counts one notice.
  const shown = [vi.spyOn(toast, 'error'), vi.spyOn(toast, 'message')]
  const room = openWith({ ...SNAPSHOT, cohostIds, recordingFailure: { at: 6 }, sttSkipped: { at: 7 } })
  await room.pass(1)
  // The second read brings the same times 6 and 7. A notice is shown once for its kind and time,
  // so the counts must not grow.
  await room.client.refreshSnapshot()
  for (const notice of shown) expect(notice).toHaveBeenCalledTimes(times)
  // A host who is speaking would miss a notice that goes away after some seconds.
  for (const [, options] of shown[0]?.mock.calls ?? []) expect(options?.duration).toBeGreaterThan(30_000)
  // 7 is the time of the skipped captions: false is expected where their notice has appeared, true
  // where it has not.
  expect(room.client.actions.markSttSkippedSeen(7)).toBe(times === 0)
})
