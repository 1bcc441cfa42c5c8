/*
 * Draws another account's launch for a co-host inside the shared stage frame. useLaunch supplies
 * the copies, the chosen one and its document, while the share supplies the leader's name and,
 * through useFollowedView, the zoom and the place to follow. The document reports its scroll
 * position and drawing errors back into local state, which feeds the frame's rail and the failure
 * display.
 */
import { useMemo, useState } from 'react'
import type { LiveContractShare } from '@protocol/contracts/live'
import { useTranslation } from '@/lib/language/translate'
import { usePageRegistry } from '../../core/viewer/usePageRegistry'
import { createAdmittedClient } from '../client/createAdmittedClient'
import { ContractStageFrame } from '../frame/ContractStageFrame'
import { Amendments, describeLeader, FrameMessage } from '../frame/frameParts'
import { LaunchDocument } from '../frame/LaunchDocument'
import { CopySelector, countsOf, describeFollowing, LaunchBanner, LaunchSigners } from '../frame/launchParts'
import { copiesOfLaunch } from '../launchCopies'
import type { ContractLiveSession } from '../liveSession'
import { useFollowedView } from '../share/useFollowedView'
import { useLaunch } from '../useLaunch'
import { loadCohostCopy } from './loadCohostCopy'
import { SignOwnCopy } from './SignOwnCopy'

export interface ContractCohostStageViewProps {
  liveSession: ContractLiveSession
  groupId: string
  share: LiveContractShare
  /** Only for somebody who may stop the share for everyone. */
  onStop?: () => void
}

/** Another account's launch, for somebody who runs the room: they follow the leader, and choose whose copy they see. */
export function ContractCohostStageView({
  liveSession,
  groupId,
  share,
  onStop,
}: ContractCohostStageViewProps) {
  const { roomId, sessionId, meetingName } = liveSession
  const t = useTranslation()
  // The client is kept while room and session stay the same, and built anew when either changes.
  const api = useMemo(() => createAdmittedClient(roomId, sessionId), [roomId, sessionId])
  // The list is narrowed to this launch before a copy is chosen. The loader also receives the
  // document already held, from which it can reuse bytes and images.
  const { copies, checkedAt, copy, select, shown, failure } = useLaunch({
    queryKey: ['cohost', groupId],
    sessionId,
    list: async (signal) => copiesOfLaunch((await api.cohostCopies({ signal })).items, groupId),
    load: (wanted, known, signal) => loadCohostCopy(api, wanted, known, signal),
  })
  // A time instead of a flag, so that a later successful check clears the error without a reset. A
  // drawing that fails at 5000 counts while checkedAt is 4000, and stops counting once checkedAt
  // reaches 5000. Zero means that no drawing has failed.
  const [drawingFailedAt, setDrawingFailedAt] = useState(0)
  const hasFailed = failure !== null || drawingFailedAt > checkedAt
  const registry = usePageRegistry()
  const followView = useFollowedView(share)
  const [position, setPosition] = useState(0)
  // Only a list that came back empty means waiting for participants; while there is no list yet,
  // the contract counts as loading.
  const waiting = copies?.length === 0 ? t('Waiting for the participant copies…') : t('Loading the contract…')

  // While a document is shown, a failure does not replace it and is passed to the signers' panel
  // instead; the message in the body changes only when there is no document. The title falls back
  // from the copy to the share and then to a general one, with an empty title counting as missing.
  return (
    <ContractStageFrame
      {...describeLeader(t, share.leaderName)}
      {...countsOf(copy)}
      {...{ meetingName, position, onStop }}
      title={copy?.title || share.title || t('Live contract')}
      revision={copy?.revision}
      page={registry.currentPage}
      pages={shown?.pages.length}
      zoom={followView.zoom}
      signers={copies && copy && <LaunchSigners copies={copies} shown={copy} hasFailed={hasFailed} />}
      banner={
        <>
          <LaunchBanner copies={copies ?? []} />
          <Amendments text={shown?.amendments} />
        </>
      }
      status={describeFollowing(t, share.leaderName, Boolean(onStop))}
      actions={
        <>
          <CopySelector copies={copies ?? []} copyId={copy?.id} onSelect={select} />
          <SignOwnCopy {...{ api, sessionId }} copies={copies ?? []} />
        </>
      }
    >
      {shown ? (
        <LaunchDocument
          {...registry}
          locked
          copy={shown}
          zoom={followView.zoom}
          followView={followView}
          onScrollFraction={setPosition}
          onError={() => setDrawingFailedAt(Date.now())}
        />
      ) : (
        <FrameMessage isWaiting>
          {hasFailed ? t("Couldn't load the contract. Retrying…") : waiting}
        </FrameMessage>
      )}
    </ContractStageFrame>
  )
}
