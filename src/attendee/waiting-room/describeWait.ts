/*
 * Turns the reason why somebody waits, plus a few facts about the event, into a title, a reason
 * and an optional promise of what comes next. Each state has standard words in a table;
 * describeWait copies them and then adjusts single sentences. The order of the adjustments
 * matters, because a later one overwrites an earlier one.
 */
import { text } from '@/lib/language/translate'
import { NEVER_STARTED } from '@/public/model/event-state/eventQuestions'
import type { Obstacle } from '../join/ViewerSession'

/**
 * Taken from the Obstacle type, so a new waiting reason there does not compile until the table
 * below has words for it.
 */
export type WaitingState = Extract<Obstacle, { is: 'waiting' }>['reason']

/** What somebody who waits reads, as English sentences. */
export interface WaitWords {
  title: string
  reason: string
  /** What happens next; missing while nothing can be promised. */
  next?: string
}

const PLEASE_WAIT = text('Please Wait')
const ANY_MOMENT = text('Starting any moment now…')
const WHEN_IT_STARTS = text("Connected · you'll join automatically when the host starts")
const BY_ITSELF = text("Connected · you'll join automatically, no need to refresh")
/**
 * Five minutes in milliseconds.
 */
const SOON_MS = 5 * 60_000

/**
 * Two states have no next sentence: a room that is switched off and a lost connection.
 */
const WAITING_STATE_COPY: Record<WaitingState, WaitWords> = {
  'not-started': {
    title: PLEASE_WAIT,
    reason: text("The host hasn't started this session yet"),
    next: WHEN_IT_STARTS,
  },
  'switched-off': {
    title: text('This room is turned off'),
    reason: text('Ask the person who shared it for help.'),
  },
  paused: {
    title: PLEASE_WAIT,
    reason: text('The host has paused this live stream'),
    next: text("Connected · you'll join automatically when it goes on"),
  },
  starting: { title: PLEASE_WAIT, reason: ANY_MOMENT, next: WHEN_IT_STARTS },
  'not-let-in': {
    title: PLEASE_WAIT,
    reason: text('The host will let you in soon'),
    next: text("Connected · you'll join as soon as the host lets you in"),
  },
  locked: { title: PLEASE_WAIT, reason: text('The host has locked this session for now'), next: BY_ITSELF },
  'room-busy': {
    title: PLEASE_WAIT,
    reason: text('Another event is still running in this room'),
    next: BY_ITSELF,
  },
  'letting-in': {
    title: PLEASE_WAIT,
    reason: text("Lots of people are arriving at once, so we're bringing everyone in a few at a time"),
    next: BY_ITSELF,
  },
  full: {
    title: text('This session is full right now'),
    reason: text('Every seat is taken. Keep this page open and you will join as soon as one opens up.'),
    next: text("Connected · you'll join automatically when a seat opens up"),
  },
  reconnecting: {
    title: text('Reconnecting…'),
    reason: text(
      "We're having trouble reaching the session. Keep this page open — we'll keep retrying automatically.",
    ),
  },
}

export interface WaitFacts {
  isWebinar?: boolean
  /** The host lets people in one by one. */
  isHeld?: boolean
  /**
   * Null or missing means that the start is unknown, which leaves the standard reason. Zero and
   * negative values count as soon.
   */
  msToStart?: number | null
  /** Its time has passed, and nobody has started it. */
  isMissed?: boolean
  isServiceDown?: boolean
}

export function describeWait(state: WaitingState, facts: WaitFacts = {}): WaitWords {
  const { isWebinar, isHeld, msToStart = null, isMissed, isServiceDown } = facts
  // A copy, since the assignments below would otherwise change the shared table for later calls.
  const words = { ...WAITING_STATE_COPY[state] }
  // The limit is inclusive: 300000 ms before the start reads "any moment now", 300001 ms still
  // says that the host hasn't started.
  if (state === 'not-started' && msToStart !== null && msToStart <= SOON_MS) words.reason = ANY_MOMENT
  if (state === 'not-started' && isHeld)
    words.next = text('Connected · once it starts, the host will let you in')
  // Returns a whole new set of words, so the changes made above for a near start or a held room
  // are dropped and no next sentence is given.
  if (state === 'not-started' && isMissed)
    return { title: text('Waiting for the host to start'), reason: NEVER_STARTED }
  if (state === 'full' && isWebinar) words.title = text('This webinar is full right now')
  // Comes last so that the outage replaces whatever reason was chosen before. The title stays as
  // it is.
  if (isServiceDown)
    words.reason = text(
      'The waiting room is temporarily unavailable. Keep this page open while we reconnect.',
    )
  return words
}
