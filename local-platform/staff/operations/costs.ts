/*
 * Adds up what digital rewards cost and how much space recordings take, for staff. Both exports
 * get their reward rows from listRewardRows, which reads the ledger from a start day on and folds
 * the entries into one row for each day and kind. readDailyCosts passes a start day that moves
 * along with today, while readCosts starts at the first of the month and adds the token price and
 * the recording totals.
 */
import { DAY_MS } from '@protocol/durations'
import type { DailyRewardCostRow, PlatformCosts } from '@protocol/staffOperations'
import { utcDayOf } from '@protocol/utcDays'
import { listInPieces, showInPieces } from '../../ground/inPieces'
import { noneOf, within } from '../../ground/storage/conditions'
import { LEDGER_ENTRIES, toUnits } from '../../partners/ledger/ledger'
import { priceOf } from '../../partners/rewards/rewardPrice'
import { actionTypeOf } from '../../partners/rewards/transactions'
import type { Platform } from '../../platform'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'

/**
 * Today is one of the 30, so readDailyCosts goes back 29 days: on 30 June the range begins on 1
 * June.
 */
const DAYS_OF_ACTIVITY = 30

/** Digital rewards from a day on, by day and kind, newest first. A withdrawal counts once it is paid. */
async function listRewardRows({ records }: Platform, from: string): Promise<DailyRewardCostRow[]> {
  const match = {
    program: 'studio',
    at: within({ from }),
    reason: noneOf(['withdrawal', 'returned']),
  } as const
  // A Map keeps the order of insertion, so the newest-first order of the entries carries over to
  // the rows.
  const groups = new Map<string, Required<DailyRewardCostRow>>()
  const entries = await listInPieces(records.of(LEDGER_ENTRIES), match, { orderBy: 'at', descending: true })
  for (const entry of entries) {
    const _id = { day: entry.at.slice(0, 10), actionType: actionTypeOf(entry.reason) }
    const key = `${_id.day} ${_id.actionType}`
    const group = groups.get(key) ?? { _id, count: 0, amount: 0, issued: 0 }
    const isIssued = entry.from === 'platform'
    group.count += 1
    // An entry that does not come from 'platform' lowers the net amount and leaves issued alone: 5
    // given and 2 taken back make count 2, amount 3, issued 5.
    group.amount += isIssued ? entry.amount : -entry.amount
    group.issued += isIssued ? entry.amount : 0
    groups.set(key, group)
  }
  return [...groups.values()].map((row) => ({
    ...row,
    amount: toUnits(row.amount),
    issued: toUnits(row.issued),
  }))
}

/** The digital rewards of the last 30 days. */
export const readDailyCosts = (platform: Platform): Promise<DailyRewardCostRow[]> =>
  listRewardRows(platform, utcDayOf(platform.clock.now() - (DAYS_OF_ACTIVITY - 1) * DAY_MS))

/**
 * The storage and the issued rewards. Nobody pays for this machine's disk, so there is no price for
 * storage.
 */
export async function readCosts(platform: Platform) {
  const today = utcDayOf(platform.clock.now())
  // '2024-05-17' becomes '2024-05-01', so the month's rows already include today's and one read of
  // the ledger serves both lists.
  const tokensMonth = await listRewardRows(platform, `${today.slice(0, 8)}01`)
  const stored = await showInPieces(
    platform.records.of(RECORDINGS),
    { file: noneOf([null]) },
    ({ file }) => file ?? [],
  )
  const files = stored.flat()
  return {
    tokenPriceUsd: priceOf(platform).price,
    storageBytes: files.reduce((sum, { size }) => sum + size, 0),
    recordingCount: files.length,
    recordingSeconds: files.reduce((sum, { duration }) => sum + duration, 0),
    tokensToday: tokensMonth.filter(({ _id }) => _id.day === today),
    tokensMonth,
  } satisfies PlatformCosts
}
