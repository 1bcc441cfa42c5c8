/*
 * Shows one library row in a side sheet: its signers with their standing, warnings that apply, the
 * activity of a sent copy, and buttons for its actions. The drawer is open for as long as its
 * parent renders it, and closing means that the parent takes it away. Most of the care goes into
 * the order of events on closing: the chosen action is noted first, then the sheet goes, the focus
 * returns to where it was, and only then does the action run. A download is the exception and runs
 * with the drawer still open.
 */
import { Check, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import type { Severity } from '@/components/ui/severity'
import { SideSheetContent } from '@/components/ui/SideSheet'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { isSentCopy } from '../../copies/sentCopy'
import { getRoleKindLabel, isSignerRole } from '../../core/document/roles'
import { describeContractFailure } from '../../core/messages/describeContractFailure'
import { MARKED_BY_HAND } from '../../earlier/library/uploadedContract'
import type { ContractWorkspace } from '../actions/ContractWorkspace'
import { fullDate } from '../list/LibraryDate'
import { RowActionButton, type RowActionsProps } from '../list/LibraryRowActions'
import { LibraryNotices } from '../list/listControls'
import { ContractSourceLabel, progressText, ContractStatusBadge } from '../list/rowCells'
import { type LibraryRow, progressOf, type RowRecipient } from '../rows/libraryRows'
import { type RowAction, signersWithoutEmail } from '../rows/rowActions'
import type { LibraryLists } from '../state/useLibraryLists'
import { CopyActivity } from './CopyActivity'

/**
 * The order of the checks decides: a proposal outranks a signature, so a recipient with both reads
 * "Changes requested". The label is still untranslated, and Signer passes it through t.
 */
function describeStatus({ proposal, signed, status }: RowRecipient): { label: string; ink?: string } {
  if (proposal) return { label: text('Changes requested'), ink: 'text-warning' }
  if (signed) return { label: text('Signed'), ink: 'text-success' }
  // Both 'next' and 'ready' read "Ready to sign", and any other status falls back to "Waiting",
  // without an ink of its own.
  return { label: status === 'next' || status === 'ready' ? text('Ready to sign') : text('Waiting') }
}

/**
 * The number is the place in the list, counted from 1, and gives way to a check mark once the
 * recipient has signed. A missing email is pointed out only for roles that sign.
 */
function Signer({ signer, number, isSent }: { signer: RowRecipient; number: number; isSent: boolean }) {
  const t = useTranslation()
  const { name, email, signed, signedAt } = signer
  // Narrower than "Ready to sign": a 'ready' signer gets that label but no highlight. An open
  // proposal also takes the highlight away, even while the status is still 'next'.
  const isNext = signer.status === 'next' && !signer.proposal
  const status = describeStatus(signer)
  return (
    <li className={cn('flex gap-3 rounded-xl border p-3', isNext && 'border-primary/50 bg-primary/8')}>
      <span
        className={cn(
          'grid size-7 shrink-0 place-items-center rounded-full text-xs font-semibold tabular-nums',
          signed ? 'bg-success/15 text-success' : 'bg-foreground/10',
        )}
      >
        {signed ? <Check aria-hidden className="size-4" /> : number}
      </span>
      <div className="grid min-w-0 flex-1 content-center gap-0.5 text-xs wrap-anywhere text-muted-foreground">
        <p className="text-sm">
          <span className="font-medium text-foreground">{name}</span> · {t(getRoleKindLabel(signer))}
        </p>
        {(email || isSignerRole(signer)) && <p>{email || t('No email on file')}</p>}
        {signedAt && <p>{fullDate(signedAt)}</p>}
      </div>
      {isSent && (
        <div className="grid shrink-0 content-start gap-0.5 pt-0.5 text-right text-xs text-muted-foreground">
          {isNext && <p className="font-medium text-foreground">{t('Next to sign')}</p>}
          <p className={status.ink}>{t(status.label)}</p>
        </div>
      )}
    </li>
  )
}

/**
 * Picks the notes that belong below the signers. The table lists a condition, a severity and a
 * sentence for each, and its order is the order on screen. Several can apply at once, and Details
 * uses the sentence as the React key, so no two entries may share one.
 */
function calloutsOf(row: LibraryRow, actions: readonly RowAction[]) {
  // Null for every kind of row but 'copy', which switches off the conditions that read from the
  // copy.
  const copy = row.kind === 'copy' ? row.copy : null
  const callouts: [applies: unknown, severity: Severity, sentence: string][] = [
    [
      row.recipients.some(({ proposal }) => proposal),
      'warning',
      text('A signer has requested changes. View the proposal before updating amendments.'),
    ],
    [
      copy && actions.includes('onAddEmail') && signersWithoutEmail(copy).some(isSignerRole),
      'warning',
      text(
        'This participant has no email on file. Add their email to send the signing link. Without it, nobody can open that link.',
      ),
    ],
    [copy?.lostSigner, 'warning', describeContractFailure('signer_has_left').sentence],
    [row.kind === 'earlier' && row.isMarkedByHand, 'warning', MARKED_BY_HAND],
    [row.status === 'completed', 'info', text('Completed and locked. Any change needs a new contract.')],
    [
      copy?.artifactStatus === 'failed',
      'error',
      text('The signatures are recorded, but the final PDF could not be prepared. Contact support for help.'),
    ],
  ]
  // The conditions are plain truthy or falsy values, among them null and undefined from the
  // optional chains, hence the type unknown in the tuple.
  return callouts.filter(([applies]) => applies)
}

function Details({
  row,
  actions,
  workspace,
}: Pick<SignerDetailsDrawerProps, 'row' | 'actions' | 'workspace'>) {
  const t = useTranslation()
  // Any row of kind 'copy' makes the signers show their status, but the activity log also needs
  // isSentCopy to hold. The two checks are separate, so a copy can show signer statuses together
  // with the line that activity comes after sending.
  const copy = row.kind === 'copy' ? row.copy : null
  const progress = progressOf(row)
  return (
    <div className="grid min-h-0 flex-1 grid-cols-1 content-start gap-6 overflow-y-auto p-5 text-sm">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1 text-muted-foreground">
        <ContractStatusBadge row={row} />
        {progress && <span>{progressText(progress, t)}</span>}
        {copy?.sequential !== undefined && (
          <span className="ml-auto">{copy.sequential ? t('Signing order on') : t('Signing order off')}</span>
        )}
      </div>
      <section className="grid grid-cols-1 gap-2">
        <h3 className="font-semibold">{t('Signers')}</h3>
        <ol className="grid grid-cols-1 gap-2 empty:hidden">
          {row.recipients.map((signer, index) => (
            <Signer key={index} signer={signer} number={index + 1} isSent={copy !== null} />
          ))}
        </ol>
        {row.recipients.length === 0 && (
          <p className="text-muted-foreground">
            {row.kind === 'earlier'
              ? t('No signers on file')
              : t('Set up signers when preparing this contract.')}
          </p>
        )}
        {calloutsOf(row, actions).map(([, severity, sentence]) => (
          <Alert key={sentence} role="note" severity={severity}>
            {t(sentence)}
          </Alert>
        ))}
      </section>
      {row.kind !== 'earlier' && (
        <section className="grid grid-cols-1 gap-3">
          <h3 className="font-semibold">{t('Activity')}</h3>
          {copy && isSentCopy(copy) ? (
            <CopyActivity api={workspace.api} copy={copy} />
          ) : (
            <p className="text-muted-foreground">{t('Activity is available after sending this contract.')}</p>
          )}
        </section>
      )}
    </div>
  )
}

/**
 * Without run the list is busy: the action buttons then get no handler, while closing the drawer
 * still works.
 */
interface SignerDetailsDrawerProps extends RowActionsProps {
  workspace: ContractWorkspace
  read: LibraryLists['read']
  onClose: () => void
}

/** Who signs a contract, where each of them stands, what has happened, and the actions of its row. */
export function SignerDetailsDrawer({
  workspace,
  read,
  row,
  actions,
  run,
  onClose,
}: SignerDetailsDrawerProps) {
  const t = useTranslation()
  // Taken once, during the first render, when the dialog has not yet moved the focus. Read any
  // later, it would be an element inside the drawer.
  const [opener] = useState(() => document.activeElement)
  // A ref, because it is written just before closing and read by the closing handler, with no
  // render needed in between. It stays null when the drawer is closed without an action.
  const chosen = useRef<RowAction | null>(null)
  const choose = (action: RowAction) => {
    // A download opens no dialog that would compete for the focus, so the drawer can stay, and the
    // notices in its footer tell how the download ended.
    if (action === 'onDownload') return run?.(action, row)
    chosen.current = action
    // Only asks the parent to close; the action itself starts in afterClosing. The choice is never
    // reset, since the parent unmounts the drawer and the next one starts with a fresh ref.
    return onClose()
  }
  // An action waits until the drawer is gone: its dialog takes the focus, and later gives it back to the row.
  const afterClosing = (event: Event) => {
    // Keeps the dialog from placing the focus itself, which would compete with the line below.
    event.preventDefault()
    // The active element can be null or something other than an HTML element, hence the check.
    // preventScroll leaves the list where the user had it.
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
    // Must come after the focus call: a dialog opened by the action then finds the row's element
    // focused, not one that went away with the drawer.
    if (chosen.current) run?.(chosen.current, row)
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <SideSheetContent
        closeButton={false}
        className="w-112 max-w-full gap-0 p-0 pt-[env(safe-area-inset-top)]"
        onCloseAutoFocus={afterClosing}
      >
        <header className="flex items-start gap-3 border-b py-4 pr-3 pl-5">
          <div className="grid min-w-0 flex-1 gap-1">
            <DialogTitle className="text-lg">{row.title}</DialogTitle>
            <DialogDescription>
              <ContractSourceLabel row={row} />
            </DialogDescription>
          </div>
          <Button variant="ghost" size="icon" aria-label={t('Close signer details')} onClick={onClose}>
            <X aria-hidden />
          </Button>
        </header>
        <Details {...{ row, actions, workspace }} />
        {actions.length > 0 && (
          <footer className="grid gap-3 border-t p-5">
            {actions.includes('onDownload') && <LibraryNotices {...{ workspace, read }} isKnown />}
            <div className="flex flex-wrap gap-2">
              {actions.map((action, index) => (
                <RowActionButton
                  key={action}
                  row={row}
                  action={action}
                  variant={index === 0 ? 'default' : 'outline'}
                  run={run && choose}
                />
              ))}
            </div>
          </footer>
        )}
      </SideSheetContent>
    </Dialog>
  )
}
