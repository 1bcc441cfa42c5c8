/*
 * Renders the list of specialist requests shown beside a visit, a room, a user's own account or an
 * agency. The props pick the scope. They feed both the introductory sentence and the filters of
 * the shared history query, whose result drives the refresh button, the loading or error message,
 * the empty state and the "load older" button. Each loaded request becomes a collapsible entry
 * with its outcome in the summary line and its worded events inside. During a call the query
 * repeats itself, so the list follows the visit without any action by the user.
 */
import { ArrowRightLeft, ChevronDown } from 'lucide-react'
import type { HandoffHistoryRequest } from '@protocol/clinic'
import { EmptyState } from '@/components/ui/EmptyState'
import { text, useTranslation } from '@/lib/language/translate'
import { describeHistoryEvent, formatClinicDateTime, measureHandoff } from './handoffWords'
import {
  Facts,
  LoadOlderButton,
  LoadState,
  Outcome,
  RefreshHistoryButton,
  HistoryTimeline,
  useHandoffHistory,
} from './historyPieces'

/**
 * Used only when `inCall` is set. Otherwise the query gets false as its interval and doesn't poll.
 */
const IN_CALL_REFRESH_MS = 5_000

interface HandoffHistorySectionProps {
  /** All clinics of the user's agency, instead of the user's own requests. */
  agency?: boolean
  /**
   * Narrows the list to one room. It also makes the newest entry start open and keeps a refusal
   * visible instead of hiding the section.
   */
  roomId?: string
  /** One visit of that room. */
  sessionId?: string
  /**
   * Turns on polling. With `sessionId` it also sets the `currentVisit` filter and changes the
   * introductory sentence.
   */
  inCall?: boolean
  /**
   * Fallback zone for the times: the zone named by the first loaded page wins over it.
   */
  timezone?: string
}

/**
 * Goes from the narrowest scope to the widest, so a visit wins over its room, and a room wins over
 * `agency`. A `sessionId` without a `roomId` falls through to the last two sentences. The result
 * still has to go through `t`.
 */
function describeScope({ agency, roomId, sessionId, inCall }: HandoffHistorySectionProps): string {
  if (roomId && sessionId)
    return inCall
      ? text('Specialist requests for this visit, updated while you are in the call.')
      : text('Specialist requests for this visit.')
  if (roomId) return text('Your accessible specialist requests for this Clinic Room, across visits.')
  return agency
    ? text('Every specialist request across your agency and doctor accounts.')
    : text('Your specialist requests, including earlier claims and reopened calls.')
}

interface EntryProps {
  request: HandoffHistoryRequest
  zone: string | undefined
  /**
   * Feeds the `open` attribute. React writes it again only when the value changes, so an entry the
   * reader has toggled stays as it is through a refresh that leaves the order alone.
   */
  startsOpen: boolean
  /**
   * True only when the section shows a single visit. The timeline is shown either way.
   */
  showsFacts: boolean
}

function Entry({ request, zone, startsOpen, showsFacts }: EntryProps) {
  const t = useTranslation()
  const { roomName, doctorName, requestedAt, specialistName, replacementExpired, complete, events } = request
  // Both values are finished strings. A dash stands in when a moment is missing, so nothing needs
  // checking before they are shown.
  const { untilClaim, afterAdmission } = measureHandoff(request)
  return (
    <details open={startsOpen} className="group rounded-xl border bg-card">
      <summary className="focus-ring flex cursor-pointer list-none items-center gap-3 rounded-xl p-3">
        <span className="min-w-0 flex-1">
          <span className="block truncate text-sm font-medium">{roomName}</span>
          <span className="block text-xs text-muted-foreground">
            {doctorName} · {formatClinicDateTime(requestedAt, zone)}
          </span>
        </span>
        <Outcome request={request} />
        <ChevronDown
          aria-hidden
          className="size-4 shrink-0 text-muted-foreground transition-transform group-open:rotate-180"
        />
      </summary>
      <div className="flex flex-col gap-4 border-t p-3 text-sm">
        {replacementExpired && (
          <p className="text-warning">
            {t('The replacement request expired after a specialist was admitted.')}
          </p>
        )}
        {showsFacts && (
          <Facts
            facts={[
              [t('Specialist'), specialistName],
              [t('Time to claim'), untilClaim],
              [t('Session after admission'), afterAdmission],
            ]}
          />
        )}
        {!complete && (
          <p className="text-muted-foreground">
            {t(
              'Earlier events were not fully recorded. Only saved details are shown; previous specialist names may be unavailable.',
            )}
          </p>
        )}
        <HistoryTimeline lines={events.map((event) => describeHistoryEvent(t, event, zone))} />
      </div>
    </details>
  )
}

/** Requests for a specialist with all that happened to each: of a visit, a room, a doctor or an agency. */
export function HandoffHistorySection(props: HandoffHistorySectionProps) {
  const t = useTranslation()
  const { agency = false, roomId, sessionId, inCall = false, timezone } = props
  // `currentVisit` needs both a running call and a known session; a call without `sessionId` polls
  // but doesn't set it. `inCall && IN_CALL_REFRESH_MS` gives either false or 5000, which are the
  // two forms the query accepts.
  const history = useHandoffHistory({
    agency,
    filters: { roomId, sessionId, currentVisit: inCall && Boolean(sessionId) },
    refetchInterval: inCall && IN_CALL_REFRESH_MS,
  })
  const { query, requests, firstPage, isForbidden } = history
  // A user without access to their own history sees no section at all. For a room or an agency the
  // section stays, and `LoadState` says that access is refused. This return must stay below the
  // hooks, which have to run on every render.
  if (isForbidden && !agency && !roomId) return null
  return (
    <section className="flex flex-col gap-3">
      <header className="flex items-center justify-between gap-3">
        <div>
          <h3 className="font-semibold">{t('Handoff history')}</h3>
          <p className="text-sm text-muted-foreground">{t(describeScope(props))}</p>
        </div>
        <RefreshHistoryButton history={history} />
      </header>
      <LoadState history={history} failure={t('Handoff history could not be loaded. Please try Refresh.')} />
      {query.isSuccess && requests.length === 0 && (
        <EmptyState
          className="py-8"
          icon={ArrowRightLeft}
          title={t('No specialist requests yet.')}
          message={t('Your next request will appear here.')}
        />
      )}
      {requests.map((request, index) => (
        <Entry
          key={request.id}
          request={request}
          zone={firstPage?.timezone ?? timezone}
          startsOpen={index === 0 && Boolean(roomId)}
          showsFacts={Boolean(sessionId)}
        />
      ))}
      <LoadOlderButton history={history} />
    </section>
  )
}
