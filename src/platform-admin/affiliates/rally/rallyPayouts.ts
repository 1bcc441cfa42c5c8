import type { RallyPayout, RallyReceipt } from '@protocol/partners/affiliateAdmin'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { toCsvCell } from '@/lib/csv/toCsv'
import { text } from '@/lib/language/translate'
import { parseDecimal } from '@/lib/money'

/** The queue's filters with their labels, to be translated. */
export const PAYOUT_QUEUE_STATUSES = new Map<string, string>([
  ['pending', text('Pending{#many}')],
  ['processing', text('Processing')],
  ['completed', text('Completed{#many}')],
  ['reconciliation_required', text('Being reviewed')],
  ['all', text('All')],
])

/** Who a payout goes to. */
export function payeeOf({ affiliateName, affiliateEmail, affiliateId }: RallyPayout) {
  const account = affiliateId?.userId
  return {
    name: affiliateName || account?.name || account?.email || 'Unknown',
    email: affiliateEmail || account?.email || '',
  }
}

/** Whether staff can record that they have sent it: also if a colleague or a refund has changed it since. */
export const takesReceipt = ({ status, isInRun, isChangedByRefund }: RallyPayout): boolean =>
  status === 'pending' || isInRun === true || isChangedByRefund === true

/** What was typed into a payout's form. */
export type ReceiptDraft = Partial<Record<'amount' | 'transactionId' | 'notes', string>>

/** What a draft would record; null while it lacks an amount above 0 or a transaction. */
export function receiptOf({
  amount = '',
  transactionId = '',
  notes = '',
}: ReceiptDraft): RallyReceipt | null {
  const receipt = {
    actualRallySent: parseDecimal(amount, 4),
    transactionId: transactionId.trim(),
    notes: notes.trim(),
  }
  return receipt.actualRallySent > 0 && receipt.transactionId ? receipt : null
}

const CSV_HEADER = ['Affiliate', 'Email', 'USD Amount', 'Suggested Rally', 'Wallet', 'Status', 'Created']

/** The payouts as a file for whoever sends them; its lines end with a bare line feed. */
export function toRallyCsv(payouts: readonly RallyPayout[]): string {
  const rows = payouts.map((payout) => {
    const { usdAmountCents, suggestedRallyAmount, walletAddress, status, isHeld, createdAt } = payout
    const { name, email } = payeeOf(payout)
    const created = createdAt && new Date(createdAt).toJSON()
    return [
      name,
      email,
      formatCentsAsUsd(usdAmountCents),
      suggestedRallyAmount,
      walletAddress,
      // Whoever sends by the file doesn't see the warning on the screen.
      isHeld ? 'held' : status,
      created,
    ]
  })
  return [CSV_HEADER, ...rows]
    .map((row) => row.map((cell) => toCsvCell(cell, { guardsNumbers: true })).join(','))
    .join('\n')
}
