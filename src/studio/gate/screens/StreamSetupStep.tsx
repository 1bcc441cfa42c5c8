/*
 * Puts the choice of streaming destinations in front of its children, and renders them directly
 * when there is nothing to choose.
 */
import { type ReactNode, Suspense, useState } from 'react'
import { useNavigate } from 'react-router'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { createPageUrl } from '@/lib/links/pageUrl'
import { persistPrelaunchStreams } from '../../broadcast/streams/prelaunchStreams'
import type { StudioEntry } from '../../state/StudioEntry'
import { PendingScreen } from './PendingScreen'

const PreLaunchStreamingSetup = lazyPage(
  () => import('../../broadcast/streams/screens/PreLaunchStreamingSetup'),
)

/**
 * Lets the host of a quick live stream pick the destinations before the prejoin screen. It is
 * skipped if the room is on air already.
 */
export function StreamSetupStep({ entry, children }: { entry: StudioEntry; children: ReactNode }) {
  const navigate = useNavigate()
  const { room, search } = entry
  // Only the first render reads this, so a room that goes on air later doesn't close the setup
  // under the host's hands.
  const [isDone, setIsDone] = useState(room.record.isOnAir === true)
  // Without standing in the room, the query parameter alone doesn't open the setup.
  if (isDone || !room.standing || new URLSearchParams(search).get('configureStreaming') !== '1')
    return children
  return (
    <Suspense fallback={<PendingScreen awaits="room" />}>
      <PreLaunchStreamingSetup
        roomDisplayName={entry.sessionName}
        onBack={() => void navigate(createPageUrl('Dashboard'))}
        onContinue={({ streams }) => {
          // Stored before the step is marked done, so that the streams are in place when the
          // children mount.
          persistPrelaunchStreams(room.key, entry.webinarId, streams)
          setIsDone(true)
        }}
      />
    </Suspense>
  )
}
