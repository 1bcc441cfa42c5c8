/*
 * Lets a person who can manage the room end a share that is not their own. offerToStopOthers
 * watches room, role and entry, and puts the stop button into stageInputs or takes it out again.
 * The button reads the room afresh when it is pressed, so it acts on the share of that moment and
 * not on the one it was first shown for.
 */
import { MonitorX } from 'lucide-react'
import { useAction } from '@/components/actions/useAction'
import { PlainButton } from '@/components/ui/PlainButton'
import { useTranslation } from '@/lib/language/translate'
import type { Studio } from '../../state/Studio'
import { useStudio } from '../../state/useStudio'
import { watchAll } from '../../state/watch'
import { reportFailure } from './pointing/Pointing'

/** Ends the share that is on stage now, even another person's. A share that follows it goes on. */
export function stopSharerOnStage({ room }: Studio) {
  const { screenShareState, emitScreenShareStop } = room.get()
  const { presenterId, presenterAgoraUid, startedAt } = screenShareState
  // startedAt tells this share from a later one of the same presenter, for which presenterId would
  // be equal.
  return emitScreenShareStop({
    presenterId,
    presenterAgoraUid,
    expectedStartedAt: startedAt,
    strictAck: true,
  })
}

function StopShareButton() {
  const t = useTranslation()
  const studio = useStudio()
  const { run, isBusy } = useAction(() => reportFailure(stopSharerOnStage(studio)))
  return (
    <PlainButton
      type="button"
      disabled={isBusy}
      className="hv-stage-button focus-ring px-3"
      onClick={() => void run()}
    >
      <MonitorX aria-hidden className="size-4" />
      {t('Stop this share')}
    </PlainButton>
  )
}

/** Hosts and co-hosts can end another person's share directly on the shared screen. */
export function offerToStopOthers(studio: Studio, signal: AbortSignal): void {
  const { room, role, entry, stageInputs } = studio
  const readFacts = () => {
    const { isSharing, presenterId } = room.get().screenShareState
    // The presenter gets no button for their own share, because presenterId then equals their
    // participantId.
    return { isOffered: role.get().canManage && isSharing && presenterId !== entry.get().participantId }
  }
  watchAll(
    [room, role, entry],
    readFacts,
    ({ isOffered }) => stageInputs.patch({ shareActions: isOffered ? <StopShareButton /> : undefined }),
    signal,
  )
}
