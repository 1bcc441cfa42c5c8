import { useQuery } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { lazyPage } from '@/lib/lazy/lazyPage'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import type { ContractLiveSession } from '../live/liveSession'
import { sharedGroupOf, useLiveContractShare } from '../live/share/contractShare'
import { ASKED_UNTIL_ANSWERED } from '../live/useLiveContracts'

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
  const { data } = useQuery({
    ...ASKED_UNTIL_ANSWERED,
    queryKey: ['contract-team-copies', roomId, sessionId, groupId],
    queryFn: ({ signal }) => api.listTeamCopies({ roomId, sessionId }, { signal }),
    enabled: groupId !== null,
  })
  return data?.items.some((copy) => copy.groupId === groupId) === true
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
