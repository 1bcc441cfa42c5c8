/*
 * Builds the live page from one entry. The outer component turns the entry into the props of the
 * meeting state provider; the inner one, rendered beneath it, reads that state and makes the media
 * engine and the studio store. The engine begins disabled and takes its options from the studio
 * once the page is mounted. Store, media session and assistant then reach the services and the
 * screen through contexts.
 */
import { use, useEffect, useState } from 'react'
import { OxaLiveProvider } from '@/assistant/live/session/oxaPresence'
import { AutofillContext } from '@/components/ui/Input'
import { createLive } from '@/lib/live/Live'
import { getUserId } from '@/lib/session/user'
import { createSessionEngine } from '@/realtime/engine/createSessionEngine'
import { RealtimeSessionContext } from '@/realtime/engine/useRealtimeSession'
import { preloadMediaEngine } from '@/realtime/media/loadMediaEngine'
import { MeetingStateContext } from '@/realtime/room/MeetingStateContext'
import { MeetingStateProvider } from '@/realtime/room/MeetingStateProvider'
import { oxaOf } from './assistant/oxaOf'
import { followEngineOptions } from './media/engineOptions'
import { StudioScreen } from './page/StudioScreen'
import { PlaceParts } from './places/PlaceParts'
import { SERVICES } from './places/services'
import { isPatient } from './state/isPatient'
import { createStudio } from './state/Studio'
import type { StudioEntry, StudioGate } from './state/StudioEntry'
import { StudioContext } from './state/useStudio'

interface StudioPageProps {
  /** Read only at the first render. Another person or room gets a new page. */
  entry: StudioEntry
  gate: StudioGate
}

function StudioInRoom({ entry, gate }: StudioPageProps) {
  // This needs the provider above it, which is why the page is split into two components.
  const room = use(MeetingStateContext)
  // The state initialiser keeps one engine over all redraws. It comes before the studio, which
  // takes the engine's session as its `media`.
  const [engine] = useState(() => createSessionEngine({ enabled: false, channelName: null, appId: null }))
  const [studio] = useState(() =>
    createStudio({ entry: createLive(entry), gate, room, media: engine.session }),
  )
  // Effects run in the order in which they are written, so the options are being followed before
  // the engine starts. The abort ends the following when the page goes.
  useEffect(() => {
    const mounted = new AbortController()
    followEngineOptions(studio, engine.setOptions, mounted.signal)
    return () => mounted.abort()
  }, [studio, engine])
  // The arrow hands on what `start` returns, and React runs that as the cleanup.
  useEffect(() => engine.start(), [engine])
  useEffect(preloadMediaEngine, [])

  return (
    <StudioContext value={studio}>
      <RealtimeSessionContext value={studio.media}>
        <OxaLiveProvider value={oxaOf(studio)}>
          <PlaceParts of={SERVICES} />
          <StudioScreen />
        </OxaLiveProvider>
      </RealtimeSessionContext>
    </StudioContext>
  )
}

/**
 * The live page of a room. It connects room, media engine and store. Its features are listed in
 * `places/`.
 */
export default function StudioPage({ entry, gate }: StudioPageProps) {
  const { room, webinarId } = entry
  // Any standing other than null makes the person a host here.
  const isHost = room.standing !== null
  // Empty strings become null through `||`. With webinar "w1" a host gets "w1" as both the
  // scheduled and the launch id, while a guest gets it only as the scheduled one. A guest without
  // a webinar falls back to `invitedTo`; a host without one gets null for both.
  return (
    <MeetingStateProvider
      meetingId={room.key}
      participantId={entry.participantId}
      agoraUid={entry.mediaUid}
      participantName={entry.name}
      participantEmail={entry.email || null}
      accountUserId={getUserId(entry.user) || null}
      registrationToken={entry.registrationToken || null}
      recorderReadyToken={entry.recorder?.readyToken ?? ''}
      displayNameRoomKey={entry.requestedRoom}
      isHost={isHost}
      sessionName={entry.sessionName}
      sessionType={entry.sessionType}
      eventType={entry.sessionType}
      scheduledMeetingId={webinarId || (!isHost && entry.invitedTo) || null}
      launchScheduledMeetingId={(isHost && webinarId) || null}
      onWaitingRoomRequired={gate.onWaitingRoomRequired}
    >
      <AutofillContext value={!isPatient(entry)}>
        <StudioInRoom entry={entry} gate={gate} />
      </AutofillContext>
    </MeetingStateProvider>
  )
}
