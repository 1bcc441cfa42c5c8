import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { LiveContractShare } from '@protocol/contracts/live'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { translate } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { toast } from '@/lib/toasts/toast'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { useIsTeamSigner } from '../../panel/TeamSigningView'
import type { ContractLiveHostViewProps } from '../host/ContractLiveHostView'
import type { ContractLiveSession } from '../liveSession'
import { accessContractShare, stopContractShare } from '../share/shareRequests'

const HostView = lazyPage(async () => ({
  default: (await import('../host/ContractLiveHostView')).ContractLiveHostView,
}))
const CohostView = lazyPage(async () => ({
  default: (await import('../cohost/ContractCohostStageView')).ContractCohostStageView,
}))

const ASK_AGAIN_MS = 1500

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

/** Whether the room lets this person stop the share. */
function useMayStop(groupId: string): boolean {
  const { data } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['contract-share-access', groupId],
    queryFn: () => accessContractShare(groupId),
    refetchInterval: ({ state }) =>
      ['unavailable', 'not_joined'].includes(state.data?.code ?? '') && ASK_AGAIN_MS,
  })
  return data?.ok === true && data.canStop === true
}

/** A co-host who manages no contracts may still be named to sign for the host's team. */
function SignedInCohostView(props: ContractLiveHostViewProps) {
  const isTeamSigner = useIsTeamSigner(props.adapters, props.liveSession, props.groupId)
  return isTeamSigner ? <HostView {...props} /> : <CohostView {...props} />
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
  const canStop = useMayStop(groupId)
  const stop = async () => {
    setStopping(true)
    const { ok } = await stopContractShare(groupId)
    setStopping(false)
    if (!ok) toast.error(translate("Couldn't stop sharing. Check your connection and try again."))
  }
  const view = { ...shared, groupId, stopping, onStop: isOwn || canStop ? () => void stop() : undefined }
  if (adapters && isOwn) return <HostView {...view} {...{ adapters, initialCopyId, onOpenLibrary }} canLead />
  return adapters ? <SignedInCohostView {...view} adapters={adapters} /> : <CohostView {...view} />
}
