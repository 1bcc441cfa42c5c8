import { useEffect, useState } from 'react'
import type { LoaderBrand } from '@/components/loading/loaderBrand'
import { useLive } from '@/lib/live/useLive'
import { useHasLasted } from '@/lib/time/useHasLasted'
import type { VisitState } from '../../join/Visit'
import { RECONNECTING_STRIP_DELAY_MS, UNSTABLE_CONNECTION_MS } from '../stage/chooseBanner'
import { ConnectionNotice } from '../stage/ConnectionNotice'
import type { AudioOnlyChoice } from '../stage/ViewerStage'
import { useVisit } from '../useVisit'
import { WebinarStreamPlayer } from './WebinarStreamPlayer'

const ASK_AFTER_MS = 3_000

interface StreamStageProps {
  playbackUrl: string
  audioOnly: AudioOnlyChoice
  loaderBrand: LoaderBrand
}

/** A stream that only failed for a while is played anew as soon as the room says that the seat still holds. */
function useReplay() {
  const visit = useVisit()
  const seat = useLive(visit.state, (state) => state.seat)
  const [plays, setPlays] = useState(0)
  const [failedAt, setFailedAt] = useState<VisitState['seat']>(null)
  if (failedAt && failedAt !== seat) {
    setFailedAt(null)
    setPlays(plays + 1)
  }
  useEffect(() => {
    const asking = failedAt ? setInterval(visit.askForSeat, ASK_AFTER_MS) : undefined
    return () => clearInterval(asking)
  }, [visit, failedAt])
  return { plays, hasFailed: failedAt !== null, fail: () => setFailedAt(seat) }
}

/** The stage of an attendee who watches the broadcast. */
export default function StreamStage({ playbackUrl, audioOnly, loaderBrand }: StreamStageProps) {
  const { plays, hasFailed, fail } = useReplay()
  const [wantsSound, setWantsSound] = useState(false)
  const isCutOff =
    useLive(useVisit().room.link, ({ isJoined, ack }) => ack !== null && !isJoined) || hasFailed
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
      />
      {hasLastedAWhile && <ConnectionNotice banner={hasLastedLong ? 'unstable' : 'reconnecting'} />}
    </>
  )
}
