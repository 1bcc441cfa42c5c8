import { useQuery } from '@tanstack/react-query'
import { numberOf, recordOf } from '@protocol/fields'
import type { RegistrationCounts, Seats } from '@/dashboard/registrants/model/registrationCounts'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'

type Numbers<Name extends string> = Partial<Record<Name, number>>

export type Funnel = Numbers<
  'pageVisitors' | 'registered' | 'attendedLive' | 'joinedNotRegistered' | 'replayViewers' | 'bookedMeeting'
>

/** The share of a device kind or a region (`c` is its code). */
export interface Share {
  c?: string
  n?: string
  label?: string
  pct?: number
}

type Attendance = Numbers<'totalCount' | 'totalAttendees' | 'replayViews' | 'pendingApprovals'>
/** Null if people came but the figure is not known. */
type Watching = Partial<
  Record<
    'showRate' | 'avgWatchMin' | 'peakConcurrent' | 'totalWatchSeconds' | 'engagementRate',
    number | null
  >
>
type Engagement = Numbers<
  'totalChatMessages' | 'totalReactions' | 'questionsAnswered' | 'questionsPending' | 'leadCount' | 'booked'
>

/** What was sold. Its `total` adds up the amounts of `byCurrency`, unconverted. */
export interface Revenue {
  available?: boolean
  total?: number
  byCurrency?: readonly (readonly [currency: string, amount: number])[]
  count?: number
  /** Refunds that were made in PayPal itself may be missing. */
  isUpperBound?: boolean
}

/** The server's numbers of one webinar; rates come computed, in percent. */
export interface WebinarStats extends Attendance, Watching, Engagement {
  revenue?: Revenue
  attendanceBreakdown?: Numbers<'attended' | 'registered' | 'pending_approval' | 'no_show' | 'waitlisted'>
  conversionFunnel?: Funnel
  retentionCurve?: { unavailable?: boolean; values?: number[]; peakDropLabel?: string }
  deviceBreakdown?: Share[]
  topRegions?: Share[]
  seats?: Seats
  registration?: RegistrationCounts
}

/** The numbers of a webinar; after a failure they are asked for again by themselves. */
export const useWebinarStats = (webinarId: string) =>
  useQuery({
    queryKey: ['webinar-stats', webinarId],
    queryFn: () => webinarsApi.getStats<WebinarStats>(webinarId),
    enabled: webinarId !== '',
    staleTime: 60_000,
    refetchInterval: ({ state }) => (state.error ? 15_000 : false),
  })

/** How many wait for approval, wherever the numbers say it; null when they do not. */
export function pendingApprovalsFromStats(stats: unknown): number | null {
  const all = recordOf(stats)
  const [snapshot, breakdown] = [recordOf(all.snapshot), recordOf(all.attendanceBreakdown)]
  const places = [
    all.pendingApprovals,
    snapshot.pendingApprovals,
    snapshot.pending_approvals,
    breakdown.pending,
    breakdown.pending_approval,
  ]
  return places.map((value) => numberOf(value, NaN)).find(Number.isFinite) ?? null
}

/** A figure that may be unknown; a missing one counts as zero. */
export const knownFigure = (value: number | null | undefined): number | undefined =>
  value === null ? undefined : (value ?? 0)

/** A part of a whole, in whole percent. */
export const shareInPercent = (part: number, whole: number): number => Math.round((part / (whole || 1)) * 100)
