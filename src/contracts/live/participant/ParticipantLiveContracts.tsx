import { useMemo, useState } from 'react'
import { createPortal } from 'react-dom'
import type { OwnLiveCopy } from '@protocol/contracts/live'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { createAdmittedClient } from '../client/createAdmittedClient'
import { sharedGroupOf, useLiveContractShare } from '../share/contractShare'
import { AwaitedCopy, WaitingFrame } from './AwaitedCopy'
import { OwnContractsList } from './OwnContractsList'
import { useOwnCopies } from './useOwnCopies'

const SigningOnStage = lazyPage(() => import('./SigningOnStage'))
const OwnCopyDialog = lazyPage(() => import('./OwnCopyDialog'))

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
  const api = useMemo(() => createAdmittedClient(roomId, sessionId), [roomId, sessionId])
  const share = useLiveContractShare()
  const followedId = manager ? null : sharedGroupOf(share, sessionId)
  const own = useOwnCopies(api, sessionId, Boolean(listSlot || followedId))
  const followed = own.copies.find(({ groupId }) => groupId === followedId)
  const [opened, open] = useState<OwnLiveCopy | null>(null)
  const waiting =
    share &&
    (own.list.isFetched ? (
      <AwaitedCopy key={followedId} api={api} share={share} onAsked={own.refresh} />
    ) : (
      <WaitingFrame share={share} />
    ))

  return (
    <>
      {followedId && !followed && waiting}
      {share && followed && opened?.groupId !== followedId && (
        <LoadBoundary pending={<WaitingFrame share={share} />}>
          <SigningOnStage key={followed.copyId} api={api} copyId={followed.copyId} share={share} />
        </LoadBoundary>
      )}
      {listSlot &&
        createPortal(<OwnContractsList {...{ own, followedId, manager }} onOpen={open} />, listSlot)}
      <LoadBoundary>
        {opened && <OwnCopyDialog api={api} copy={opened} onClose={() => open(null)} />}
      </LoadBoundary>
    </>
  )
}
