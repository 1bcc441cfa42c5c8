/*
 * Draws one uploaded contract as a list item with its status, signer, note and actions. It changes
 * nothing itself: each button calls back to the list, and the contract's state decides which
 * buttons exist or can be pressed. Being locked switches the edit button to viewing and disables
 * deletion, while sending a link is offered only in the status "sent".
 */
import { ExternalLink, Eye, Lock, Pencil, Send, Trash2 } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { formatDay } from '@/lib/time/formats'
import {
  isLocked,
  isMarkedByHand,
  lacksSignerEmail,
  MARKED_BY_HAND,
  UPLOADED_STATUSES,
  type UploadedContract,
} from './uploadedContract'

interface UploadedContractCardProps {
  contract: UploadedContract
  /** Missing while a link is being sent. */
  onSendLink?: () => void
  onOpenDocument: () => void
  /**
   * One callback for viewing and editing; the caller picks the dialog by whether the contract is
   * locked.
   */
  onShow: () => void
  onDelete: () => void
}

/** One uploaded contract in the list. */
export function UploadedContractCard({
  contract,
  onSendLink,
  onOpenDocument,
  onShow,
  onDelete,
}: UploadedContractCardProps) {
  const t = useTranslation()
  // Undefined for a status outside the known list; the badge then shows the stored word
  // untranslated in the neutral style.
  const status = UPLOADED_STATUSES.get(contract.status)
  const name = contract.name || t('Untitled contract')
  // The email stands in for a missing name. With neither, the line is left out.
  const signer = contract.signerName || contract.signerEmail
  const signedOn = formatDay(contract.signedAt)
  const locked = isLocked(contract)
  const byHand = isMarkedByHand(contract)
  // A contract marked by hand gets its own note instead of that of its status, and below also
  // loses the status color, so it does not look like one signed through a link.
  const note = byHand ? MARKED_BY_HAND : status?.note
  // Sending needs three things at once: no other link under way, a usable signer email and a
  // document. If one is missing, the button stays visible but disabled.
  return (
    <li className="flex min-w-0 flex-col gap-1 rounded-xl border bg-card p-4 text-sm">
      <div className="mb-1 flex items-center gap-2 text-xs text-muted-foreground">
        <Badge variant={(!byHand && status?.variant) || 'secondary'}>
          {status ? t(status.label) : contract.status}
        </Badge>
        {locked && <Lock aria-label={t('Locked')} className="size-3.5 shrink-0" />}
        <span className="ml-auto truncate">{contract.type}</span>
      </div>
      <h4 className="truncate text-base font-semibold">{name}</h4>
      {signer && <p className="truncate text-muted-foreground">{`${t('Signer:')} ${signer}`}</p>}
      {signedOn && <p className="text-muted-foreground">{t('Signed: {value}', { value: signedOn })}</p>}
      {note && <p className="text-xs text-muted-foreground">{t(note)}</p>}
      <div className="mt-auto flex flex-wrap items-center gap-1.5 pt-3">
        {contract.status === 'sent' && (
          <Button
            size="sm"
            disabled={!onSendLink || lacksSignerEmail(contract) || !contract.fileUrl}
            onClick={onSendLink}
          >
            <Send aria-hidden />
            {t('Send link')}
          </Button>
        )}
        <Button size="sm" variant="outline" disabled={!contract.fileUrl} onClick={onOpenDocument}>
          <ExternalLink aria-hidden />
          {t('Open')}
        </Button>
        <Button
          size="icon"
          variant="ghost"
          className="ml-auto"
          aria-label={locked ? t('View contract {name}', { name }) : t('Edit contract {name}', { name })}
          onClick={onShow}
        >
          {locked ? <Eye aria-hidden /> : <Pencil aria-hidden />}
        </Button>
        <Button
          size="icon"
          variant="ghost"
          aria-label={t('Delete contract {name}', { name })}
          disabled={locked}
          onClick={onDelete}
        >
          <Trash2 aria-hidden />
        </Button>
      </div>
    </li>
  )
}
