/*
 * Turns the facts about a waiting guest into the one notice to show. A table keyed by status picks
 * a function, which chooses among fixed texts by the remaining facts. `describeWaiting` then has
 * the last word: an outage of the room service replaces the notice, unless the guest is on the way
 * in or the wait is over. Nothing here keeps state, so the same facts give the same texts.
 */
import { text } from '@/lib/language/translate'
import type { WaitingRoomGuestStatus } from '../guest/judgeAdmission'

export interface WaitingFacts {
  status: WaitingRoomGuestStatus
  /**
   * Only an explicit false makes the lobby say that the host is away. With null, not known yet,
   * the guest reads that the host will let them in soon.
   */
  hostOnline: boolean | null
  /**
   * Matters in the status 'waiting-for-session' alone, where it changes the reason but keeps the
   * title and `next`.
   */
  isBetweenSessions: boolean
  /**
   * Read only while connecting, where it swaps the first greeting for the notice about trouble.
   */
  policyDelayed: boolean
  roomServiceUnavailable: boolean
  /**
   * Null gives a general sentence instead. An empty string would count as a reason and be shown as
   * it is, because the fallback is `??`.
   */
  deniedReason: string | null
  /**
   * Null is treated like false: the guest is told of an email only when emails are known to be
   * enabled.
   */
  registrationEmailsEnabled: boolean | null
  /**
   * Chooses the wording about visits over the wording about hosts and sessions, both in the lobby
   * and before a session.
   */
  clinicVisit: boolean
  /** What the guest comes for is hours or days away. */
  isLater: boolean
  /** A specialist who was called into another person's visit. */
  isSpecialist: boolean
}

/** What the guest reads. English sentences; the screen translates them. */
export interface WaitingNotice {
  /** "waiting": somebody will decide. "joining": on the way in. "over": nothing happens any more by itself. */
  mood: 'connecting' | 'waiting' | 'joining' | 'over'
  title: string
  reason: string
  /** What happens next; said only while the place is safe. */
  next?: string
}

const PLEASE_WAIT = text('Please Wait')
const RECONNECTING = text('Reconnecting…')

const CONNECTING: WaitingNotice = {
  mood: 'connecting',
  title: PLEASE_WAIT,
  reason: text('Taking your place in the waiting room…'),
}
const TROUBLE: WaitingNotice = {
  mood: 'connecting',
  title: RECONNECTING,
  reason: text(
    "We're having trouble reaching the session. Keep this page open — we'll keep retrying automatically.",
  ),
}
const SERVICE_DOWN: WaitingNotice = {
  mood: 'connecting',
  title: RECONNECTING,
  reason: text('The waiting room is temporarily unavailable. Keep this page open while we reconnect.'),
}

/**
 * Has no mood of its own; whoever spreads it must add one to make a complete `WaitingNotice`.
 */
const BEFORE_SESSION = {
  title: text('Waiting for the host to start'),
  reason: text("The host hasn't opened this session yet."),
  next: text("You'll continue automatically"),
}
/**
 * The guest is early for the next session, or missed the one that has ended. The page can't tell
 * which.
 */
const BETWEEN_SESSIONS = {
  ...BEFORE_SESSION,
  reason: text("The session before has ended. If yours comes next, you're in the right place."),
}
/**
 * Carries a title, a reason and a `next`, so that spreading it after a session text replaces all
 * three. A clinic guest between two sessions therefore reads this and nothing about the session
 * before.
 */
const BEFORE_VISIT = {
  title: PLEASE_WAIT,
  reason: text("Your visit hasn't started yet"),
  next: text("Connected · once it starts, you'll be let in"),
}
/** The hosts are in the room, and see others. */
const BEFORE_APPOINTMENT = {
  title: PLEASE_WAIT,
  reason: text("The host hasn't started this session yet"),
  next: text('Connected · once it starts, the host will let you in'),
}
const BEFORE_OTHERS_VISIT = { ...BEFORE_VISIT, reason: text("The visit hasn't started yet") }

/**
 * `isLater` is tested first and outranks the rest: for an appointment days away with `hostOnline`
 * false, the guest reads that the session hasn't started, not that the host is out of the room.
 */
