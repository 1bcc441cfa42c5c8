/*
 * Draws the live stage for an attendee who receives the room's media directly. The hook turns the
 * viewer's token and the room's participants into an audience session, narrows it to the people
 * who belong on stage, and the component provides it to everything below through context. Until
 * the first join the loader stands in for the stage; an optional intro lies above and waits for
 * the same join.
 */
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { computeLive } from '@/lib/live/computeLive'
import type { Live } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { shouldSkipJoinIntro } from '@/lib/platform/phoneLayout'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { RealtimeSessionContext } from '@/realtime/engine/useRealtimeSession'
import { useRealtimeSessionEngine } from '@/realtime/engine/useRealtimeSessionEngine'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { LiveStage } from '@/stage/LiveStage'
import { FeaturedCommentOverlay } from '@/stage/overlays/FeaturedCommentOverlay'
import { DEFAULT_SHARE_LAYOUT, isShareLayout } from '@/stage/rules/layouts/shareLayouts'
import { RoomShareLayers } from '@/stage/sharing/pointing/RoomShareLayers'
import { isBoardInteractive } from '@/whiteboard/isBoardInteractive'
import { Whiteboard } from '@/whiteboard/Whiteboard'
import { renewViewerToken } from '../../join/followMediaToken'
import { useViewerSession } from '../useViewerSession'
import { isStageParticipant } from './isStageParticipant'
import { ViewerConnectionBanner } from './ViewerConnectionBanner'

/**
 * The lazy loader expects a default export, so the named one is wrapped.
 */
const JoinIntroOverlay = lazyExtra(async () => ({
  default: (await import('@/audience/intro/JoinIntroOverlay')).JoinIntroOverlay,
}))

const LiveWatermark = lazyExtra(() => import('@/stage/overlays/BrandWatermark'))

/**
 * Defined once outside the component, so the stage gets the same function at every render.
 */
const shareLayers = () => <RoomShareLayers />

/**
 * Reads the permission itself, so a change of it redraws the whiteboard and not the whole stage.
 */
const AttendeeWhiteboard = () => <Whiteboard canDraw={useMeetingState(isBoardInteractive)} />

/**
 * The active scene's layout, else the one that the host has chosen for all. While a screen is
 * shared, it is always a layout that shows it.
 */
function selectLayout({
  activeSceneId,
  activeLayout,
  stageLayout,
  screenShareState,
}: MeetingStateValue): string {
  // An active scene decides alone. Without one, the host's choice for all comes first, and
  // `activeLayout` serves only when there is none.
  const layout = activeSceneId ? activeLayout : (stageLayout.layoutId ?? activeLayout)
  // Sharing only sound gives no picture, so it does not force a sharing layout.
  const showsShare = screenShareState.isSharing && !screenShareState.audioOnly
  if (!showsShare) return layout
  // The host's sharing layout wins. Without one, the present layout stays if it can show a share,
  // and otherwise the default takes its place.
  return stageLayout.shareLayoutId ?? (isShareLayout(layout) ? layout : DEFAULT_SHARE_LAYOUT)
}

/**
 * Only the participants are narrowed. `joined`, the connection state and the rest pass through
 * unchanged, so the banner and the intro can read them from the same session.
 */
const withStageTilesOnly = (session: Live<RealtimeSession>) =>
  computeLive(
    [session],
    () => [session.get()],
    ([now]) => ({ ...now, participants: now.participants.filter(isStageParticipant) }),
  )

/** Listens in the room's media channel for as long as it is mounted, and sends nothing. */
function useAudienceSession(): Live<RealtimeSession> {
  const viewer = useViewerSession()
  const token = useLive(viewer.state, ({ mediaToken }) => mediaToken)
  const participants = useMeetingState(({ snapshot }) => snapshot?.participants)
  const isInRoom = useMeetingState(({ isConnected }) => isConnected)
  // Without a token the engine is disabled and its channel is null. Once the token is there, the
  // session joins as audience, with microphone and camera off and the microphone not allowed.
  const session = useRealtimeSessionEngine({
    enabled: token !== null,
    channelName: token?.mediaChannel ?? null,
    appId: token?.appId ?? null,
    token: token?.token,
    uid: token?.uid,
    mode: 'live',
    role: 'audience',
    isInRoom,
    meetingId: viewer.attendee.roomId,
    initialMicOn: false,
    initialCameraOn: false,
    microphoneAllowed: false,
    participants,
    presenceByUid: participants,
    // The token is renewed through the viewer session, whose state is also where the new one is
    // read from.
    onTokenExpiring: () => renewViewerToken(viewer),
  })
  // Leaving the room must also leave the media channel. What `onLeave` returns is the effect's
  // cleanup, so the handler goes when the stage is unmounted.
  useEffect(
    () =>
      viewer.onLeave(() => {
        // The session is read at the moment of leaving, not when the handler was registered.
        // Teardown begins before the channel is left.
        session.get().beginTeardown()
        return session.get().leaveChannel()
      }),
    [viewer, session],
  )
  // Memoised so that subscribers keep one live value; a new one at each render would make them
  // subscribe again.
  return useMemo(() => withStageTilesOnly(session), [session])
}

/** The stage as the room's own people see it, for an attendee who listens in its media channel. */
export default function ChannelStage({ loader }: { loader: ReactNode }) {
  const { room } = useViewerSession()
  const session = useAudienceSession()
  const isJoined = useLive(session, ({ joined }) => joined)
  const [hasJoined, setHasJoined] = useState(false)
  // Set during render and never taken back. A later loss of the connection therefore keeps the
  // stage mounted, with the banner above it, instead of bringing the loader back.
  if (isJoined && !hasJoined) setHasJoined(true)
  // Decided once, at the first render. After the intro has completed, nothing here turns it on
  // again.
  const [showsIntro, setShowsIntro] = useState(() => !!BUILD_ENV.JOIN_INTRO_URL && !shouldSkipJoinIntro())

  const layout = useMeetingState(selectLayout)
  const branding = useMeetingState(({ liveBrandKit }) => liveBrandKit)
  const isWebinar = useMeetingState(({ sessionType }) => sessionType === 'webinar')
  const isWhiteboardOpen = useMeetingState(({ whiteboardSession }) => whiteboardSession.isOpen)
  const comment = useLive(room.chat.featuredComment)

  return (
    <RealtimeSessionContext value={session}>
      {hasJoined ? (
        <LiveStage
          layout={layout}
          localIsHost={false}
          isAudienceOnly={isWebinar}
          shareLayers={shareLayers}
          whiteboardSurface={isWhiteboardOpen ? <AttendeeWhiteboard /> : undefined}
        />
      ) : (
        loader
      )}
      <LoadBoundary>{hasJoined && <LiveWatermark />}</LoadBoundary>
      <FeaturedCommentOverlay comment={comment} branding={branding} />
      <ViewerConnectionBanner />
      {showsIntro && (
        <JoinIntroOverlay visible ready={isJoined} retireAudio onComplete={() => setShowsIntro(false)} />
      )}
    </RealtimeSessionContext>
  )
}
