/*
 * Shows a host the contract on stage or, while there is none, how far the session's signers are,
 * with a button to share the newest launch. The id of the shared group is part of the listing's
 * query key, so each share gets a listing of its own, and that listing settles whether the launch
 * belongs to this account. A launch that comes in through `launch` is shared by an effect, without
 * a click. Automatic and manual sharing go through the same `share` function and so have one phase
 * and one error message between them.
 */
import { MonitorUp, X } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { isLiveContractGroupId } from '@protocol/contracts/live'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { text, useTranslation } from '@/lib/language/translate'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { spreadMs } from '../contractNews'
import type { LiveLaunch } from '../launch/LiveContractLaunch'
import { listLaunches } from '../launchCopies'
import type { ContractLiveSession } from '../liveSession'
import { LiveSignerProgress } from '../progress/LiveSignerProgress'
import { sharedGroupOf, useLiveContractShare } from '../share/contractShare'
import { startContractShare } from '../share/shareRequests'
import { useLiveContracts } from '../useLiveContracts'
import { SharedLaunch } from './SharedLaunch'

export interface LiveContractsAreaProps {
  adapters: ContractManagerApi
  liveSession: ContractLiveSession
  /** Null where the user manages no contracts. */
  accountId: string | null
  /** Whether `accountId` is known yet. */
  checked: boolean
  /** Hides all but a shared contract. */
  dismissed?: boolean
  /**
   * Without it the row has no close button.
   */
  onDismiss?: () => void
  /** The launch that was just made here. Each new one is put on stage. */
  launch: LiveLaunch | null
  onOpenLibrary: () => void
}

/** Starts anew with each share, so that a listing always knows the launch on stage. */
function useListing({ adapters, liveSession, accountId }: LiveContractsAreaProps, sharedId: string | null) {
  const { roomId, sessionId } = liveSession
  // Drawn once for each mount. A new value at each render would keep changing the refetch
  // interval.
  const [refreshMs] = useState(() => spreadMs(30_000, 40_000))
  const { data } = useLiveContracts({
    queryKey: ['session-launches', accountId, roomId, sessionId, sharedId],
    queryFn: ({ signal }) => listLaunches(adapters, { roomId, sessionId }, signal),
    enabled: accountId !== null,
    sessionId,
    afterNewsMs: [500, 1000],
    refreshMs,
  })
  return data
}

/**
 * The keys are phases of `useSharing` as well: a message is shown while the phase is one of them.
 * A further key also needs a case where `failure` is chosen, or its code ends up as `failed`.
 */
const FAILURES = {
  failed: text("Couldn't put the contract on the stage. Check your connection and try again."),
  former_patient: text('This contract was launched for another patient. Launch it again for this one.'),
}

/** Puts launches on stage. A new one is shared automatically. */
function useSharing(launch: LiveLaunch | null) {
  const [phase, setPhase] = useState<'idle' | 'sharing' | keyof typeof FAILURES>('idle')
  const share = async (request: Parameters<typeof startContractShare>[0]) => {
    setPhase('sharing')
    const { ok, code } = await startContractShare(request)
    // Other codes share one message: `unavailable`, after 10 s without an answer, reads the same
    // as `invalid_group`.
    const failure = code === 'former_patient' ? code : 'failed'
    setPhase(ok ? 'idle' : failure)
  }
  // An effect event, so that the effect below depends on `launch` alone and not on `share`, which
  // is a new function at each render. A receipt with `created` at 0 made no copies, and nothing is
  // put on stage for it.
  const shareFresh = useEffectEvent(({ receipt: { groupId, created }, request, template }: LiveLaunch) => {
    if (created > 0 && isLiveContractGroupId(groupId))
      void share({ groupId, title: template.name, launch: request, resetPosition: true })
  })
  // Compares the object and not its group: rendering again with the same `launch` does not share
  // it twice, while a new object is shared even if its group is the same.
  useEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- it starts a request
    if (launch) shareFresh(launch)
  }, [launch])
  return { phase, share }
}

