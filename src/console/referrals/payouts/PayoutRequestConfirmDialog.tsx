/*
 * Asks for a last confirmation of a payout, listing destination, amounts and dates as facts. It
 * sends nothing itself: the caller supplies the offer, the busy state and the error, and acts on
 * onConfirm. The dates come from runFacts, which shows the review period, or "Approved" in its
 * place when told so.
 */
import type { PayoutOffer } from '@protocol/partners/payoutOffer'
import type { PayoutRun } from '@protocol/partners/payouts'
import { formatUtcDateRange, formatUtcLongDate } from '@protocol/utcDays'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { type Fact, Facts } from '@/components/money/ReferralsCards'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { ErrorText } from '@/components/ui/ErrorText'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { type Translate, useTranslation } from '@/lib/language/translate'

/** When a run's requests are reviewed, and when they are paid. */
export const runFacts = (t: Translate, run: PayoutRun, isApproved = false): Fact[] => [
  [t('Team review'), isApproved ? t('Approved') : formatUtcDateRange(run.reviewStart, run.reviewEnd)],
  [t('Payout date'), formatUtcLongDate(run.payDate)],
]

export interface PayoutRequestConfirmDialogProps {
  /**
   * Text that is ready to show, in dollars or in rewards; the sums below are worked out from the
   * offer instead.
   */
  amount: string
  offer: PayoutOffer
  run: PayoutRun
  isBusy: boolean
  error: string
  onConfirm: () => void
  onClose: () => void
}

/** Names destination and date before any money is requested. */
export function PayoutRequestConfirmDialog({
  amount,
  offer,
  run,
  isBusy,
  error,
  onConfirm,
  onClose,
}: PayoutRequestConfirmDialogProps) {
  const t = useTranslation()
  const { destination, valueCents, feeCents } = offer
  // Conditions that fail leave false or nothing readable in the list, not an empty row with a
  // label. The fee test is against null, so a fee of 0 still gets its line. With valueCents 5000
  // and feeCents 100, the line names 4900 cents as what arrives.
  const facts: Fact[] = [
    [t('Paid to'), destination],
    // Approximate, because the price of a reward changes.
    offer.request?.kind === 'studio' && [t('Value'), `~${formatCentsAsUsd(valueCents)}`],
    feeCents !== null && [
      t('You receive'),
      t('{amount} after the {fee} PayPal fee', {
        amount: formatCentsAsUsd(valueCents - feeCents),
        fee: formatCentsAsUsd(feeCents),
      }),
    ],
    ...runFacts(t, run),
  ]
  // While the request is under way, closing, cancelling and confirming again are all blocked, so
  // its outcome still finds the dialog open.
  return (
    <TitledDialog
      title={t('Request {amount}?', { amount })}
      description={t('Check the destination and payout date before confirming.')}
      onClose={() => isBusy || onClose()}
    >
      <Facts of={facts} className="rounded-xl border bg-foreground/3 p-4" />
      {error && <ErrorText role="alert">{error}</ErrorText>}
      <DialogFooter>
        <Button variant="outline" disabled={isBusy} onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button disabled={isBusy} onClick={onConfirm}>
          {isBusy ? t('Requesting…') : t('Confirm request')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
