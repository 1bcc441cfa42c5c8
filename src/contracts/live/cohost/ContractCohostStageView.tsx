import { useMemo, useState } from 'react'
import type { LiveContractShare } from '@protocol/contracts/live'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { usePageRegistry } from '../../core/viewer/usePageRegistry'
import { createAdmittedClient } from '../client/createAdmittedClient'
import { ContractStageFrame } from '../frame/ContractStageFrame'
import { Amendments, describeLeader, FrameMessage } from '../frame/frameParts'
import { LaunchDocument } from '../frame/LaunchDocument'
import { CopySelector, countsOf, describeFollowing, LaunchBanner, LaunchSigners } from '../frame/launchParts'
import type { ContractLiveSession } from '../liveSession'
import { useFollowedView } from '../share/useFollowedView'
import { useRunning } from '../useRunning'
import { CohostWatch } from './CohostWatch'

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
  const watch = useRunning(
    useMemo(
      () => new CohostWatch(createAdmittedClient(roomId, sessionId), { sessionId, groupId }),
      [roomId, sessionId, groupId],
    ),
  )
  const { copies, selectedId, loaded, hasFailed } = useLive(watch.state)
  const registry = usePageRegistry()
  const followView = useFollowedView(share)
  const [position, setPosition] = useState(0)
  const copy = copies?.find(({ id }) => id === selectedId)
  const shown = loaded?.copyId === selectedId ? loaded : null
  const waiting = copies?.length === 0 ? t('Waiting for the participant copies…') : t('Loading the contract…')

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
      actions={<CopySelector copies={copies ?? []} copyId={selectedId} onSelect={watch.select} />}
    >
      {shown ? (
        <LaunchDocument
          {...registry}
          locked
          copy={shown}
          zoom={followView.zoom}
          followView={followView}
          onScrollFraction={setPosition}
          onError={() => watch.state.patch({ hasFailed: true })}
        />
      ) : (
        <FrameMessage isWaiting>
          {hasFailed ? t("Couldn't load the contract. Retrying…") : waiting}
        </FrameMessage>
      )}
    </ContractStageFrame>
  )
}
