import { idText } from '@protocol/fields'
import { DEFAULT_HOST_CONTROLS, type RoomParticipant, type StageElement } from '@protocol/room/records'
import { textOrNull } from '../../records/fields'
import type { RoomCore } from '../RoomCore'

declare global {
  interface Window {
    /** A page under test brings its own room: the API is then not asked for one. */
    __HALVO_E2E_MEETING_STATE__?: { activeElements?: StageElement[] }
  }
}

export const readInjectedState = () => window.__HALVO_E2E_MEETING_STATE__

/** Shows a room with nobody but this page's person in it. */
export function showInjectedState(
  room: RoomCore,
  { activeElements = [] }: { activeElements?: StageElement[] },
) {
  const { participantId, participantName, agoraUid, isHost = false, accountUserId } = room.inputs
  const person: RoomParticipant = {
    participantId,
    name: participantName,
    displayName: participantName,
    agoraUid: idText(agoraUid),
    isHost,
    role: isHost ? 'owner' : 'attendee',
    accountUserId: textOrNull(accountUserId),
    avatar: null,
    micMuted: false,
    callInterrupted: false,
    connectionState: 'connected',
    disconnectedAt: null,
  }
  const settled = { __roomSettingsInitialized: true, __guestMicrophonePermissionInitialized: true }
  room.applySnapshot({
    participants: { [idText(agoraUid) || participantId]: person },
    activeElements,
    hostControls: { ...DEFAULT_HOST_CONTROLS, ...settled },
  })
  room.store.set({ isSnapshotLoaded: true })
}
