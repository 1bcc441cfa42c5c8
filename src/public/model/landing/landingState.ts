import { firstText, numberOrNull } from '@protocol/fields'
import { serverNow } from '@/lib/time/serverNow'
import { computeEventPageState, type EventPageState } from '../event-state/computeEventPageState'
import { nextRecurringOccurrence } from '../event-state/nextRecurringOccurrence'
import { type EventLike, fieldsOf, firstInstant } from '../eventFields'
import { isReplayAccessPossible } from '../replay/replayState'

/** The state of an event's page, with what only a landing page shows. */
export interface LandingState extends EventPageState {
  is_upcoming: boolean
  is_evergreen: boolean
  replay_status: string
  replay_access: string
  replay_share_token: string
  /** False once only those who registered in time may watch. */
  replay_signup: boolean | undefined
  is_replay_available: boolean
  /** The last day of the replay has passed. */
  is_replay_over: boolean
  show_countdown: boolean
  show_scarcity: boolean
  /** The event itself was cancelled. A page that its host has only made unavailable has that status, too. */
  is_called_off: boolean
}

/** What a landing page offers at a time. Computed whenever it is shown, never stored. */
export function computeLandingEventState(event: EventLike, now = serverNow()): LandingState {
  const fields = fieldsOf(event)
  const state = computeEventPageState(event, now)
  const next = nextRecurringOccurrence(event, now)
  const start =
    next && !next.exhausted
      ? next.start
      : firstInstant(fields, 'scheduled_start', 'scheduledStartTime', 'date_time_start')
  const isUpcoming = state.can_start && !state.is_live && start !== null && start > now
  const wantsCountdown = fields.is_event_page
    ? fields.show_countdown === true
    : fields.show_countdown !== false
  const seatsLeft = numberOrNull(fields.capacity_remaining)
  const fewSeats = numberOrNull(fields.seats_threshold_warning)
  return {
    ...state,
    is_upcoming: isUpcoming,
    is_evergreen: fields.format === 'evergreen',
    replay_status: firstText(fields, 'replay_status', 'replayStatus') || 'unavailable',
    replay_access: firstText(fields, 'replay_access', 'replayAccess'),
    replay_share_token: firstText(fields, 'replay_share_token', 'replayShareToken'),
    replay_signup: typeof fields.replay_signup === 'boolean' ? fields.replay_signup : undefined,
    is_replay_available: state.can_watch_replay,
    is_replay_over: (firstInstant(fields, 'replay_available_until') ?? Infinity) <= now,
    is_called_off: state.is_cancelled && !fields.page_unavailable,
    show_countdown: isUpcoming && wantsCountdown,
    show_scarcity:
      Boolean(fields.show_limited_seats) && seatsLeft !== null && fewSeats !== null && seatsLeft <= fewSeats,
  }
}

/** Whether an event is over and has left nothing to watch, now or later. */
export const hasNothingLeft = (state: LandingState): boolean =>
  state.is_ended &&
  !isReplayAccessPossible(state.replay_status, state.replay_access, state.replay_share_token)

/** Whether only those who registered before the end may watch the replay. */
export const isReplaySignupClosed = (state: LandingState): boolean =>
  state.is_ended && state.replay_access === 'registration' && state.replay_signup === false
