import { useEffect, useEffectEvent, useState } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { askAgain } from '@/lib/async/askAgain'
import { lazyPage } from '@/lib/lazy/lazyPage'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import { retryPauseMs } from '../live/keepCurrent'
import type { ContractLiveSession } from '../live/liveSession'
import { sharedGroupOf, useLiveContractShare } from '../live/share/contractShare'

const ContractLiveHostView = lazyPage(async () => ({
  default: (await import('../live/host/ContractLiveHostView')).ContractLiveHostView,
}))

interface TeamSigningViewProps {
  api: ContractManagerApi
  liveSession: ContractLiveSession
  onTeamRole?: (isTeamSigner: boolean) => void
}

/** Whether this user signs the group as a member of the host's team. A failed request is no answer: it is repeated. */
export function useIsTeamSigner(
  api: Pick<ContractManagerApi, 'listTeamCopies'>,
  { roomId, sessionId }: Pick<ContractLiveSession, 'roomId' | 'sessionId'>,
  groupId: string | null,
): boolean {
  const [ownGroupId, setOwnGroupId] = useState<string | null>(null)
  useEffect(() => {
    if (!groupId) return undefined
    const life = new AbortController()
    askAgain({
      signal: life.signal,
      ask: (signal) => api.listTeamCopies({ roomId, sessionId }, { signal }),
      onAnswer({ items }) {
        setOwnGroupId(items.some((copy) => copy.groupId === groupId) ? groupId : null)
        return null
      },
      onFailure: (_error, failures) => retryPauseMs(failures),
    })
    return () => life.abort()
  }, [api, roomId, sessionId, groupId])
  return groupId !== null && groupId === ownGroupId
}

/** The contract on stage, for a member of the host's team who has to sign it and does not lead it. */
export function TeamSigningView({ api, liveSession, onTeamRole }: TeamSigningViewProps) {
  const share = useLiveContractShare()
  const groupId = sharedGroupOf(share, liveSession.sessionId)
  const isTeamSigner = useIsTeamSigner(api, liveSession, groupId)
  const tellNoRole = useEffectEvent(() => onTeamRole?.(false))
  useEffect(() => {
    if (!isTeamSigner) tellNoRole()
  }, [isTeamSigner])
  if (!isTeamSigner || !groupId || !share) return null
  return (
    <PartBoundary key={groupId} id="team-contract">
      <ContractLiveHostView adapters={api} {...{ liveSession, groupId, share }} onRole={onTeamRole} />
    </PartBoundary>
  )
}
