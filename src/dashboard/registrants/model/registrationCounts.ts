import { type QueryClient, queryOptions, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text } from '@/lib/language/text'
import type { Translate } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'

export interface Seats {
  /** 0 for a webinar without a limit. */
  limit: number
  taken: number
  full: boolean
}

export interface RegistrationCounts {
  registered?: number
  need_approval?: number
  waitlisted?: number
  /** The server could not count everything: the numbers are lower bounds. */
  partial?: boolean
  seats?: Seats | null
  /** Changes with every change of a registration. */
  version?: number | string
  /** Changes whenever somebody joins or leaves. */
  attendance_version?: number | string
}

/** A number of people; with `floor` there are at least that many. */
export interface Count {
  value: number
  floor: boolean
}

/** The tooltip of a count that is a lower bound. */
export const LOWER_BOUND_HINT = text("At least this many. We couldn't count everything just now.")

/** "1,204", or "1,204+" for a lower bound. */
export const formatRegistrationCount = ({ value, floor }: Count): string =>
  value.toLocaleString(getIntlLocale()) + (floor ? '+' : '')

/** How many wait for the host's decision. */
export function describeNeedApproval(t: Translate, { value: count, floor }: Count): string {
  if (count === 1) return floor ? t('At least 1 needs approval') : t('1 needs approval')
  return floor ? t('At least {count} need approval', { count }) : t('{count} need approval', { count })
}

/** The seats of a webinar that has a limit; else null. */
export const limitedSeats = (seats: Seats | null | undefined): Seats | null =>
  seats && seats.limit > 0 ? seats : null

/** Whether seats are free while people wait for one: only the host can give them away then. */
export const hasSeatForWaitlist = ({ seats, waitlisted = 0 }: RegistrationCounts): boolean =>
  waitlisted > 0 && seats?.full !== true

/** The counts of one webinar, asked for again while somebody looks at them. */
export const registrationCountsQuery = (webinarId: string) =>
  queryOptions({
    queryKey: ['webinar-registration-counts', webinarId],
    queryFn: () => webinarsApi.getCounts<RegistrationCounts>(webinarId),
    staleTime: 10_000,
    refetchInterval: 15_000,
  })

function invalidate(client: QueryClient, webinarId: string, names: readonly string[]) {
  for (const name of names) void client.invalidateQueries({ queryKey: [name, webinarId] })
}

const ATTENDANCE_QUERIES = ['webinar-registrants', 'webinar-stats']

/** Makes every open view of a webinar's registrations load again. */
function invalidateWebinarRegistration(client: QueryClient, webinarId: string) {
  invalidate(client, webinarId, [...ATTENDANCE_QUERIES, 'webinar-attribution', 'registrations'])
  void client.invalidateQueries({ queryKey: ['scheduled-meetings'] })
}

/** Compares two answers and says what to load again; null for nothing, or for a first answer. */
function findVersionChange(seen: RegistrationCounts | undefined, next: RegistrationCounts) {
  const differs = (name: 'version' | 'attendance_version') =>
    seen?.[name] !== undefined && next[name] !== undefined && seen[name] !== next[name]
  if (differs('version')) return 'registrations'
  return differs('attendance_version') ? 'attendance' : null
}

/** The latest counts of a webinar; its lists and numbers load again whenever their version moves. */
export function useWebinarRegistrationCounts(webinarId: string, { enabled = true } = {}) {
  const client = useQueryClient()
  const seen = useRef(new Map<string, RegistrationCounts>())
  const { data } = useQuery({ ...registrationCountsQuery(webinarId), enabled: enabled && webinarId !== '' })
  useEffect(() => {
    if (data?.version === undefined) return
    const before = seen.current.get(webinarId)
    const change = findVersionChange(before, data)
    seen.current.set(webinarId, { ...before, ...data })
    if (change === 'registrations') invalidateWebinarRegistration(client, webinarId)
    if (change === 'attendance') invalidate(client, webinarId, ATTENDANCE_QUERIES)
  }, [client, webinarId, data])
  return data ?? null
}

const lastFullCounts = createLive<Readonly<Record<string, RegistrationCounts>>>({})

/** The counts to show. A partial number never falls below the last full one, and is marked as a lower bound. */
export function useRegistrationCountFloors(webinarId: string, counts: RegistrationCounts | null | undefined) {
  const lastFull = useLive(lastFullCounts, (all) => all[webinarId])
  const partial = counts?.partial === true
  const isFull = Boolean(counts) && !partial
  const { registered = 0, need_approval = 0 } = counts ?? {}
  useEffect(() => {
    if (isFull) lastFullCounts.update((all) => ({ ...all, [webinarId]: { registered, need_approval } }))
  }, [webinarId, isFull, registered, need_approval])

  if (!counts) return null
  const countOf = (value: number, known = 0): Count => ({
    value: partial ? Math.max(value, known) : value,
    floor: partial,
  })
  return {
    registered: countOf(registered, lastFull?.registered),
    needApproval: countOf(need_approval, lastFull?.need_approval),
    partial,
  }
}
