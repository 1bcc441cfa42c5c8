/*
 * Builds a studio store around hand-made inputs for tests. Defaults come first, then what the
 * chosen role needs, then the test's own values, so a test names just what differs. The live
 * records and mock functions that go into the store are also returned: a test patches the records
 * to change what the store sees, and reads the mocks to learn what the store asked of its gate.
 */
import { vi } from 'vitest'
import { resolveOwnerBranding } from '@/lib/branding/ownerBrand'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { DISCONNECTED, type MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { readStudioRoom } from '../gate/lookups/lookUpRoom'
import { createStudio } from '../state/Studio'
import type { StudioEntry } from '../state/StudioEntry'

const GUEST: StudioEntry = {
  room: readStudioRoom('demo'),
  requestedRoom: 'demo',
  search: '',
  sessionType: 'meeting',
  sessionName: '',
  webinarId: '',
  invitedTo: '',
  registrationToken: '',
  isVisitRoom: false,
  planned: null,
  isSpeaker: false,
  isSpecialist: false,
  ownerBrand: resolveOwnerBranding({}),
  loaderBrand: 'product',
  participantId: 'me',
  mediaUid: 1_000_001,
  name: 'Gus',
  email: '',
  user: null,
  identityEpoch: 0,
  isCameraOn: true,
  isMicOn: true,
  isExplicit: true,
  returnsAfterHostEnd: false,
  recorder: null,
}

interface TestStudio {
  as?: 'host' | 'guest'
  entry?: Partial<StudioEntry>
  room?: Partial<MeetingStateValue>
  media?: Partial<RealtimeSession>
}

/** For tests: the store of somebody who is in a room. Patch `room` and `media` to make things happen. */
export function createTestStudio({ as = 'guest', ...given }: TestStudio = {}) {
  const isHost = as === 'host'
  // A host's `currentHostId` equals the `participantId` of `GUEST`, 'me'; a guest's is 'host',
  // somebody else. A test that gives another `participantId` must give a matching `currentHostId`
  // to keep the two equal.
  const room = createLiveRecord<MeetingStateValue>({
    ...DISCONNECTED.get(),
    isRoomJoinConfirmed: true,
    rosterIncludesSelf: true,
    hostControlsSnapshotReady: true,
    currentHostId: isHost ? 'me' : 'host',
    liveSessionId: 'demo-1',
    snapshot: EMPTY_SNAPSHOT,
    ...given.room,
  })
  const media = createLiveRecord<RealtimeSession>({ ...DEFAULT_SESSION, joined: true, ...given.media })
  // The mocks are new for each store, so calls counted in one test don't appear in another.
  const gate = {
    onWaitingRoomRequired: vi.fn<() => void>(),
    onRoomPasswordRequired: vi.fn<() => void>(),
    onRoomDeleted: vi.fn<() => void>(),
    renewIdentity: vi.fn<() => void>(),
    adoptMediaUid: vi.fn<(uid: number) => void>(),
    navigate: vi.fn<(address: string) => void>(),
  }
  // Spreading `false` adds nothing, so a guest keeps `user: null`. The spreads are shallow: a
  // nested object in `given.entry` replaces the whole default one.
  const entry = createLive({
    ...GUEST,
    ...(isHost && { name: 'Hana', user: { id: 'hana' } }),
    ...given.entry,
  })
  return { studio: createStudio({ entry, gate, room, media }), room, media, gate }
}
