import { textOf } from '@protocol/fields'
import { isWebinarLikeSessionType } from '@protocol/roles'
import { PreJoinScreen } from '@/entry/prejoin/PreJoinScreen'
import type { StudioEntry } from '../../state/StudioEntry'
import { knownName } from '../knownName'
import type { EntryWay } from '../useEntryWay'

interface StudioPrejoinProps {
  way: EntryWay
  entry: StudioEntry
  preload: () => Promise<unknown>
}

/** The prejoin screen with all that the gate knows of the room and the person. */
export default function StudioPrejoin({ way, entry, preload }: StudioPrejoinProps) {
  const { room, user, sessionType } = entry
  const found = way.lookup?.to === 'room' ? way.lookup : null
  // A signed-in person may be a co-host, whose rights are unknown until the host comes.
  const isOfAudience = entry.registrationToken !== '' || (sessionType === 'livestream' && user === null)
  const onlyWatches = isOfAudience && !room.standing && !entry.isSpeaker
  const registeredFor = way.registration?.meeting
  // The room may still hold the meeting before theirs.
  const isOtherLive = registeredFor?.isLive === false || room.record.isOtherLive === true
  return (
    <PreJoinScreen
      sessionType={sessionType}
      roomName={room.key || null}
      roomDisplayName={registeredFor?.title || textOf(room.record.meetingTitle) || entry.sessionName || null}
      room={found?.room.record}
      ownerBrand={entry.ownerBrand}
      initialName={knownName(way, entry)}
      initialMicOn={way.isMicOnByRule}
      isViewerOnly={isWebinarLikeSessionType(sessionType) && onlyWatches}
      // A running visit is another patient's until this person is let in. A webinar's speakers may
      // be rehearsing.
      isSessionLive={
        found?.isNotStarted === false &&
        !isOtherLive &&
        !entry.isVisitRoom &&
        !isWebinarLikeSessionType(sessionType)
      }
      showRoomIdInput={!room.key && user === null}
      mustPickRoom={!room.key && user !== null}
      canUploadBackground={!!room.standing}
      isClinicVisit={entry.isVisitRoom}
      doctorWithPatient={textOf(room.record.doctorWithPatient)}
      registrationToken={entry.registrationToken}
      webinarId={entry.webinarId}
      preload={preload}
      onJoin={way.steps.join}
    />
  )
}
