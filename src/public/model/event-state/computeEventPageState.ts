/*
 * Works out, from one event record and one moment, what a page may show and offer. Lifecycle,
 * registration window and replay facts are each read against the same `now`, so the resulting
 * flags cannot contradict each other at a boundary. The lifecycle comes first, and a closed window
 * or a watchable replay then refines it into the page state. The sentence explaining why nobody
 * can register is chosen separately, and `can_register` is derived from that sentence being empty.
 */
import { firstText } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { serverNow } from '@/lib/time/serverNow'
import { fieldsOf, firstFilledField, toInstant, type EventFields, type EventLike } from '../eventFields'
import { normalizeEventStatus, type EventLifecycle } from './normalizeEventStatus'
import { registrationWindow, type RegistrationWindowState } from './registrationWindow'

type EventPageStateName = EventLifecycle | 'registration_closed' | 'replay'

/** What a page may offer for an event now, and the one sentence that says why nobody can register. */
export interface EventPageState {
  /**
   * Finer than `lifecycle`: a published event may read `registration_closed` here, and an ended
   * one `replay`, while `lifecycle` keeps the plain value.
   */
  state: EventPageStateName
  lifecycle: EventLifecycle
  /** For a badge. */
  label: string
  is_live: boolean
  is_ended: boolean
  is_cancelled: boolean
  is_draft: boolean
  can_start: boolean
  can_join: boolean
  can_register: boolean
  can_watch_replay: boolean
  registration_state: EventLifecycle | RegistrationWindowState['state']
  /** Empty exactly when people can register. */
  registration_message: string
}

/**
 * The Record type demands a label for each state, so a new state fails to compile until it has
 * one.
 */
const LABELS: Record<EventPageStateName, string> = {
  draft: text('Draft'),
  published: text('Published'),
  registration_closed: text('Registration closed'),
  cancelled: text('Cancelled'),
  live: text('Live'),
  ended: text('Ended'),
  replay: text('Replay'),
}

const MESSAGES = {
  pageUnavailable: text("This page isn't available. Please ask the host for the current event link."),
  sessionUnavailable: text(
    'This page is not connected to an available session. Please ask the host for the current event link.',
  ),
  draft: text('This event has not been published yet.'),
  cancelled: text('This event has been cancelled.'),
  replayOver: text('The replay is no longer available.'),
  replayForRegistered: text('Replay access is for registered attendees.'),
  notRequired: text('Registration is not required. Please use the link from the host.'),
  closed: text('Registration for this event has closed.'),
  notOpen: text('Registration for this event has not opened yet.'),
} as const

interface ReplayFacts {
  canWatch: boolean
  isOver: boolean
  /** Only those who registered before the end may watch. */
  isSignupClosed: boolean
}

/**
 * A replay is over from the exact instant of its limit, and without a limit it never is. `isOver`
 * is kept apart from `canWatch` because an expired replay gets its own message, while one that
 * isn't ready gets none.
 */
function readReplay(fields: EventFields, now: number): ReplayFacts {
  const access = firstFilledField(fields, 'replay_access', 'replayAccess')
  const until = toInstant(fields.replay_available_until)
  const isOver = until !== null && now >= until
  const isReady = firstFilledField(fields, 'replay_status', 'replayStatus') === 'ready'
  // Readiness alone is not enough: with neither registration access nor a share token, an ended
  // event with a ready replay stays `ended`.
  const isReachable =
    access === 'registration' || firstText(fields, 'replay_share_token', 'replayShareToken') !== ''
  return {
    canWatch: isReady && !isOver && isReachable,
    isOver,
    isSignupClosed: access === 'registration' && fields.replay_signup === false,
  }
}

/**
 * The first matching reason wins, so the order of the checks is the priority of the messages. An
 * empty result is what makes `can_register` true, so a new reason to refuse needs a non-empty text
 * here.
 */
function registrationMessage(
  fields: EventFields,
  lifecycle: EventLifecycle,
  replay: ReplayFacts,
  window: RegistrationWindowState['state'],
): string {
  if (fields.page_unavailable) return MESSAGES.pageUnavailable
  if (fields.session_unavailable) return MESSAGES.sessionUnavailable
  if (lifecycle === 'draft' || lifecycle === 'cancelled') return MESSAGES[lifecycle]
  // Returns before the window is looked at: after the end, registering concerns the replay, and a
  // window that closed earlier must not block it.
  if (lifecycle === 'ended') {
    if (replay.isOver) return MESSAGES.replayOver
    return replay.isSignupClosed ? MESSAGES.replayForRegistered : ''
  }
  if (fields.registration_not_required) return MESSAGES.notRequired
  if (window === 'closed') return MESSAGES.closed
  return window === 'not_open' ? MESSAGES.notOpen : ''
}

function labelOf(fields: EventFields, state: EventPageStateName): string {
  if (fields.page_unavailable) return text('Page unavailable')
  // Without registration, "Registration closed" would mislead: only the planned end has passed.
  const isOpenToAll = fields.registration_not_required || fields.open_access === true
  // Comes before the lookup in `LABELS`, which would otherwise give "Registration closed" for an
  // event open to all.
  if (state === 'registration_closed' && isOpenToAll) return text('Not started')
  return fields.session_unavailable ? text('Session unavailable') : LABELS[state]
}

/** The state of an event's page at a time. Computed whenever it is shown, never stored. */
export function computeEventPageState(event: EventLike = {}, now = serverNow()): EventPageState {
  const fields = fieldsOf(event)
  const lifecycle = normalizeEventStatus(event, now)
  const window = registrationWindow(event, now).state
  const replay = readReplay(fields, now)
  const isEnded = lifecycle === 'ended'
  // An ended event is not blocked, because it may still take sign-ups for its replay; starting and
  // joining exclude it separately below.
  const isBlocked =
    lifecycle === 'draft' ||
    lifecycle === 'cancelled' ||
    Boolean(fields.page_unavailable || fields.session_unavailable)

  const canWatchReplay = isEnded && replay.canWatch
  // Only a published event turns into `registration_closed`. If the window closed an hour ago, a
  // live event stays `live`, though its message still says that registration has closed.
  const isClosed = lifecycle === 'published' && window === 'closed'
  const stateWithoutReplay = isClosed ? 'registration_closed' : lifecycle
  const state = canWatchReplay ? 'replay' : stateWithoutReplay
  const replaySignup = replay.isSignupClosed ? 'closed' : 'open'
  // When blocked, `registration_state` reports the lifecycle in place of this value.
  const signup = isEnded ? replaySignup : window
  const message = registrationMessage(fields, lifecycle, replay, window)
  return {
    state,
    lifecycle,
    label: labelOf(fields, state),
    is_live: lifecycle === 'live',
    is_ended: isEnded,
    is_cancelled: lifecycle === 'cancelled',
    is_draft: lifecycle === 'draft',
    can_start: !isBlocked && !isEnded,
    can_join: !isBlocked && !isEnded,
    can_register: message === '',
    can_watch_replay: canWatchReplay,
    registration_state: isBlocked ? lifecycle : signup,
    registration_message: message,
  }
}
