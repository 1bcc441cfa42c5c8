/*
 * Tells users what they earned in digital rewards over a calendar week or month. After a session
 * reward is booked, planSummaries looks in the ledger, and the first such reward of a period puts
 * one piece of due work at that period's end. The handler that tellSummaries registers then reads
 * the ledger again, so the amount comes from the entries at that time and not from the planning.
 */
import { DAY_MS } from '@protocol/durations'
import { text } from '@/lib/language/text'
import { USERS } from '../../accounts/users/users'
import { dueKind } from '../../ground/dueWork'
import { oneOf, within } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { LEDGER_ENTRIES, toUnits } from '../ledger/ledger'
import { weekOf } from '../ledger/payoutCalendar'

interface Period {
  type: 'weekly_summary' | 'monthly_summary'
  from: string
  before: string
}

const SUMMARY = dueKind<Period & { userId: string }>('reward-summary')

const TITLES = {
  weekly_summary: text('Digital rewards that you earned last week'),
  monthly_summary: text('Digital rewards that you earned last month'),
}

/** The week and the month of a time, in UTC. */
function periodsOf(timeMs: number): Period[] {
  const time = new Date(timeMs)
  const monday = Date.parse(weekOf(timeMs))
  // Date.UTC carries an overflowing month: in December, month 12 becomes January of the next year.
  const firstOfMonth = (later: number) => Date.UTC(time.getUTCFullYear(), time.getUTCMonth() + later)
  const period = (type: Period['type'], from: number, before: number) => ({
    type,
    from: new Date(from).toISOString(),
    before: new Date(before).toISOString(),
  })
  return [
    period('weekly_summary', monday, monday + 7 * DAY_MS),
    period('monthly_summary', firstOfMonth(0), firstOfMonth(1)),
  ]
}

/**
 * Call this after each reward for a session. The first one of a week or month schedules its
 * summary.
 */
export function planSummaries({ records, clock, due }: Platform, userId: string) {
  // Only session rewards plan a summary. An adjustment alone plans none, but counts in a summary
  // that is planned anyway.
  const ofSessions = {
    ownerId: userId,
    program: 'studio',
    reason: oneOf(['host', 'attend', 'invite']),
  } as const
  for (const period of periodsOf(clock.now())) {
    const rewards = records.of(LEDGER_ENTRIES).list({ ...ofSessions, at: within(period) }, { limit: 2 })
    // The reward just booked is already in the list, so a length of one means it is the first. Two
    // entries suffice to tell, hence the limit. A first reward of the week that is the month's
    // fifth plans only the weekly summary.
    if (rewards.length === 1)
      due.add(SUMMARY, { ...period, userId }, { afterMs: Date.parse(period.before) - clock.now() })
  }
}

/** Notifies people of what they have earned in a week or month. */
export function tellSummaries(platform: Platform) {
  platform.due.handle(SUMMARY, ({ userId, type, ...period }) => {
    const { records } = platform
    const entries = records
      .of(LEDGER_ENTRIES)
      .list({ ownerId: userId, program: 'studio', at: within(period) })
    const given = entries.filter(({ from }) => from === 'platform')
    const taken = entries.filter(({ to }) => to === 'platform')
    const sum = (some: typeof entries) => some.reduce((total, { amount }) => total + amount, 0)
    // What went back to the platform is subtracted: 40 given and 15 taken make 25. Entries with
    // the platform on neither side change nothing.
    const earned = sum(given) - sum(taken)
    if (earned <= 0 || !records.of(USERS).get(userId)) return
    notify(platform, userId, {
      type,
      title: TITLES[type],
      message: String(toUnits(earned)),
      actionUrl: '/Dashboard?tab=referrals-rewards',
    })
  })
}
