import { text } from '@/lib/language/translate'

const SIX_DAYS_MS = 6 * 24 * 60 * 60_000

const PAYOUT_STATUSES = new Map<string, string>([
  ['completed', text('Paid')],
  ['rejected', text('Rejected')],
  ['failed', text('Failed')],
  ['processing', text('Processing')],
  ['reconciliation_required', text('Being reviewed')],
])

/** Where a payout request stands, to be translated. */
export const payoutStatusLabel = ({
  status,
  approvedAt,
}: {
  status: string
  approvedAt?: string | null
}): string =>
  PAYOUT_STATUSES.get(status) ?? (approvedAt ? text('Approved for payout run') : text('In review'))

/** Enough of a wallet address to know it again. */
export const shortWalletAddress = (address: string): string => `${address.slice(0, 8)}…${address.slice(-5)}`

/** "1,234.50", in every interface language. */
export const formatRewardAmount = (amount: number): string =>
  amount.toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

/** "Mar 3 to 9" or "Mar 29 to Apr 4". Weeks of rewards are counted in UTC. */
export function formatRewardsWeekRange(weekStart: string | Date): string {
  const start = new Date(weekStart)
  const end = new Date(start.getTime() + SIX_DAYS_MS)
  const dayOf = (date: Date) =>
    date.toLocaleDateString('en-US', { month: 'short', day: 'numeric', timeZone: 'UTC' })
  return `${dayOf(start)} to ${start.getUTCMonth() === end.getUTCMonth() ? end.getUTCDate() : dayOf(end)}`
}
