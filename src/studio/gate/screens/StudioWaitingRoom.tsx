import { textOf } from '@protocol/fields'
import { isWebinarLikeSessionType } from '@protocol/roles'
import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { EventStatusScreen } from '@/entry/event-gate/EventStatusScreen'
import { eventStateQuery } from '@/entry/event-gate/eventStateQuery'
import { GuestWaitingRoom } from '@/entry/waiting-room/screen/GuestWaitingRoom'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { readEventStart } from '@/public/model/event-state/readEventStart'
import type { EventLike } from '@/public/model/eventFields'
import { releasePrejoinDevices } from '@/realtime/local-media/devices/prejoinHandOff'
import { getWarmHandoffCredentials } from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import type { StudioEntry } from '../../state/StudioEntry'

interface StudioWaitingRoomProps {
  entry: StudioEntry
  /** The title of the event that the person registered for. */
  sessionTitle?: string
  isNotStarted: boolean
  /** When the meeting begins that the person was invited to. */
  planned: EventLike
  onAdmitted: () => void
}

/** The waiting room with what its host has written for it. */
export default function StudioWaitingRoom({ entry, sessionTitle, planned, ...gate }: StudioWaitingRoomProps) {
  const { key, record } = entry.room
  const { data: event } = useQuery({
    ...eventStateQuery(entry.webinarId),
    enabled: entry.webinarId !== '',
    staleTime: Infinity,
    // The host may move or cancel it while people wait.
    refetchInterval: 30_000,
  })
  // Nobody should sit before a lit camera that shows them nothing.
  useEffect(releasePrejoinDevices, [])
  if (event && computeEventPageState(event).is_cancelled)
    return <EventStatusScreen event={event} eventId={entry.webinarId} />
  // Whatever they have chosen, an audience only watches.
  const sends = entry.isSpeaker || !isWebinarLikeSessionType(entry.sessionType)
  return (
    <GuestWaitingRoom
      meetingId={key}
      odId={entry.participantId}
      odName={entry.name}
      odEmail={entry.email}
      cameraOn={sends && entry.isCameraOn}
      micOn={sends && entry.isMicOn}
      webinarId={entry.webinarId}
      registrationToken={entry.registrationToken}
      sessionTitle={sessionTitle}
      warmHandoff={getWarmHandoffCredentials(key)}
      clinicVisit={entry.isVisitRoom}
      welcomeMessage={textOf(record.waitingRoomMessage)}
      subText={textOf(record.waitingRoomSubText)}
      title={textOf(record.waitingRoomTitle) || sessionTitle || entry.sessionName}
      coverImage={textOf(record.waitingRoomCoverImage)}
      ownerBrand={entry.ownerBrand}
      event={readEventStart(event) ? event : planned}
      {...gate}
    />
  )
}
