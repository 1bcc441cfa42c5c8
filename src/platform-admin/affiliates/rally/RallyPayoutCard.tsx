/*
 * Draws one Rally payout as a card and, separately, the form that records what was sent for it.
 * Neither keeps state: the form gets its draft from the parent, reports each edit back and hands
 * over a finished receipt on submission. The card takes the form or a note as `children`, so the
 * parent decides who may record a payout.
 */
import type { ComponentProps, FormEvent, ReactNode } from 'react'
import { LONGEST_REASON, type RallyPayout, type RallyReceipt } from '@protocol/partners/affiliateAdmin'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { payeeOf, type ReceiptDraft, receiptOf } from './rallyPayouts'

/**
 * Keyed by plain strings, so a status without an entry can be looked up as well; the card then
 * shows its raw name in the secondary look.
 */
const STATUS_LOOKS = new Map<string, { label: string; variant: BadgeProps['variant'] }>([
  ['pending', { label: text('Pending'), variant: 'warning' }],
  ['processing', { label: text('Processing'), variant: 'secondary' }],
  ['completed', { label: text('Completed'), variant: 'success' }],
  ['reconciliation_required', { label: text('Being reviewed'), variant: 'destructive' }],
  ['rejected', { label: text('Rejected'), variant: 'secondary' }],
  ['failed', { label: text('Failed'), variant: 'destructive' }],
])

interface ReceiptFormProps {
  /**
   * Belongs to the parent, as typed and possibly incomplete. Fields that were never touched are
   * missing and show as empty.
   */
  draft: ReceiptDraft
  onEdit: (draft: ReceiptDraft) => void
  /** Missing while another payout is being completed. */
  onComplete?: (receipt: RallyReceipt) => void
}

/** Records what was sent. */
export function ReceiptForm({ draft, onEdit, onComplete }: ReceiptFormProps) {
  const t = useTranslation()
  // Worked out anew on every render, and `null` keeps the button disabled. An amount of "12.5"
  // with a transaction ID of spaces gives `null`, because the ID is trimmed before it is checked.
  const receipt = receiptOf(draft)
  // An edit copies the draft and replaces one entry, so the other fields keep their text. `more`
  // is spread before `value` and `onChange`, so extra props can't cut a field off from the draft.
  const field = (name: keyof ReceiptDraft, label: string, more?: ComponentProps<'input'>) => (
    <TextField
      label={label}
      {...more}
      value={draft[name] ?? ''}
      onChange={(typed) => onEdit({ ...draft, [name]: typed })}
    />
  )
  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (receipt) onComplete?.(receipt)
  }
  return (
    <form
      onSubmit={submit}
      className="grid w-full items-end gap-3 border-t pt-4 @2xl:grid-cols-[11rem_1fr_1fr_auto]"
    >
      {field('amount', t('Rally Amount Sent'), { inputMode: 'decimal' })}
      {field('transactionId', t('Transaction ID'))}
      {field('notes', t('Notes optional'), { maxLength: LONGEST_REASON })}
      <Button type="submit" disabled={!receipt || !onComplete}>
        {t('Complete')}
      </Button>
    </form>
  )
}

/** Who gets how much, and where. */
export function RallyPayoutCard({ payout, children }: { payout: RallyPayout; children: ReactNode }) {
  // The warnings about a run or a refund say not to send, yet such a payout can still take a
  // receipt: `takesReceipt` accepts both cases, so that money sent earlier can be recorded.
  const t = useTranslation()
  // A payout without a status is shown as pending. The suggested amount is rounded to two places,
  // 12.3 giving "~12.30 RALLY"; its line is left out only when the amount is missing, not when it
  // is 0.
  const { usdAmountCents, suggestedRallyAmount, walletAddress, status = 'pending' } = payout
  const { name, email } = payeeOf(payout)
  const { label, variant } = STATUS_LOOKS.get(status) ?? { label: status, variant: 'secondary' }
  return (
    <li className="flex flex-wrap justify-between gap-4 rounded-xl border bg-card p-4 text-sm sm:p-5">
      <div className="flex min-w-0 flex-1 flex-col gap-1 wrap-anywhere">
        <p className="text-base font-semibold">{name}</p>
        <p className="text-muted-foreground">{email}</p>
        <p className="text-muted-foreground">
          {t('Wallet:')}{' '}
          <span className="font-mono text-xs break-all text-foreground">{walletAddress || t('Missing')}</span>
        </p>
        {payout.isHeld && <p className="text-warning">{t('The account is paused or disabled')}</p>}
        {payout.isInRun && (
          <p className="text-warning">
            {t('A payout run pays this: do not send it. If it had been sent before, record that here.')}
          </p>
        )}
        {payout.isChangedByRefund && (
          <p className="text-warning">
            {t('A refund changed this payout: do not send it. If it had been sent before, record that here.')}
          </p>
        )}
      </div>
      <div className="flex flex-col items-end gap-1 tabular-nums">
        <p className="text-base font-semibold">{formatCentsAsUsd(usdAmountCents)}</p>
        {suggestedRallyAmount !== undefined && (
          <p className="text-muted-foreground">
            {t('~{value} RALLY', { value: suggestedRallyAmount.toFixed(2) })}
          </p>
        )}
        <Badge variant={variant}>{t(label)}</Badge>
      </div>
      {children}
    </li>
  )
}
