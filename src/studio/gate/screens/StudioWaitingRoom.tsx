import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { textOf } from '@protocol/fields'
import { isWebinarLikeSessionType } from '@protocol/roles'
import { eventStateQuery } from '@/entry/event-gate/eventStateQuery'
import { EventStatusScreen } from '@/entry/event-gate/EventStatusScreen'
import { GuestWaitingRoom } from '@/entry/waiting-room/screen/GuestWaitingRoom'
import { useRoomDoor } from '@/lib/live/roomDoor'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { readEventStart } from '@/public/model/event-state/readEventStart'
import type { EventLike } from '@/public/model/eventFields'
import { releasePrejoinDevices } from '@/realtime/local-media/devices/prejoinHandOff'
import { getWarmHandoffCredentials } from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import type { StudioEntry } from '../../state/StudioEntry'
import { useLatestPlan } from '../lookups/useLatestPlan'
import type { StudioAddress } from '../studioAddress'
import { ClosedGateScreen } from './ClosedGateScreen'

interface StudioWaitingRoomProps {
  entry: StudioEntry
  address: StudioAddress
  /** The title of the event that the person registered for. */
  sessionTitle?: string
  isNotStarted: boolean
  /** The plan of the meeting that the person was invited to. */
  planned: EventLike
  /** They have read that it was called off or moved, and wait for the host all the same. */
  waitsAnyway?: boolean
  onAdmitted: () => void
  onRoomDeleted: () => void
  onIdInUse: () => void
}

/** The waiting room with what its host has written for it. */
export default function StudioWaitingRoom(props: StudioWaitingRoomProps) {
  const { entry, address, sessionTitle, planned, isNotStarted, onAdmitted } = props
  const { key, record } = entry.room
  const latest = useLatestPlan(entry, address)
  useRoomDoor('choices')
  const [waitsAnyway, setWaitsAnyway] = useState(props.waitsAnyway)
  const { data: event } = useQuery({
    ...eventStateQuery(entry.webinarId),
    enabled: entry.webinarId !== '',
    staleTime: Infinity,
    // The host may move or cancel it while people wait.
    refetchInterval: 30_000,
  })
  const plan = latest.planned === undefined ? planned : latest.planned
  const hasOwnEvent = readEventStart(event) !== ''
  // The waiting room doesn't show the camera's picture, so the camera must not stay on.
  useEffect(releasePrejoinDevices, [])
  if (event && computeEventPageState(event).is_cancelled)
    return <EventStatusScreen event={event} eventId={entry.webinarId} />
  if (latest.closedBecause && !waitsAnyway)
    return (
      <ClosedGateScreen
        state={latest.closedBecause}
        webinarId=""
        onWaitForNext={() => setWaitsAnyway(true)}
        brandName={entry.ownerBrand.name}
        loaderBrand={entry.loaderBrand}
      />
    )
  // The audience only watches, whatever it chose on the prejoin screen.
  const sends = entry.isSpeaker || !isWebinarLikeSessionType(entry.sessionType)
  return (
    <GuestWaitingRoom
      // A doctor may reopen a visit that has ended. Its patient must then ask to be let in again.
      key={String(latest.isVisitOpen)}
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
      event={hasOwnEvent ? event : plan}
      isPlanOfEmptyRoom={!hasOwnEvent && !entry.isVisitRoom && (latest.isNotStarted ?? isNotStarted)}
      isNotStarted={isNotStarted}
      isGuest={!entry.user}
      onAdmitted={onAdmitted}
      onRoomUnknown={props.onRoomDeleted}
      onIdInUse={props.onIdInUse}
    />
  )
}
