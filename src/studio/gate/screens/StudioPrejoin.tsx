import { isWebinarLikeSessionType } from '@protocol/roles'
import { getRejoinName } from '@/entry/links/exit/rejoinMemory'
import { registrantDisplayName } from '@/entry/links/registration/useRegistrationLink'
import { PreJoinScreen } from '@/entry/prejoin/PreJoinScreen'
import { getUserId } from '@/lib/session/user'
import { readRoomDisplayName } from '@/realtime/room/client/people/roomDisplayName'
import type { StudioEntry } from '../../state/StudioEntry'
import { readGuestName } from '../prejoinMemory'
import type { EntryWay } from '../useEntryWay'

function knownName({ address, registration }: EntryWay, { room, requestedRoom, user }: StudioEntry): string {
  const { pathname, search } = window.location
  return (
    getRejoinName({ pathname, search, roomKey: room.key, isGuest: user === null }) ||
    address.name ||
    registrantDisplayName(registration?.registrant) ||
    readRoomDisplayName(requestedRoom, getUserId(user) || null) ||
    (user ? (user.name ?? user.full_name ?? '') : readGuestName(requestedRoom))
  )
}

interface StudioPrejoinProps {
  way: EntryWay
  entry: StudioEntry
  preload: () => Promise<unknown>
}

/** The prejoin screen with all that the gate knows of the room and the person. */
export default function StudioPrejoin({ way, entry, preload }: StudioPrejoinProps) {
  const { room, user, sessionType } = entry
  const found = way.lookup?.to === 'room' ? way.lookup : null
  const isRegistrant = entry.registrationToken !== '' && !room.standing && !entry.isSpeaker
  return (
    <PreJoinScreen
      sessionType={sessionType}
      roomName={room.key || null}
      roomDisplayName={way.registration?.meeting?.title || entry.sessionName || null}
      room={found?.room.record}
      ownerBrand={entry.ownerBrand}
      initialName={knownName(way, entry)}
      initialMicOn={way.isMicOnByRule}
      isViewerOnly={isWebinarLikeSessionType(sessionType) && isRegistrant}
      isSessionLive={found?.isNotStarted === false}
      showRoomIdInput={!room.key && user === null}
      mustPickRoom={!room.key && user !== null}
      canUploadBackground={!!room.standing}
      isClinicVisit={entry.isVisitRoom}
      registrationToken={entry.registrationToken}
      webinarId={entry.webinarId}
      preload={preload}
      onJoin={way.steps.join}
    />
  )
}
