import type { PayoutProgram } from '@protocol/partners/payouts'
import type { RewardActivity } from '@protocol/partners/rewards'
import { Refusal } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'

/** All that the ledger needs of the platform. */
export type Books = Pick<Platform, 'records' | 'clock'>

/** The stages of an amount between being earned and being paid. */
export type Pocket = 'maturing' | 'available' | 'reserved' | 'paid'

/** Why digital rewards were added or taken, other than for a payout. */
export type GrantReason = RewardActivity | 'signup' | 'streak' | 'milestone' | 'adjustment'

export type EntryReason =
  | GrantReason
  | 'commission'
  | 'matured'
  | 'cancelled'
  | 'withdrawal'
  | 'returned'
  | 'paid'

/**
 * One movement of money or rewards. Entries are never changed: a mistake is corrected by another
 * entry.
 */
export interface LedgerEntry {
  program: PayoutProgram
  /** Whole hundredths, above 0: cents of commission, or hundredths of a digital reward. */
  amount: number
  from: Pocket | 'platform'
  to: Pocket | 'platform'
  reason: EntryReason
  at: string
  /** The session, payment or payout request that caused it. */
  subjectId?: string
  note?: string
  /** The staff member who gave or took it, or decided on it. */
  staffId?: string
}

/** What one person has in one program, in hundredths. */
export type Balance = Record<Pocket, number>

export const LEDGER_ENTRIES = recordKind<LedgerEntry>('ledger-entry', [
  ['ownerId', 'program', 'at'],
  ['program', 'at'],
])

/** The running totals of the entries, so that no summary has to add them up. Only `book` writes them. */
export const BALANCES = recordKind<Balance & { program: PayoutProgram }>('ledger-balance', [
  ['ownerId', 'program'],
  'program',
])

const NOTHING: Balance = { maturing: 0, available: 0, reserved: 0, paid: 0 }

export const toHundredths = (units: number): number => Math.round(units * 100)
export const toUnits = (hundredths: number): number => hundredths / 100

export const balanceOf = ({ records }: Books, userId: string, program: PayoutProgram): Balance =>
  records.of(BALANCES).find({ ownerId: userId, program }) ?? NOTHING

/** All that was earned and not taken back. */
export const lifetimeOf = ({ maturing, available, reserved, paid }: Balance): number =>
  maturing + available + reserved + paid

/** Moves an amount: entry and balance change together or not at all, and no pocket falls below zero. */
export function book(
  { records, clock }: Books,
  userId: string,
  entry: Omit<LedgerEntry, 'at'> & { at?: string },
): Stored<LedgerEntry> {
  const { program, amount, from, to, at = clock.isoNow() } = entry
  if (!Number.isSafeInteger(amount) || amount <= 0) throw new Error(`${amount} cannot be booked.`)
  return records.transaction(() => {
    const balances = records.of(BALANCES)
    const account = { ownerId: userId, program }
    const balance = balances.find(account) ?? balances.create({ ...account, ...NOTHING })
    if (from !== 'platform') {
      if (balance[from] < amount) throw new Refusal(400, 'Insufficient balance')
      balance[from] -= amount
    }
    if (to !== 'platform') balance[to] += amount
    balances.update(balance.id, balance)
    return records.of(LEDGER_ENTRIES).create({ ...entry, at, ownerId: userId })
  })
}
