import type { LiveContractShare } from '@protocol/contracts/live'
import { useEffect, useState } from 'react'
import { askAgain } from '@/lib/async/askAgain'
import { translate } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { toast } from '@/lib/toasts/toast'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { retryPauseMs } from '../keepCurrent'
import type { ContractLiveSession } from '../liveSession'
import { accessContractShare, stopContractShare } from '../share/shareRequests'

const HostView = lazyPage(async () => ({
  default: (await import('../host/ContractLiveHostView')).ContractLiveHostView,
}))
const CohostView = lazyPage(async () => ({
  default: (await import('../cohost/ContractCohostStageView')).ContractCohostStageView,
}))

interface SharedLaunchProps {
  /** Null for a co-host without an account. */
  adapters: ContractManagerApi | null
  liveSession: ContractLiveSession
  share: LiveContractShare
  /** The user's workspace has sent it. */
  isOwn: boolean
  initialCopyId?: string | null
  onOpenLibrary?: () => void
}

/** Asks until there is an answer; no is assumed until then. */
function useConfirmed(ask: ((signal: AbortSignal) => Promise<boolean>) | null): boolean {
  const [isConfirmed, setConfirmed] = useState(false)
  const [question] = useState(() => ask)
  useEffect(() => {
    const life = new AbortController()
    const onAnswer = (answer: boolean) => {
      setConfirmed(answer)
      return null
    }
    if (question)
      askAgain({
        signal: life.signal,
        ask: question,
        onAnswer,
        onFailure: (_, failures) => retryPauseMs(failures),
      })
    return () => life.abort()
  }, [question])
  return isConfirmed
}

async function mayStop(groupId: string): Promise<boolean> {
  const { ok, code, canStop } = await accessContractShare(groupId)
  if (code === 'unavailable' || code === 'not_joined') throw new Error(code)
  return ok && canStop === true
}

/** The view of the shared launch that fits somebody who runs the room. Give it a key for each launch. */
export function SharedLaunch({
  adapters,
  isOwn,
  initialCopyId,
  onOpenLibrary,
  ...shared
}: SharedLaunchProps) {
  const { groupId } = shared.share
  const [stopping, setStopping] = useState(false)
  const canStop = useConfirmed(isOwn ? null : () => mayStop(groupId))
  const isTeamSigner = useConfirmed(
    isOwn || !adapters
      ? null
      : async (signal) => {
          const { items } = await adapters.listTeamCopies(shared.liveSession, { signal })
          return items.some((copy) => copy.groupId === groupId)
        },
  )
  const stop = async () => {
    setStopping(true)
    const { ok } = await stopContractShare(groupId)
    setStopping(false)
    if (!ok) toast.error(translate("Couldn't stop sharing. Check your connection and try again."))
  }
  const view = { ...shared, groupId, stopping, onStop: isOwn || canStop ? () => void stop() : undefined }
  if (adapters && isOwn) return <HostView {...view} {...{ adapters, initialCopyId, onOpenLibrary }} canLead />
  return adapters && isTeamSigner ? <HostView {...view} adapters={adapters} /> : <CohostView {...view} />
}
