/*
 * Offers a co-host the signing dialog for their own copy within the launch on stage. It matches
 * the caller's own copies against the unsigned ones of the launch, and shows nothing if none fits.
 */
import { PenLine } from 'lucide-react'
import { useState } from 'react'
import type { OwnLiveCopy } from '@protocol/contracts/live'
import type { ContractTeamCopy } from '@protocol/contracts/records'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { launchParticipantOf } from '../launchCopies'
import { useOwnCopies } from '../participant/useOwnCopies'
import { useHeldShare } from '../share/useHeldShare'

const OwnCopyDialog = lazyPage(() => import('../participant/OwnCopyDialog'))

interface SignOwnCopyProps {
  api: LiveContractsClient
  sessionId: string
  /** All copies of the launch. */
  copies: readonly ContractTeamCopy[]
}

/** For a guest who was made co-host before signing. */
export function SignOwnCopy({ api, sessionId, copies }: SignOwnCopyProps) {
  const t = useTranslation()
  const own = useOwnCopies(api, sessionId, true)
  // Holds the copy as it was when opened, so the dialog stays up after a refresh stops listing
  // that copy as unsigned.
  const [opened, open] = useState<OwnLiveCopy | null>(null)
  useHeldShare(opened !== null)
  // A copy without a launch participant counts as unsigned too.
  const unsigned = copies.filter((copy) => !launchParticipantOf(copy)?.signed)
  // Own copies that are not among those passed in are left out by this match on ids.
  const copy = own.copies.find(({ copyId }) => unsigned.some(({ id }) => id === copyId))
  return (
    <>
      {copy && (
        <Button onClick={() => open(copy)}>
          <PenLine aria-hidden />
          {t('Sign')}
        </Button>
      )}
      <LoadBoundary>
        {opened && <OwnCopyDialog api={api} copy={opened} onClose={() => open(null)} />}
      </LoadBoundary>
    </>
  )
}
