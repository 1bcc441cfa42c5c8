import { format } from 'date-fns'
import { toCsv } from '@/lib/csv/toCsv'
import type { TokenTransaction } from '../rewardsRecords'

export type LoggedTransaction = TokenTransaction & { userLabel: string }

export const ALL_TRANSACTIONS = { search: '', status: 'all', type: 'all' }

/** The rows that pass all three filters. A name is found in any letter case, an id only as it is. */
export const filterTransactions = (
  rows: readonly LoggedTransaction[],
  { search, status, type }: typeof ALL_TRANSACTIONS,
) =>
  rows.filter(
    (row) =>
      (row.userLabel.toLowerCase().includes(search.toLowerCase()) || row.id.includes(search)) &&
      (status === 'all' || row.status === status) &&
      (type === 'all' || row.actionType === type),
  )

export const transactionsCsv = (rows: readonly LoggedTransaction[]): string =>
  toCsv([
    ['Date', 'User', 'Action Type', 'Digital Rewards', 'Status', 'Event ID'],
    ...rows.map((row) => [
      format(row.createdAt, 'yyyy-MM-dd HH:mm:ss'),
      row.userLabel,
      row.actionType,
      row.tokensAmount,
      row.status,
      row.eventId || 'N/A',
    ]),
  ])