/** What a host has of contracts over the stage: the shared launch, or else how far its signers are. */
export function LiveContractsArea(props: LiveContractsAreaProps) {
  const { adapters, liveSession, accountId, checked, launch, onOpenLibrary, onDismiss } = props
  const t = useTranslation()
  const shown = useLiveContractShare()
  const sharedId = sharedGroupOf(shown, liveSession.sessionId)
  const listing = useListing(props, sharedId)
  const { phase, share } = useSharing(launch)
  // The copy ids, joined by commas, for which everybody had signed. After `a,b` has settled, a
  // listing of a, b and c joins to `a,b,c`, which differs, and the row is back.
  const [settled, setSettled] = useState('')

  if (shown && sharedId) {
    // A launch made here counts as the user's own by its receipt, before the listing has caught up
    // with it.
    const fresh = launch?.receipt.groupId === sharedId ? launch.receipt : null
    const isOwn = accountId !== null && (fresh !== null || listing?.groupIds.includes(sharedId) === true)
    // Only an account can own the launch, so without one there is no listing to wait for. With
    // one, nothing is shown until the listing has come: `isOwn` is part of the key below, and a
    // late change from false to true would throw away one view and mount another.
    const isOwnerUnknown = Boolean(accountId) && !isOwn && !listing
    if (!checked || isOwnerUnknown) return null
    // Undefined if the launch was not made here or none of its items went through.
    const initialCopyId = fresh?.items.find(({ ok }) => ok)?.copyId
    return (
      <PartBoundary key={`${sharedId} ${isOwn}`} id="live-contract">
        <SharedLaunch {...{ adapters, liveSession, isOwn, initialCopyId, onOpenLibrary }} share={shown} />
      </PartBoundary>
    )
  }
  // Hidden once everybody has signed, until there are new copies to sign.
  if (props.dismissed || !listing?.copyIds.length || listing.copyIds.join() === settled) return null
  // Where `newest` is empty the progress is still shown, only without the button to share.
  // `onSettled` stores the ids of this very render, so a copy that comes later is not taken for
  // settled.
  const { newest, copyIds } = listing
  return (
    // Folded it is one row where there is room, for it lies over faces and cards.
    <div className="contract-signers-row pointer-events-auto flex max-h-full min-h-0 w-150 max-w-full flex-wrap items-center overflow-hidden rounded-xl border bg-popover text-sm text-popover-foreground shadow-float has-[details[open]]:w-104 has-[details[open]]:flex-col has-[details[open]]:flex-nowrap has-[details[open]]:items-stretch motion-safe:animate-rise">
      <PartBoundary id="signer-progress">
        <LiveSignerProgress
          {...{ copyIds, adapters, liveSession }}
          onSettled={() => setSettled(copyIds.join())}
        />
      </PartBoundary>
      <div className="flex grow flex-wrap items-center justify-between gap-2 px-2 py-1 [[open]+&]:grow-0 [[open]+&]:border-t [[open]+&]:py-2">
        {newest && (
          <Button
            size="sm"
            disabled={phase === 'sharing'}
            onClick={() => void share({ groupId: newest.groupId, title: newest.title })}
          >
            <MonitorUp aria-hidden />
            {phase === 'sharing' ? t('Sharing…') : t('Share live contract on stage')}
          </Button>
        )}
        {onDismiss && (
          <Button
            variant="ghost"
            size="sm"
            className="ml-auto"
            aria-label={t('Close contracts panel')}
            title={t('Close')}
            onClick={onDismiss}
          >
            <X aria-hidden />
          </Button>
        )}
        {phase in FAILURES && (
          <ErrorText role="alert" className="w-full px-1 text-xs">
            {t(FAILURES[phase as keyof typeof FAILURES])}
          </ErrorText>
        )}
      </div>
    </div>
  )
}
