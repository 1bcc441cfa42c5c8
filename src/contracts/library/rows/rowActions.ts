/*
 * Decides which actions a library row offers, in what order, and why an offered one may be blocked
 * for now. getRowActions picks by kind; for a sent copy, copyActions merges the list for its
 * status with extras and then drops what the copy's state rules out. obstacleOf is asked
 * separately, so a blocked action can stay offered and be explained.
 */
import { isContractLinkOpen } from '@protocol/contracts/expiry'
import { isRevision } from '@protocol/contracts/formats'
import type { ContractCopy, HostSignEligibility, ListedCopyStatus } from '@protocol/contracts/records'
import { text } from '@/lib/language/text'
import { serverNow } from '@/lib/time/serverNow'
import { type LibraryRow, lostSignerOf, type TemplateRow, unsignedCopiesOf } from './libraryRows'

/**
 * The keys define RowAction, so an action is added here first. onDelete is offered for templates
 * and onDeleteCopy for sent copies, though both read "Delete".
 */
export const ACTION_LABELS = {
  onSend: text('Send'),
  onEdit: text('Edit'),
  onDelete: text('Delete'),
  onDeleteCopy: text('Delete'),
  onResend: text('Resend invitation'),
  onResendExpired: text('Resend with a new link'),
  onCopyLink: text('Copy signer link'),
  onViewProposal: text('View proposal'),
  onDismiss: text('Dismiss proposal'),
  onAmend: text('Update amendments'),
  onDownload: text('Download PDF'),
  onSendSignedCopy: text('Send signed copy'),
  onAddEmail: text('Add email'),
  onHostSign: text('Sign as host'),
  onHistory: text('View history'),
  onGroupResend: text('Resend to unsigned'),
  onGroupEdit: text('Edit template'),
  onGroupDownload: text('Download all signed PDFs'),
} as const

export type RowAction = keyof typeof ACTION_LABELS

/**
 * Candidates in display order, the primary one first. An entry here is not yet an offer:
 * copyActions filters the list.
 */
const BY_STATUS: Record<ListedCopyStatus, readonly RowAction[]> = {
  sent: ['onResend', 'onCopyLink', 'onEdit', 'onAmend', 'onDeleteCopy'],
  changes_requested: [
    'onViewProposal',
    'onAmend',
    'onDismiss',
    'onEdit',
    'onResend',
    'onCopyLink',
    'onResendExpired',
  ],
  partially_signed: ['onResend', 'onCopyLink', 'onAmend', 'onDownload', 'onResendExpired'],
  completed: ['onDownload', 'onSendSignedCopy'],
  expired: ['onResendExpired', 'onEdit', 'onDeleteCopy'],
}

/** The signers who cannot be invited until somebody adds their address. */
export const signersWithoutEmail = ({ recipients }: Pick<ContractCopy, 'recipients'>) =>
  recipients.filter(({ email, signed }) => !email && !signed)

function copyActions(copy: ContractCopy, eligibility: HostSignEligibility | undefined): RowAction[] {
  const { status, revision } = copy
  // Without a valid revision the copy offers at most its finished PDF.
  if (!isRevision(revision))
    return status === 'completed' && copy.artifactStatus !== 'failed' ? ['onDownload'] : []
  // The status can lag behind the clock: a copy still listed as sent counts as closed once its
  // link has expired by server time.
  const isOpen =
    status !== 'completed' && status !== 'expired' && isContractLinkOpen(copy.expiresAt, serverNow())
  // A lost signer can never sign, so inviting, linking and amending are withheld, while deleting
  // and downloading are not.
  const canBeCompleted = !copy.lostSigner
  // One signature is enough to end editing and deleting.
  const isUntouched = copy.editable === true && copy.signedCount === 0
  const hasPdf = copy.artifactStatus !== 'failed'
  // True when the link is closed or a signer asked for another, but not for a completed copy.
  const needsNewLink = status !== 'completed' && (!isOpen || Boolean(copy.linkRequestedAt))
  // Actions without an entry, such as onViewProposal, pass the filter at the end.
  const isOffered: Partial<Record<RowAction, boolean>> = {
    onHostSign:
      isOpen &&
      canBeCompleted &&
      status !== 'changes_requested' &&
      eligibility?.canSign === true &&
      eligibility.revision === revision,
    // It also mends a mistyped address, where sending the contract anew would cost the signatures of others.
    onResendExpired: canBeCompleted && (needsNewLink || copy.signedCount > 0),
    onResend: isOpen && canBeCompleted,
    onCopyLink: isOpen && canBeCompleted,
    onAmend: isOpen && canBeCompleted,
    onEdit: isUntouched && canBeCompleted,
    onDeleteCopy: isUntouched,
    onDownload: hasPdf,
    onSendSignedCopy: hasPdf,
    onAddEmail: isOpen && canBeCompleted && signersWithoutEmail(copy).length > 0,
    onHistory: revision > 1,
  }
  // A Set keeps the first place of a repeated entry, so a needed new link moves ahead of the
  // status list. A partially signed copy with one signature and an expired link ends up with
  // onResendExpired, then onDownload.
  const all = new Set<RowAction>([
    'onHostSign',
    ...(needsNewLink ? (['onResendExpired'] as const) : []),
    ...BY_STATUS[status],
    'onAddEmail',
    'onHistory',
  ])
  return [...all].filter((action) => isOffered[action] ?? true)
}

function templateActions({ status, template: { templateRevision } }: TemplateRow): RowAction[] {
  const actions: RowAction[] = status === 'draft' ? ['onSend', 'onEdit'] : ['onEdit']
  // Deleting is offered only if both the current revision and the one after it are valid.
  return isRevision(templateRevision) && isRevision(templateRevision + 1) ? [...actions, 'onDelete'] : actions
}

/** What can be done with a row, the primary action first. */
export function getRowActions(
  row: LibraryRow,
  hostSignEligibility: ReadonlyMap<string, HostSignEligibility>,
): RowAction[] {
  // The row's id is shared with another row, so an action could reach the wrong one.
  if (!row.actionable) return []
  if (row.kind === 'earlier') return row.fileUrl ? ['onDownload'] : []
  if (row.kind === 'template') return templateActions(row)
  if (row.kind === 'group') return ['onGroupResend', 'onGroupEdit', 'onGroupDownload']
  // For a copy, row.id is the copy's own id, which is the key of the map.
  return copyActions(row.copy, hostSignEligibility.get(row.id))
}

/** Why an offered action cannot run now, for the translator; null when it can. */
export function obstacleOf(row: LibraryRow, action: RowAction): string | null {
  if (action === 'onDelete' && row.kind === 'template' && row.template.activeInSession)
    return text('Close it in the live session first.')
  // Nobody is left to remind either because all have signed or because the open copies have lost a
  // signer; the two need different advice.
  if (action === 'onGroupResend' && row.kind === 'group' && unsignedCopiesOf(row).length === 0)
    return lostSignerOf(row)
      ? text('These contracts can’t be completed. Send them again.')
      : text('All Signers have signed.')
  return null
}
