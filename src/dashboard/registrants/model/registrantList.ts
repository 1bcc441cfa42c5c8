import { type QueryClient, useQuery } from '@tanstack/react-query'
import { listOf, recordOf, textOf } from '@protocol/fields'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { type SessionNoun, sessionNounOf } from '@/public/model/page/sessionNoun'
import type { AskedQuestion } from './answers'
import { emailKeyOf, type Registrant, registrationStatus } from './registrant'
import { limitedSeats, type RegistrationCounts, type Seats } from './registrationCounts'

export interface RegistrantList {
  registrants: readonly Registrant[]
  /** "auto", or a mode in which the host approves each one. */
  approvalMode: string
  /** The event has been held: nobody registers for it any more. */
  isOver: boolean
  noun: SessionNoun
  registration: RegistrationCounts | null
  seats: Seats | null
  questions: readonly AskedQuestion[]
}

/** The list of an answer, which comes bare or under `data`. */
export function readRegistrantList(answer: unknown): RegistrantList {
  const bare = recordOf(answer)
  const envelope = [bare, recordOf(bare.data)].find(({ registrants }) => Array.isArray(registrants)) ?? bare
  const registration = (envelope.registration ?? null) as RegistrationCounts | null
  return {
    registrants: listOf(envelope.registrants) as Registrant[],
    approvalMode: textOf(envelope.registrationApprovalMode) || 'auto',
    isOver: envelope.isOver === true,
    noun: sessionNounOf(envelope),
    registration,
    seats: limitedSeats(registration?.seats ?? (envelope.seats as Seats | undefined)),
    questions: listOf(envelope.questions) as AskedQuestion[],
  }
}

const NO_LIST = readRegistrantList(null)

/** Where a webinar's list stands in the query cache. */
export const registrantsKey = (webinarId: string) => ['webinar-registrants', webinarId]

/** The people who registered for a webinar. After a failure the last answer stays in use. */
export function useRegistrants(webinarId: string, { enabled = true } = {}) {
  const { data, isLoading, error, refetch } = useQuery({
    queryKey: registrantsKey(webinarId),
    queryFn: async () => readRegistrantList(await webinarsApi.getRegistrants(webinarId)),
    enabled: enabled && webinarId !== '',
    staleTime: 60_000,
  })
  return { ...(data ?? NO_LIST), isLoading, error, loaded: data !== undefined, refetch }
}

/** By email key, the status that an operation is expected to give; "removing" for a removal. */
export type ExpectedStatuses = ReadonlyMap<string, string>

let lastToken = 0

/** Shows statuses in the cached list before the server has confirmed them. Each change touches only its own rows. */
export function applyOptimisticStatuses(client: QueryClient, webinarId: string, changes: ExpectedStatuses) {
  const queryKey = registrantsKey(webinarId)
  const token = (lastToken += 1)
  const saved = new Map<string, Registrant>()
  const rewrite = (change: (row: Registrant) => Registrant) =>
    client.setQueryData<RegistrantList>(
      queryKey,
      (list) => list && { ...list, registrants: list.registrants.map(change) },
    )
  const rewriteOwn = (change: (row: Registrant) => Registrant) =>
    void rewrite((row) => (row.optimisticMark === token ? change(row) : row))

  // An answer that is under way was made before the change.
  void client.cancelQueries({ queryKey })
  rewrite((row) => {
    const status = changes.get(emailKeyOf(row))
    if (!status || row.optimisticMark) return row
    saved.set(emailKeyOf(row), row)
    const marks = { optimisticMark: token, optimisticFrom: registrationStatus(row) }
    return { ...row, status, approval_status: status, lifecycle_status: status, ...marks }
  })

  const revert = () => rewriteOwn((row) => saved.get(emailKeyOf(row)) ?? row)
  const commit = () => rewriteOwn(({ optimisticMark: _mark, optimisticFrom: _from, ...row }) => row)
  return {
    revert,
    /**
     * Call it after the list was asked for again, at `sinceMs`. If that failed, the shown statuses
     * stay only if the operation's answer confirmed all of them.
     */
    settle(isAllTerminal: boolean, sinceMs: number) {
      const query = client.getQueryState(queryKey)
      const hasFailed =
        query?.status === 'error' && query.fetchStatus === 'idle' && query.errorUpdatedAt >= sinceMs
      if (hasFailed && !isAllTerminal) revert()
      else commit()
    },
  }
}
