/*
 * Shows the broadcast and starts it again after failures that may pass. Of the ends that the
 * player reports, only a long run of errors counts as such a failure; the seat is then asked for
 * repeatedly until its heartbeat count changes. That change raises `plays`, which is part of the
 * player's key, so a fresh player mounts. The failure also brings up the connection banner, as
 * does a room that has an `ack` but is not joined.
 */
import { useEffect, useState } from 'react'
import type { LoaderBrand } from '@/components/loading/loaderBrand'
import { useLive } from '@/lib/live/useLive'
import { useHasLasted } from '@/lib/time/useHasLasted'
import { RECONNECTING_STRIP_DELAY_MS, UNSTABLE_CONNECTION_MS } from '../stage/chooseBanner'
import { ConnectionBanner } from '../stage/ConnectionBanner'
import type { AudioOnlyChoice } from '../stage/ViewerStage'
import { useViewerSession } from '../useViewerSession'
import { WebinarStreamPlayer } from './WebinarStreamPlayer'

const ASK_AFTER_MS = 2_000

interface StreamStageProps {
  playbackUrl: string
  audioOnly: AudioOnlyChoice
  loaderBrand: LoaderBrand
}

/** After a failure that may pass, the stream starts again when a heartbeat confirms the seat. */
function useReplay() {
  const viewer = useViewerSession()
  const heartbeats = useLive(viewer.state, ({ seat }) => seat?.heartbeats ?? 0)
  const [plays, setPlays] = useState(0)
  const [failedAt, setFailedAt] = useState<number | null>(null)
  const hasFailed = failedAt !== null
  // A failure at heartbeat 1 stores 1. When the seat reports 2 the two differ, `plays` goes from 0
  // to 1, and clearing `failedAt` ends the asking.
  if (hasFailed && failedAt !== heartbeats) {
    setFailedAt(null)
    setPlays(plays + 1)
  }
  useEffect(() => {
    const asking = hasFailed ? setInterval(viewer.askForSeat, ASK_AFTER_MS) : undefined
    return () => clearInterval(asking)
  }, [viewer, hasFailed])
  return { plays, hasFailed, fail: () => setFailedAt(heartbeats) }
}

/** The stage of an attendee who watches the broadcast. */
export default function StreamStage({ playbackUrl, audioOnly, loaderBrand }: StreamStageProps) {
  const viewer = useViewerSession()
  const { plays, hasFailed, fail } = useReplay()
  // Kept outside the player, which is thrown away with each new key, so that a restarted stream
  // gets its sound back without another tap.
  const [wantsSound, setWantsSound] = useState(false)
  const isCutOff =
    useLive(viewer.room.joinState, ({ isJoined, ack }) => ack !== null && !isJoined) || hasFailed
  const hasLastedAWhile = useHasLasted(isCutOff, RECONNECTING_STRIP_DELAY_MS)
  const hasLastedLong = useHasLasted(isCutOff, UNSTABLE_CONNECTION_MS)
  return (
    <>
      <WebinarStreamPlayer
        key={`${plays} ${playbackUrl}`}
        playbackUrl={playbackUrl}
        audioOnly={audioOnly.isOn}
        onShowVideo={() => audioOnly.set(false)}
        startsWithSound={wantsSound}
        onSound={() => setWantsSound(true)}
        onEnd={(end) => end === 'extended-error-window' && fail()}
        loaderBrand={loaderBrand}
        isLiveStream={viewer.isLiveStream()}
      />
      {hasLastedAWhile && <ConnectionBanner banner={hasLastedLong ? 'unstable' : 'reconnecting'} />}
    </>
  )
}
