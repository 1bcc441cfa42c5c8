import { WifiOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { LeavingSessionOverlay } from '@/entry/status-screens/LeavingSessionOverlay'
import { StudioStatusScreen } from '@/entry/status-screens/StudioStatusScreen'
import { TabWakeRejoinOverlay } from '@/entry/status-screens/TabWakeRejoinOverlay'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { text } from '@/lib/language/text'
import { preloadablePage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { useHasLasted } from '@/lib/time/useHasLasted'
import { releasePrejoinDevices } from '@/realtime/local-media/devices/prejoinHandOff'
import { PendingScreen } from '../gate/screens/PendingScreen'
import { captureHealthOf } from '../media/access/captureHealth'
import { loadAhead } from '../places/loadAhead'
import { LEAVE_NAVIGATION_TIMEOUT_MS } from '../state/leaveSteps'
import { useStudio, useStudioRole } from '../state/useStudio'
import { chooseScreen, type StudioScreenName } from './chooseScreen'
import { LiveStudio } from './LiveStudio'

/**
 * The leave has its own time limit. If the page is still here after this time, that has failed,
 * too.
 */
const LEAVE_STUCK_AFTER_MS = LEAVE_NAVIGATION_TIMEOUT_MS + 3_000

function useScreenName(): StudioScreenName {
  const studio = useStudio()
  const { isRecorder, canManage } = useStudioRole()
  const access = useLive(studio.mediaAccess, ({ at }) => at)
  return chooseScreen({
    isRecorder,
    access,
    ...useLive(studio.media, ({ joined, mediaConnectionLost, error }) => ({
      isJoined: joined,
      lostMediaError: mediaConnectionLost ? error : null,
    })),
    ...useLive(studio.room, ({ isMeetingNotStarted, isForceDisconnected }) => ({
      // Hosts start the session by entering. For others the door answers first: it knows sooner
      // than the room state.
      isMeetingNotStarted: isMeetingNotStarted && !canManage && access === 'granted',
      isForceDisconnected,
    })),
    ...useLive(studio.leaving, (leaving) => ({
      isLeaving: leaving.at === 'leaving',
      isWriting: leaving.at === 'leaving' && leaving.isWriting,
    })),
    hasCaptureTrouble: useLive(captureHealthOf(studio)) !== 'fine',
    isEnded: useLive(studio.session, ({ isEnded }) => isEnded),
  })
}

/**
 * A host who is writing in an editor keeps it when the media network learns of the session's end
 * before the room does.
 */
function useHeldScreen(name: StudioScreenName): StudioScreenName {
  const { hasStanding } = useStudioRole()
  const [last, setLast] = useState(name)
  const isHeld = last === 'live' && name === 'ended' && hasStanding && unsavedWork.size > 0
  const shown = isHeld ? 'live' : name
  if (shown !== last) setLast(shown)
  return shown
}

function LeavingScreen() {
  const studio = useStudio()
  const leaving = useLive(studio.leaving)
  const isStuck = useHasLasted(true, LEAVE_STUCK_AFTER_MS)
  if (leaving.at !== 'leaving') return null
  return (
    <LeavingSessionOverlay
      stuck={isStuck}
      endedByHost={leaving.endedByHost}
      loaderBrand={studio.entry.get().loaderBrand}
      onRetryNavigation={() => window.location.assign(leaving.destination)}
    />
  )
}

/** Covers the page until a tab that the browser had discarded is back in its meeting. */
function WakingCover() {
  const { entry, media } = useStudio()
  const [isWaking, setIsWaking] = useState(
    () => Reflect.get(document, 'wasDiscarded') === true && !entry.get().isExplicit,
  )
  const isJoined = useLive(media, ({ joined }) => joined)
  if (isWaking && isJoined) setIsWaking(false)
  return isWaking ? <TabWakeRejoinOverlay loaderBrand={entry.get().loaderBrand} /> : null
}

const { Page: OtherScreen, preload } = preloadablePage(() => import('../screens/OtherScreen'))
loadAhead(preload)

function FailedScreen() {
  return (
    <StudioStatusScreen
      icon={WifiOff}
      title={text('Something went wrong. Please try again.')}
      actionLabel={text('Try again')}
      onAction={() => window.location.reload()}
    />
  )
}

/** The live Studio, or the one screen that says why it is not shown. */
export function StudioScreen() {
  const name = useHeldScreen(useScreenName())
  useEffect(() => {
    if (name !== 'live') releasePrejoinDevices()
  }, [name])
  if (name === 'leaving') return <LeavingScreen />
  if (name !== 'live')
    return (
      <PartBoundary id="other-screen" pending={<PendingScreen awaits="room" />} failed={<FailedScreen />}>
        <OtherScreen name={name} />
      </PartBoundary>
    )
  return (
    <>
      <LiveStudio />
      <WakingCover />
    </>
  )
}