function describeLobby({ hostOnline, clinicVisit, isLater, isSpecialist }: WaitingFacts): WaitingNotice {
  if (isLater) return { mood: 'waiting', ...(clinicVisit ? BEFORE_VISIT : BEFORE_APPOINTMENT) }
  if (clinicVisit) {
    return {
      mood: 'waiting',
      title: PLEASE_WAIT,
      reason: isSpecialist
        ? text('The doctor will let you in to the visit soon')
        : text('You will be let in to your visit soon'),
      next: text("Connected · you'll join as soon as you are let in"),
    }
  }
  return {
    mood: 'waiting',
    title: PLEASE_WAIT,
    reason:
      hostOnline === false
        ? text("The host isn't in the room right now. You keep your place.")
        : text('The host will let you in soon'),
    next: text("Connected · you'll join as soon as the host lets you in"),
  }
}

/**
 * Serves both registration statuses, which differ in title and `next`; the reason depends on
 * emails alone. A pending guest without emails gets the approval title and "Keep this page open.
 * It checks by itself."
 */
function describeRegistration(facts: WaitingFacts): WaitingNotice {
  const isWaitlisted = facts.status === 'registration-waitlisted'
  const title = isWaitlisted
    ? text("You're on the waitlist")
    : text('Your registration is waiting for approval')
  const reason = facts.registrationEmailsEnabled
    ? text("Keep this page open, or come back later: you'll get an email when there is news.")
    : text('Keep this page open. It checks by itself.')
  const next = isWaitlisted
    ? text("Connected · you'll join automatically when a seat opens up")
    : text("Connected · you'll move on as soon as you're approved")
  return { mood: 'waiting', title, reason, next }
}

/**
 * The `Record` type demands an entry for each status, so a status added to the union fails the
 * type check until it has a text here.
 */
const DESCRIPTIONS: Record<WaitingRoomGuestStatus, (facts: WaitingFacts) => WaitingNotice> = {
  idle: () => CONNECTING,
  connecting: ({ policyDelayed }) => (policyDelayed ? TROUBLE : CONNECTING),
  waiting: describeLobby,
  'waiting-for-session': ({ clinicVisit, isSpecialist, isBetweenSessions }) => ({
    mood: 'waiting',
    ...(isBetweenSessions ? BETWEEN_SESSIONS : BEFORE_SESSION),
    ...(clinicVisit && (isSpecialist ? BEFORE_OTHERS_VISIT : BEFORE_VISIT)),
  }),
  locked: () => ({
    mood: 'waiting',
    title: PLEASE_WAIT,
    reason: text('The host has locked this room for now'),
    next: text("Connected · we'll ask again as soon as it opens"),
  }),
  // Without `next`, since staying connected brings this guest nowhere. The mood is still
  // 'waiting', so an outage of the room service replaces this notice too.
  moved: () => ({
    mood: 'waiting',
    title: text('This meeting is in another room'),
    reason: text('Use the link in your newest invitation, or ask the host for it.'),
  }),
  'registration-pending': describeRegistration,
  'registration-waitlisted': describeRegistration,
  admitted: () => ({ mood: 'joining', title: text("You're in"), reason: text('Opening the room…') }),
  denied: ({ deniedReason }) => ({
    mood: 'over',
    title: text("You can't join right now"),
    reason: deniedReason ?? text('The host has denied your request to join.'),
  }),
  closed: () => ({
    mood: 'over',
    title: text('The waiting room is closed'),
    reason: text('The host has ended this session. You can close this page.'),
  }),
  'visit-ended': () => ({
    mood: 'over',
    title: text('This visit has ended'),
    reason: text('This visit has ended. Ask your provider for a new link.'),
  }),
  'visit-proof-mismatch': () => ({
    mood: 'over',
    title: text("This page doesn't belong to your visit"),
    reason: text('Open the link from your invitation again to come back to your visit.'),
  }),
  rate_limited: () => ({
    mood: 'over',
    title: text("You've been disconnected"),
    reason: text('This page connected too many times. Wait a moment, then reload it.'),
  }),
}

/** The texts for a guest who waits, according to the state. */
export function describeWaiting(facts: WaitingFacts): WaitingNotice {
  const notice = DESCRIPTIONS[facts.status](facts)
  // An outage must not hide a final answer or an admission. With the service down, 'locked'
  // becomes `SERVICE_DOWN`, while 'denied' and 'admitted' keep their own texts.
  const isStuck = facts.roomServiceUnavailable && notice.mood !== 'over' && notice.mood !== 'joining'
  return isStuck ? SERVICE_DOWN : notice
}
