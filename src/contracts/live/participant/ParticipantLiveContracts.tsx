import { useEffect, useMemo, useState } from 'react'
import { createPortal } from 'react-dom'
import type { LiveContractShare } from '@protocol/contracts/live'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { createAdmittedClient } from '../client/createAdmittedClient'
import { ContractStageFrame } from '../frame/ContractStageFrame'
import { describeLeader, FrameMessage } from '../frame/frameParts'
import { sharedGroupOf, useLiveContractShare } from '../share/contractShare'
import { type JoinStatus, OwnContracts } from './OwnContracts'
import { OwnContractsList } from './OwnContractsList'

const SigningOnStage = lazyPage(() => import('./SigningOnStage'))
const OwnCopyDialog = lazyPage(() => import('./OwnCopyDialog'))

const PREPARING = text('Preparing your copy of the contract…')
const WAITING: Record<JoinStatus, string> = {
  joining: PREPARING,
  joined: PREPARING,
  failed: text("Couldn't get your copy yet. Retrying…"),
  paused: text("Your copy isn't ready yet. Ask the host to check the participant list, or try again."),
  unavailable: text('The host is sharing a contract. Your copy will appear here when the host adds you.'),
}

function WaitingFrame({
  share,
  join,
  onRetry,
}: {
  share: LiveContractShare
  join: JoinStatus
  onRetry?: () => void
}) {
  const t = useTranslation()
  const isStopped = join === 'paused' || join === 'unavailable'
  return (
    <ContractStageFrame title={share.title} live={describeLeader(t, share.leaderName).live} zoom={share.zoom}>
      <FrameMessage
        isWaiting={!isStopped}
        action={join === 'paused' && <Button onClick={onRetry}>{t('Try again')}</Button>}
      >
        {t(WAITING[join])}
      </FrameMessage>
    </ContractStageFrame>
  )
}

/** The participant's copy of the shared launch; until there is one, it is asked for. */
function FollowedLaunch({ own, share }: { own: OwnContracts; share: LiveContractShare }) {
  const { groupId } = share
  const { copies, hasLoaded, join } = useLive(own.state)
  const [round, setRound] = useState(0)
  const copyId = copies.find((copy) => copy.groupId === groupId)?.copyId
  const isMissing = hasLoaded && !copyId
  useEffect(() => {
    const life = new AbortController()
    if (isMissing) void own.obtain(groupId, life.signal)
    return () => life.abort()
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- "Try again" begins a new round
  }, [own, groupId, isMissing, round])
  if (!copyId) return <WaitingFrame share={share} join={join} onRetry={() => setRound(round + 1)} />
  return (
    <LoadBoundary pending={<WaitingFrame share={share} join="joined" />}>
      <SigningOnStage key={copyId} api={own.api} copyId={copyId} share={share} />
    </LoadBoundary>
  )
}

interface ParticipantLiveContractsProps {
  roomId: string
  sessionId: string
  /** The user runs the room or signs for the host's side, and so has another view of the stage. */
  manager?: boolean
  /** Where the list of the own copies is drawn. */
  listSlot: HTMLElement | null
}

/** A participant's own live contracts: the shared one on stage, and all of them as a list that opens each. */
export function ParticipantLiveContracts({
  roomId,
  sessionId,
  manager,
  listSlot,
}: ParticipantLiveContractsProps) {
  const own = useMemo(
    () => new OwnContracts(createAdmittedClient(roomId, sessionId), sessionId),
    [roomId, sessionId],
  )
  const share = useLiveContractShare()
  const followedId = manager ? null : sharedGroupOf(share, sessionId)
  const opened = useLive(own.state, (state) => state.opened)
  useEffect(() => {
    const life = new AbortController()
    if (listSlot || followedId) own.follow(life.signal)
    return () => life.abort()
  }, [own, listSlot, followedId])

  return (
    <>
      {share && followedId && opened?.groupId !== followedId && (
        <FollowedLaunch key={followedId} own={own} share={share} />
      )}
      {listSlot && createPortal(<OwnContractsList own={own} followedId={followedId} />, listSlot)}
      <LoadBoundary>
        {opened && (
          <OwnCopyDialog api={own.api} copy={opened} onClose={() => own.state.patch({ opened: null })} />
        )}
      </LoadBoundary>
    </>
  )
}
