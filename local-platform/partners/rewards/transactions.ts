import type { PayoutStatus } from '@protocol/partners/payouts'
import { noneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { type Books, type EntryReason, LEDGER_ENTRIES, type LedgerEntry, toUnits } from '../ledger/ledger'
import { PAYOUTS, type StoredPayout } from '../ledger/payouts'

const ACTION_TYPES: Partial<Record<EntryReason, string>> = {
  streak: 'bonus',
  milestone: 'bonus',
  paid: 'withdrawal',
}

/** The name that staff and users see for a ledger entry. */
export const actionTypeOf = (reason: EntryReason): string => ACTION_TYPES[reason] ?? reason

/** A withdrawal is one transaction, whose status says how it ended. */
function statusOf({ records }: Books, { reason, subjectId = '' }: LedgerEntry): string {
  if (reason !== 'withdrawal') return 'confirmed'
  const payout = records.of(PAYOUTS).get(subjectId)
  if (!payout?.processedAt) return 'pending'
  return payout.status === 'completed' ? 'withdrawn' : 'rejected'
}

function showTransaction(books: Books, entry: Stored<LedgerEntry>) {
  const { id, ownerId, reason, amount, to, at, subjectId, note } = entry
  return {
    id,
    userId: ownerId,
    actionType: actionTypeOf(reason),
    tokensAmount: toUnits(to === 'available' ? amount : -amount),
    status: statusOf(books, entry),
    eventId: reason === 'withdrawal' ? undefined : subjectId,
    description: reason === 'adjustment' ? note : undefined,
    createdAt: at,
  }
}

/** The newest grants, withdrawals and adjustments of digital rewards: of one user, or with null of everybody. */
export const listTransactions = (books: Books, userId: string | null, limit: number) =>
  books.records
    .of(LEDGER_ENTRIES)
    .list(
      { ...(userId && { ownerId: userId }), program: 'studio', reason: noneOf(['paid', 'returned']) },
      { orderBy: 'at', descending: true, limit },
    )
    .map((entry) => showTransaction(books, entry))

const WITHDRAWAL_STATES: Partial<Record<PayoutStatus, string>> = {
  reconciliation_required: 'processing',
  failed: 'rejected',
}

/** A payout of digital rewards as the Studio and the administration read it; they know four states. */
export function showWithdrawal(payout: StoredPayout) {
  const { id, amount, valueCents, destination, status, requestedAt, processedAt } = payout
  return {
    _id: id,
    tokensRequested: toUnits(amount),
    usdValueAtRequest: valueCents / 100,
    walletAddress: destination,
    status: WITHDRAWAL_STATES[status] ?? status,
    requestedAt,
    processedAt,
  }
}
