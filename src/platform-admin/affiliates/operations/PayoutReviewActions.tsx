/*
 * Renders the controls with which staff decide one payout request and sends each decision to the
 * server. `Controls` chooses from the row's fields what is offered: nothing, a note, the settling
 * of an unconfirmed payout, a carry into the upcoming run, or approval and rejection with a tax
 * check where it is due. The exported component owns the single change state. `review` builds its
 * request on `send`, and `send` runs through that state, so the controls of a row share one busy
 * flag and one error line. Ticks, the typed reason and the opened tax form stay local to the
 * control that shows them.
 */
import { useId, useState } from 'react'
import { LONGEST_REASON, type PayoutReviewRow, type ReviewAction } from '@protocol/partners/affiliateAdmin'
import type { PayoutProgram } from '@protocol/partners/payouts'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { ErrorText } from '@/components/ui/ErrorText'
import { Label } from '@/components/ui/Label'
import { TextField } from '@/components/ui/TextField'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import { AdminDisclosure } from '../../kit/controls'
import { affiliatesApi } from '../affiliatesApi'
import { useAffiliateChange } from '../useAffiliateChange'

/** What the controls of one request share: it does one thing at a time. */
interface ControlProps {
  row: PayoutReviewRow
  program: PayoutProgram
  isBusy: boolean
  /**
   * Takes a function rather than a promise, so the request starts inside the shared change. It
   * returns nothing: a caller can't wait for the outcome, and a failure appears in the error line
   * below the controls.
   */
  send: (request: () => Promise<unknown>) => void
  /**
   * Details that are left out are still sent, as `false` and an empty reason.
   */
  review: (action: ReviewAction, details?: { confirmedUnsent?: boolean; reason?: string }) => void
}

/**
 * Decides both whether `TaxCheck` appears and whether the plain approval button is locked, so the
 * two can't disagree. Requests with another method than PayPal are never due.
 */
const isTaxCheckDue = (row: PayoutReviewRow) => row.method === 'paypal' && !row.taxFormCheckedAt

/** Staff must confirm this before a request can be paid in another way. */
function NeverSent({ isTicked, onChange }: { isTicked: boolean; onChange: (isTicked: boolean) => void }) {
  const t = useTranslation()
  const id = useId()
  return (
    <div className="flex grow items-center gap-2">
      <Checkbox id={id} checked={isTicked} onCheckedChange={(state) => onChange(state === true)} />
      <Label htmlFor={id}>{t('I confirmed this was never sent')}</Label>
    </div>
  )
}

/**
 * Ties one button to the tick that unlocks it. It serves `release`, `carry` and `approve`; as the
 * button stays disabled without the tick, `confirmedUnsent` is true whenever it is sent from here.
 */
function IfNeverSent({
  isBusy,
  review,
  action,
  label,
}: ControlProps & { action: ReviewAction; label: string }) {
  // Nothing resets the tick after a press. It lasts as long as this control stays mounted, so a
  // failed request can be repeated without ticking again.
  const [confirmedUnsent, setConfirmedUnsent] = useState(false)
  return (
    <>
      <NeverSent isTicked={confirmedUnsent} onChange={setConfirmedUnsent} />
      <Button
        variant={action === 'approve' ? 'default' : 'outline'}
        size="sm"
        disabled={!confirmedUnsent || isBusy}
        onClick={() => review(action, { confirmedUnsent })}
      >
        {label}
      </Button>
    </>
  )
}

/**
 * Offers the two ways out of an unconfirmed payout: `release` for money that never left, guarded
 * by the tick, and `confirm` for money that arrived, guarded by a dialog.
 */
function Settle(props: ControlProps) {
  const t = useTranslation()
  async function markPaid() {
    const isSure = await confirmDialog({
      title: t('Mark as paid'),
      description: t(
        'Do this only if the payment service shows that the money arrived. It cannot be undone.',
      ),
      subject: props.row.member,
      confirmLabel: t('Mark as paid'),
      cancelLabel: t('Cancel'),
      tone: 'warning',
      icon: 'warning',
    })
    // Cancelling the dialog sends nothing. This action carries no details, so `confirmedUnsent`
    // goes out as `false`.
    if (isSure) props.review('confirm')
  }
  return (
    <>
      <ErrorText severity="warning" className="w-full">
        {t('The payment service did not confirm this payout. Look it up there, then settle it here.')}
      </ErrorText>
      <IfNeverSent {...props} action="release" label={t('Return to balance')} />
      <Button variant="outline" size="sm" disabled={props.isBusy} onClick={() => void markPaid()}>
        {t('Mark as paid')}
      </Button>
    </>
  )
}

/**
 * Works in two steps: opening fetches the form's link and upload time, and only then do the
 * download and "Mark checked" appear. Without an uploaded form the first button stays disabled.
 */
function TaxCheck({ row: { _id, taxFormUploadedAt }, isBusy, send }: ControlProps) {
  const t = useTranslation()
  // Holds the form that staff opened last. Its upload time is compared with the row's as text, so
  // both need the same sortable format: if 09:00 was opened and the row now says 10:00 on that
  // day, the control falls back to the first step. A row without an upload time counts as '',
  // which no text is below.
  const [form, setForm] = useState<{ url: string; uploadedAt: string }>()
  // If the member has uploaded a new form meanwhile, staff must open that one first.
  if (!form || form.uploadedAt < (taxFormUploadedAt ?? '')) {
    const open = () => send(() => affiliatesApi.openPayoutTaxForm(_id).then(setForm))
    return (
      <Button variant="outline" size="sm" disabled={isBusy || !taxFormUploadedAt} onClick={open}>
        {t('Open tax form')}
      </Button>
    )
  }
  const link = safeLink(form.url)
  // Names the version that staff opened, not the latest one the row knows of.
  const check = () => send(() => affiliatesApi.markPayoutTaxFormChecked(_id, form.uploadedAt))
  return (
    <>
      {link && (
        <Button asChild variant="outline" size="sm">
          <a href={link} target="_blank" rel="noreferrer">
            {t('Download signed form')}
          </a>
        </Button>
      )}
      <Button variant="outline" size="sm" disabled={isBusy} onClick={check}>
        {t('Mark checked')}
      </Button>
    </>
  )
}

