/*
 * Draws at most one dialog, chosen by the workspace's live `dialog` value, which the row actions
 * set. Dialogs with props of their own have a branch each, and the rest come from a table keyed by
 * action. Closing always goes through `closeDialog`, which empties that value and has the copies
 * read again.
 */
import type { ComponentType } from 'react'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { ContractHistoryDialog } from '../copies/ContractHistoryDialog'
import { DeleteCopyDialog, DeleteDraftDialog } from '../copies/deleteDialogs'
import { ContractAddEmailDialog, ResendInvitationDialog, SignerLinkDialog } from '../copies/invitationDialogs'
import { ContractAmendmentsDialog } from '../copies/proposals/ContractAmendmentsDialog'
import { ContractProposalsDialog } from '../copies/proposals/ContractProposalsDialog'
import { DismissProposalDialog } from '../copies/proposals/DismissProposalDialog'
import { ContractLinkRenewDialog } from '../copies/renewal/ContractLinkRenewDialog'
import { SendSignedCopyDialog } from '../copies/SendSignedCopyDialog'
import type { CopyDialogProps } from '../copies/sentCopy'
import type { ContractWorkspace } from './actions/ContractWorkspace'
import type { RowAction } from './rows/rowActions'

const HostSignDialog = lazyPage(async () => ({
  default: (await import('../host-signing/HostSignDialog')).HostSignDialog,
}))

/**
 * Dialogs listed here must manage with the common props: copy, api, changes and onClose. One that
 * needs more gets its own branch below.
 */
const COPY_DIALOGS: Partial<Record<RowAction, ComponentType<CopyDialogProps>>> = {
  onDeleteCopy: DeleteCopyDialog,
  onResend: ResendInvitationDialog,
  onCopyLink: SignerLinkDialog,
  onAddEmail: ContractAddEmailDialog,
  onViewProposal: ContractProposalsDialog,
  onDismiss: DismissProposalDialog,
  onAmend: ContractAmendmentsDialog,
  onSendSignedCopy: SendSignedCopyDialog,
  onHistory: ContractHistoryDialog,
}

/** The dialog that a row's action has opened. */
export function WorkspaceDialogs({
  workspace,
  timeZone,
}: {
  workspace: ContractWorkspace
  timeZone: string
}) {
  const dialog = useLive(workspace.dialog)
  // These can be taken off the instance because `closeDialog` is an arrow field and keeps its
  // `this`.
  const { api, changes, closeDialog: onClose } = workspace
  if (!dialog) return null
  if (dialog.name === 'deleteDraft')
    return <DeleteDraftDialog draft={dialog.draft} {...{ changes, onClose }} />
  if (dialog.name === 'renewGroup')
    return (
      <ContractLinkRenewDialog
        isGroup
        title={dialog.title}
        copies={dialog.copies}
        {...{ api, timeZone, onClose }}
      />
    )
  // With the two other names handled above, only the 'copy' variant is left, so `action` and
  // `copy` exist.
  const { action, copy } = dialog
  // A single expired copy uses the group's renewal dialog with a list of one, and without
  // `isGroup`.
  if (action === 'onResendExpired')
    return <ContractLinkRenewDialog title={copy.title} copies={[copy]} {...{ api, timeZone, onClose }} />
  // The attempt is looked up by the copy's id and revision, so closing and reopening this dialog
  // continues the same one.
  if (action === 'onHostSign')
    return (
      <HostSignDialog
        copy={copy}
        adapters={api}
        attempt={workspace.hostSignAttemptFor(copy)}
        onConfirmed={workspace.refreshCopies}
        onClose={onClose}
      />
    )
  // An action without an entry gives undefined, and React then draws nothing.
  const CopyDialog = COPY_DIALOGS[action]
  return CopyDialog && <CopyDialog {...{ copy, api, changes, onClose }} />
}
