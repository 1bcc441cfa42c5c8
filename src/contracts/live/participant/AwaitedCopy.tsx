/*
 * Fills the stage while a participant's copy of a shared launch is missing. It asks to be joined
 * to the launch, retries with growing pauses, and has the list of own copies read again after each
 * attempt. Once joined, it keeps having that list read until it is taken off the stage. Refusal
 * and exhausted retries end the waiting with a message.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useEffect, useEffectEvent } from 'react'
import type { LiveContractShare } from '@protocol/contracts/live'
import { Button } from '@/components/ui/Button'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { text, useTranslation } from '@/lib/language/translate'
import { contractErrorCode } from '../../core/client/errors'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { spreadMs } from '../contractNews'
import { ContractStageFrame } from '../frame/ContractStageFrame'
import { describeLeader, FrameMessage } from '../frame/frameParts'
import { NOT_AUTHORIZED } from './useOwnCopies'

const MAX_JOINS = 5
const STEP_MS = 4000
/**
 * One shared object, so that the message below can tell this expected outcome from a real failure
 * by identity.
 */
const NOT_JOINED = new Error('There is no copy yet.')

interface WaitingFrameProps {
  share: LiveContractShare
  /** An English sentence. */
  message?: string
  isStopped?: boolean
  action?: ReactNode
}

/** Stands on stage until the participant's copy is there. */
export function WaitingFrame({ share, message, isStopped = false, action }: WaitingFrameProps) {
  const t = useTranslation()
  return (
    <ContractStageFrame title={share.title} live={describeLeader(t, share.leaderName).live} zoom={share.zoom}>
      <FrameMessage isWaiting={!isStopped} action={action}>
        {message ? t(message) : t('Preparing your copy of the contract…')}
      </FrameMessage>
    </ContractStageFrame>
  )
}

interface AwaitedCopyProps {
  api: LiveContractsClient
  share: LiveContractShare
  /** Reads the list of own copies again, where the copy appears. */
  onAsked: () => void
}

/** Asks for the participant's copy of the shared launch. */
export function AwaitedCopy({ api, share, onAsked }: AwaitedCopyProps) {
  const t = useTranslation()
  const { groupId } = share
  const join = useQuery({
    ...ASKED_ONCE,
    queryKey: ['joined-contract', groupId],
    async queryFn({ signal }) {
      // The list is read again after a failure too, since the copy may exist although the answer
      // was lost. An aborted request skips this.
      const { joined } = await api.joinShared({ signal, groupId }).finally(() => signal.aborted || onAsked())
      // Thrown so that "not yet" goes through the same retries as an error.
      if (!joined) throw NOT_JOINED
      return joined
    },
    // `failures` is 0 at the first failure, so four retries follow and five requests are made in
    // all. A refusal is not repeated.
    retry: (failures, error) => failures < MAX_JOINS - 1 && contractErrorCode(error) !== NOT_AUTHORIZED,
    // The pauses are 4, 8, 16 and 30 seconds, the last cut from 32, each with up to a second added
    // so that participants do not all ask together.
    retryDelay: (failures) => Math.min(30_000, STEP_MS * 2 ** failures) + spreadMs(0, 1000),
  })
  const { isSuccess, isError, failureReason } = join

  // A copy that has been promised is in the list within seconds.
  const look = useEffectEvent(onAsked)
  useEffect(() => {
    const timer = isSuccess ? setInterval(() => document.hidden || look(), STEP_MS) : undefined
    return () => clearInterval(timer)
  }, [isSuccess])

  // Comes before `isError`, because a refusal also ends in that state but should offer no button
  // to try again.
  if (contractErrorCode(failureReason) === NOT_AUTHORIZED)
    return (
      <WaitingFrame
        isStopped
        share={share}
        message={text('The host is sharing a contract. Your copy will appear here when the host adds you.')}
      />
    )
  if (isError)
    return (
      <WaitingFrame
        isStopped
        share={share}
        message={text("Your copy isn't ready yet. Ask the host to check the participant list, or try again.")}
        action={<Button onClick={() => void join.refetch()}>{t('Try again')}</Button>}
      />
    )
  const isTroubled = failureReason !== null && failureReason !== NOT_JOINED
  return (
    <WaitingFrame
      share={share}
      message={isTroubled ? text("Couldn't get your copy yet. Retrying…") : undefined}
    />
  )
}
