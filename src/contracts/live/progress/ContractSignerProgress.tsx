/*
 * Shows for one contract copy how many of its signers have signed, with a button that unfolds the
 * list of them. The copy passed in is first checked for a plausible number of signers, and the
 * summary and the list both depend on that one check. A copy that fails it is treated like a
 * missing one. Whether the list is open is state of each instance, so several copies on a page
 * unfold independently.
 */
import { ChevronDown } from 'lucide-react'
import { useId, useState } from 'react'
import { CONTRACT_MAX_ROLES, isTime } from '@protocol/contracts/formats'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatDayTime } from '@/lib/time/formats'
import { countSignerProgress, getRoleKindLabel, isSignerRole } from '../../core/document/roles'
import type { SignerProgress } from '../../core/receipts/libraryRows'

/**
 * Keyed by the recipient's status. The labels are translated when the badge renders, because no
 * translate function exists at module level.
 */
const STATUS_LABELS = {
  signed: text('Signed'),
  next: text('Next to sign'),
  ready: text('Ready to sign'),
  waiting: text('Waiting'),
}

/**
 * An open proposal takes the place of the status badge while the recipient hasn't signed; once
 * signed is true, the proposal no longer shows. A signature with an unusable time still counts as
 * signed and says that its time is unavailable.
 */
function Signer({ recipient }: { recipient: SignerProgress['recipients'][number] }) {
  const t = useTranslation()
  const { name, email, status, signed, signedAt, proposal } = recipient
  // Without an email, a signer gets a notice and another role an empty string. The filter below
  // drops the empty one, so that no separator dangles after the role label.
  const address = email ?? (isSignerRole(recipient) ? t('No email on file') : '')
  return (
    <li className="flex items-start justify-between gap-3 border-t py-2">
      <div className="min-w-0 text-xs text-muted-foreground">
        <p className="truncate text-sm text-foreground">{name || t('Signer (name not entered yet)')}</p>
        <p className="truncate">{[t(getRoleKindLabel(recipient)), address].filter(Boolean).join(' · ')}</p>
        {signed && isTime(signedAt) && <time dateTime={signedAt}>{formatDayTime(signedAt)}</time>}
        {signed && !isTime(signedAt) && t('Signing time unavailable')}
      </div>
      {!signed && proposal ? (
        <Badge variant="warning">{t('Changes requested')}</Badge>
      ) : (
        <Badge variant={signed ? 'success' : 'outline'}>{t(STATUS_LABELS[status])}</Badge>
      )}
    </li>
  )
}

/** How many have signed one copy; a press lists them. */
export function ContractSignerProgress({ copy }: { copy: SignerProgress | null }) {
  const t = useTranslation()
  // Each instance needs its own id, since several copies can be listed on one page. The list's div
  // stays in the document while hidden, so aria-controls has a target.
  const listId = useId()
  const [isOpen, setOpen] = useState(false)
  // A total of 0, or one above the limit, counts as unknown: the button then says that details are
  // unavailable instead of "0 of 0 signed".
  const known = copy && copy.totalSigners >= 1 && copy.totalSigners <= CONTRACT_MAX_ROLES ? copy : null
  return (
    <>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={listId}
        className="focus-ring flex items-center gap-1 rounded-sm py-1 text-xs text-muted-foreground hover:text-foreground pointer-coarse:min-h-11"
        onClick={() => setOpen(!isOpen)}
      >
        {known
          ? t('Contract signers: {signed} of {total} signed', countSignerProgress(known))
          : t('Contract signer details unavailable')}
        <ChevronDown aria-hidden className={cn('size-3.5 transition-transform', isOpen && 'rotate-180')} />
      </button>
      <div id={listId} hidden={!isOpen}>
        {known ? (
          <ol>
            {known.recipients.map((recipient) => (
              <Signer key={recipient.roleId} recipient={recipient} />
            ))}
          </ol>
        ) : (
          <p className="text-xs text-muted-foreground">{t('Signer details are unavailable.')}</p>
        )}
      </div>
    </>
  )
}