/**
 * A reason is required: spaces alone leave the button disabled, though the text is sent as typed,
 * without trimming. The hint about sending by hand names a different place for each program.
 */
function Reject({ row, program, isBusy, review }: ControlProps) {
  const t = useTranslation()
  const [reason, setReason] = useState('')
  // A rejected amount can be requested again. Beside a refund's warning, the approval says the same.
  const mayHaveBeenSent = row.method === 'rally' && !row.reviewHold
  return (
    <div className="w-full">
      <AdminDisclosure title={t('Reject payout')}>
        {mayHaveBeenSent && (
          <p className="pb-2 text-warning">
            {program === 'studio'
              ? t('If it has been sent by hand, approve it in Rewards Administration instead.')
              : t('If it has been sent by hand, a super admin records that in the Payout Queue instead.')}
          </p>
        )}
        <div className="flex flex-wrap items-end gap-2">
          <TextField
            label={t('Reason')}
            className="grow"
            maxLength={LONGEST_REASON}
            value={reason}
            onChange={setReason}
          />
          <Button
            variant="destructive"
            disabled={isBusy || !reason.trim()}
            onClick={() => review('reject', { reason })}
          >
            {t('Reject payout')}
          </Button>
        </div>
      </AdminDisclosure>
    </div>
  )
}

/**
 * The order of the cases matters. A refund hold comes first and gives no approval button at all;
 * next, an unapproved Rally request needs the tick; everything else gets the plain button. A Rally
 * request that is already approved therefore reaches that button and reads "Undo approval".
 */
function Approval(props: ControlProps) {
  const t = useTranslation()
  const { row, isBusy, review } = props
  // Staff also send these by hand: commission by the Payout Queue, rewards by their administration.
  const canBeSentByHand = row.method === 'rally' && !row.approvedAt
  if (row.reviewHold === 'commission_refunded')
    return (
      <ErrorText severity="warning">
        {t('A refund changed this payout. Reject it, and what is left goes back to the member’s balance.')}{' '}
        {canBeSentByHand &&
          t('If it has been sent by hand, a super admin records that in the Payout Queue instead.')}
      </ErrorText>
    )
  if (canBeSentByHand) return <IfNeverSent {...props} action="approve" label={t('Approve')} />
  // `approvedAt` picks the look, the label and the action together. A single click has a `detail`
  // of 1 and a key press 0, so both pass, while the second click of a double click has 2 and is
  // dropped.
  return (
    <Button
      size="sm"
      variant={row.approvedAt ? 'outline' : 'default'}
      disabled={isBusy || isTaxCheckDue(row)}
      // The second half of a double click would press the opposite button.
      onClick={({ detail: clicks }) => clicks < 2 && review(row.approvedAt ? 'undo' : 'approve')}
    >
      {row.approvedAt ? t('Undo approval') : t('Approve')}
    </Button>
  )
}

function Controls(props: ControlProps) {
  const t = useTranslation()
  const { row, program } = props
  // A request that is submitted or in a report offers nothing, unless it is unconfirmed: that one
  // still has to be settled.
  if (!row.isUnconfirmed && (row.submittedAt || row.inReport)) return null
  // Stands before the settling, so staff can't settle their own unconfirmed request here either.
  if (row.isOwn)
    return (
      <p className="text-muted-foreground">
        {t('This is your own request. Somebody else on the staff has to decide it.')}
      </p>
    )
  if (row.isUnconfirmed) return <Settle {...props} />
  // Without a run date there is nothing to approve or reject yet; the request can only be carried
  // into the upcoming run, and only if Rally pays it. For other methods the result is `false`,
  // which React renders as nothing.
  if (!row.runDate) {
    const isByRally = program === 'studio' || row.method === 'rally'
    return isByRally && <IfNeverSent {...props} action="carry" label={t('Add to upcoming run')} />
  }
  return (
    <>
      {isTaxCheckDue(row) && <TaxCheck {...props} />}
      <Approval {...props} />
      <Reject {...props} />
    </>
  )
}

/** What staff can do with a request; nothing while it is on its way. */
export function PayoutReviewActions({ row, program }: { row: PayoutReviewRow; program: PayoutProgram }) {
  // The wrapped function merely calls what it is given, so one change serves the tax form and the
  // reviews alike.
  const change = useAffiliateChange((request: () => Promise<unknown>) => request())
  const send: ControlProps['send'] = (request) => void change.run(request)
  const review: ControlProps['review'] = (action, { confirmedUnsent = false, reason = '' } = {}) =>
    send(() => affiliatesApi.reviewPayoutRequest(program, row._id, action, { confirmedUnsent, reason }))
  return (
    <div className="flex min-w-56 flex-wrap items-center gap-2 text-left empty:hidden">
      <Controls row={row} program={program} isBusy={change.isBusy} send={send} review={review} />
      {change.error && (
        <ErrorText role="alert" className="w-full">
          {change.error}
        </ErrorText>
      )}
    </div>
  )
}
