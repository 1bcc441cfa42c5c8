/*
 * Shows a locked contract, signed or expired, without any way to edit it. The dialog supplies
 * title, description and buttons, while an inner view turns the record into a status sentence, a
 * list of facts and the signature on file. Three cases run through all of it: signed with a
 * captured signature, marked as signed by hand, and expired. The evidence is read from the first
 * signer of the record.
 */
import { ExternalLink, Lock } from 'lucide-react'
import { firstField, recordOf, textOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import { signingAddressOf } from '@/elements/records/contract'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatDay } from '@/lib/time/formats'
import { SignatureInk } from '../../stage-element/parts/SignatureInk'
import {
  isMarkedByHand,
  MARKED_BY_HAND,
  uploadedSignatureOf,
  type UploadedContract,
} from './uploadedContract'

/** Whether a locked contract was signed, and the colors for that. */
function describeStatus(contract: UploadedContract): [sentence: string, look?: string] {
  // This has to come before the test for "signed", because a contract marked by hand can carry
  // that status too and would otherwise get the sentence and the green of a real signature. It has
  // no colors of its own.
  if (isMarkedByHand(contract)) return [MARKED_BY_HAND]
  if (contract.status === 'signed')
    return [
      text('This contract has been signed and is locked. To make changes, create a new contract.'),
      'border-success/30 bg-success/10',
    ]
  // Whatever is left is taken for expired, so the function suits locked contracts only.
  return [
    text('This contract has expired and can no longer be signed. To re-issue it, create a new contract.'),
    'border-destructive/40 bg-destructive/10',
  ]
}

/** What the platform has stored about a locked contract and its signature. */
function ContractEvidenceView({ contract }: { contract: UploadedContract }) {
  const t = useTranslation()
  const isSigned = contract.status === 'signed'
  // A record without signers yields an empty object, so the lookups below find nothing instead of
  // throwing.
  const [signer = {}] = contract.signers
  const signature = uploadedSignatureOf(contract)
  const [sentence, look] = describeStatus(contract)
  // The stored key comes in two spellings, and either is accepted. The same holds for the IP
  // address below.
  const { city, region, country } = recordOf(firstField(signer, 'geo_location', 'geoLocation'))
  // Two ways to treat a missing value: a dash keeps the row, while an empty value lets the filter
  // at the end drop it. So a contract without a signature has no row "Identified by", and a
  // location with just a city and a country reads "city, country" without a stray comma.
  const facts = [
    [t('Contract'), contract.name || t('Untitled contract')],
    [t('Type'), contract.type || '—'],
    [t('Signer'), contract.signerName || '—'],
    [t('Signer email'), contract.signerEmail || '—'],
    [
      t('Identified by'),
      signature &&
        (signer.is_address_proved === true
          ? t('The link in the email to this address')
          : t('No confirmed email address')),
    ],
    [t('Status'), isSigned ? t(signature ? 'Signed' : 'Marked by hand') : t('Expired')],
    [t('Signed on'), (isSigned && formatDay(contract.signedAt || signer.signed_at)) || '—'],
    [t('Signed from IP'), signingAddressOf(firstField(signer, 'ip_address', 'ipAddress'))],
    [t('Location'), [city, region, country].map(textOf).filter(Boolean).join(', ')],
  ].filter(([, value]) => value)
  // The sentence is translated here and not in `describeStatus`, which is no component and has no
  // hook at hand. The two blocks at the end exclude each other: either the signature is drawn, or
  // a signed contract explains why there is none. An expired one without a signature shows
  // neither.
  return (
    <div className="flex min-w-0 flex-col gap-4 text-sm">
      <p className={cn('rounded-xl border px-3.5 py-2.5', look)}>{t(sentence)}</p>
      <dl className="grid grid-cols-2 gap-x-4 gap-y-3">
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt className="text-xs text-muted-foreground">{label}</dt>
            <dd className="font-medium wrap-anywhere">{value}</dd>
          </div>
        ))}
      </dl>
      {signature && (
        <figure>
          <figcaption className="mb-1.5 text-xs text-muted-foreground">{t('Signature on file')}</figcaption>
          <SignatureInk data={signature} label={t('Captured signature')} className="h-32 border" />
        </figure>
      )}
      {!signature && isSigned && (
        <p className="text-muted-foreground">
          {t(
            'No signature image is on file for this contract (it was marked signed before an in-app signature was captured).',
          )}
        </p>
      )}
    </div>
  )
}

interface ContractDetailDialogProps {
  contract: UploadedContract
  /**
   * Called without an address; the caller decides what to open. The button is there only if the
   * contract has a file.
   */
  onOpenDocument: () => void
  onClose: () => void
}

/** A locked contract, for reading. It is open while it is mounted. */
export function ContractDetailDialog({ contract, onOpenDocument, onClose }: ContractDetailDialogProps) {
  const t = useTranslation()
  // `open` is constant, so the one change the dialog can ask for is to close, and the caller must
  // then unmount it.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Lock aria-hidden className="size-4.5 text-muted-foreground" />
            {t('Contract details')}
          </DialogTitle>
          <DialogDescription>
            {contract.status === 'expired' && t('This contract is expired and locked. Fields are read-only.')}
            {contract.status === 'signed' &&
              (isMarkedByHand(contract)
                ? t('This contract is locked. Fields are read-only.')
                : t('This contract is signed and locked. Fields are read-only.'))}
          </DialogDescription>
        </DialogHeader>
        <ContractEvidenceView contract={contract} />
        <DialogFooter>
          <Button variant="ghost" onClick={onClose}>
            {t('Close')}
          </Button>
          {contract.fileUrl && (
            <Button variant="outline" onClick={onOpenDocument}>
              <ExternalLink aria-hidden />
              {t('Open document')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
