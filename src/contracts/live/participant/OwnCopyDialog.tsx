/*
 * Opens one of the participant's copies in a dialog that holds the complete signing page. The page
 * reports when it is busy, and until that ends the dialog ignores its own requests to close.
 * ParticipantLiveContracts loads the component lazily, hence the default export, and removes it
 * when `onClose` is called.
 */
import { useMemo, useState } from 'react'
import type { OwnLiveCopy } from '@protocol/contracts/live'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { RecipientPage } from '../../signing/page/RecipientPage'
import { createLiveSigningSession } from '../../signing/session/createSigningSession'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { useContractShareView } from '../share/contractShare'
import { useFollowedView } from '../share/useFollowedView'

const SIZES = {
  modal: 'h-[92dvh] max-w-6xl',
  fullscreen: 'size-full max-h-none max-w-none rounded-none border-0',
}

interface OwnCopyDialogProps {
  api: LiveContractsClient
  copy: OwnLiveCopy
  onClose: () => void
}

/** The whole signing page for one of the participant's copies. */
export default function OwnCopyDialog({ api, copy, onClose }: OwnCopyDialogProps) {
  // A copy without a display size gets the modal one.
  const { copyId, groupId, name, displaySize = 'modal' } = copy
  const t = useTranslation()
  const [isBusy, setBusy] = useState(false)
  // Stays the same object when the busy flag causes a render, and changes only with the copy or
  // the client.
  const setup = useMemo(() => ({ copyId, api, createSession: createLiveSigningSession }), [copyId, api])
  const followView = useFollowedView(useContractShareView(groupId))
  // `open` is fixed, so the dialog goes away only when the parent stops rendering it. A click
  // outside is cancelled.
  return (
    <Dialog open onOpenChange={() => isBusy || onClose()}>
      <DialogContent
        closeButton={false}
        className={cn('block overflow-hidden p-0', SIZES[displaySize])}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogTitle className="sr-only">{name || t('Your contract')}</DialogTitle>
        <DialogDescription className="sr-only">
          {t('Review and sign your independent contract copy.')}
        </DialogDescription>
        <RecipientPage setup={setup} followView={followView} onBusyChange={setBusy} onClose={onClose} />
      </DialogContent>
    </Dialog>
  )
}
