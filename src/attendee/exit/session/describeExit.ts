/*
 * Chooses the words of the exit page from the reason for the exit, the way back, the kind of
 * session and who ended it. The reason is normalised once, and then the headline and the
 * explanation are worked out separately from the same facts. Both are chains of checks in which
 * the first match wins, so the order of the checks is part of the meaning. The texts are marked
 * for translation here and translated where they are shown.
 */
import { toExitReason } from '@/entry/links/exit/exitReasons'
import { text } from '@/lib/language/translate'
import type { ExitKind } from '../exitParams'
import type { WayBack } from '../rejoin/useRejoinCheck'

export interface ExitFacts {
  reason: string
  /**
   * Just the state of the check. Its path or time is shown by the buttons.
   */
  wayBack: WayBack['at']
  isClinicVisit: boolean
  kind: ExitKind
  /** Who ended the meeting; "unknown" while the recap may still say, and when nobody did. */
  endedBy: 'you' | 'host' | 'unknown'
}

interface Headline {
  badge: string
  /**
   * Two parts that are shown on separate lines, the second one muted.
   */
  heading: readonly [string, string]
  isWarning?: true
}

/** What the exit page says. A null explanation is not known yet. */
export interface ExitWords extends Headline {
  explanation: string | null
}

const SESSION_COMPLETE = text('Session complete')
const ENDED_HEADINGS = {
  meeting: {
    you: text('You ended this meeting'),
    host: text('The host ended this meeting'),
    unknown: text('Meeting ended'),
  },
  webinar: {
    you: text('You ended this webinar'),
    host: text('The host ended this webinar'),
    unknown: text('Webinar ended'),
  },
  liveStream: {
    you: text('You ended this live stream'),
    host: text('The host ended this live stream'),
    unknown: text('Live stream ended'),
  },
}
const LEFT_HEADINGS = {
  meeting: text('You left the meeting'),
  webinar: text('You left the webinar'),
  liveStream: text('You left the live stream'),
}
const NO_REJOINING = {
  meeting: text('This meeting has ended, so rejoining is no longer available.'),
  webinar: text('This webinar has ended, so rejoining is no longer available.'),
  liveStream: text('This live stream has ended, so rejoining is no longer available.'),
}
/**
 * Null for "unknown" leaves the sentence out, so the page doesn't name anybody before the recap
 * does.
 */
const ENDED_EXPLANATIONS = {
  you: text('You ended this session for everyone.'),
  host: text('The host ended this session for everyone.'),
  unknown: null,
}
/**
 * Reasons with a sentence of their own. Those not listed, such as "webinar-ended", end up with the
 * general thanks.
 */
const OWN_SENTENCES = new Map([
  ['removed', text('If you think this was a mistake, contact the host.')],
  ['handoff_changed', text('The request that brought you into this visit was changed or withdrawn.')],
  ['session_state_unavailable', text('We lost contact with the session. It may still be running.')],
  ['visit_state_recovering', text('The visit is being restored. Try again in a moment.')],
])

/**
 * Picks the badge and the heading. The last line catches what no check above took, such as a
 * clinic visit that ended.
 */
function headlineOf(facts: ExitFacts): Headline {
  const { reason, wayBack, isClinicVisit, kind, endedBy } = facts
  const ended = ENDED_HEADINGS[kind]
  // Takes exactly two heading parts; the tuple type makes a missing or third one a compile error.
  const says = (badge: string, ...heading: [string, string]) => ({ badge, heading })
  // Once the earlier session is over, the slow connection no longer matters, and the headline
  // falls through to "Session Complete".
  if (reason === 'rate_limited' && wayBack !== 'previous-ended') {
    const words = says(text('Connection Slowed'), text('Connection slowed'), text('You were disconnected'))
    return { ...words, isWarning: true }
  }
  if (reason === 'removed')
    return says(text('Removed by the host'), text('The host removed you'), text('from this session'))
  if (reason === 'handoff_changed')
    return says(text('Specialist request ended'), text('Specialist request ended'), SESSION_COMPLETE)
  if (reason === 'webinar-ended') {
    // This reason can come with the kind "meeting", which would give the wrong noun. It then uses
    // the webinar's words, while a live stream keeps its own.
    const { unknown, host } = ENDED_HEADINGS[kind === 'liveStream' ? kind : 'webinar']
    return says(unknown, endedBy === 'unknown' ? unknown : host, text('Thanks for coming'))
  }
  if (reason === 'ended' && !isClinicVisit)
    return says(ended.unknown, ended[endedBy], text('See you next time'))
  // Invites people back only while the session may still run. Somebody who left and whose way back
  // is "over" gets "Thanks for joining" instead.
  if (reason === 'left' && !['ended', 'previous-ended', 'over'].includes(wayBack))
    return says(text('You Left'), LEFT_HEADINGS[kind], text('Ready when you are'))
  return says(text('Session Complete'), text('Thanks for joining'), SESSION_COMPLETE)
}

function explanationOf(facts: ExitFacts): string | null {
  const { reason, wayBack, isClinicVisit, endedBy } = facts
  // These three states come before the reason, because an ended session makes advice on rejoining
  // obsolete. For example, "rate_limited" with "previous-ended" tells of the next session and not
  // of the invite link.
  if (wayBack === 'ended') return NO_REJOINING[facts.kind]
  if (wayBack === 'over') return text('This session has ended. You can return to the room.')
  if (wayBack === 'previous-ended')
    return text(
      'This session has ended. You can return to the room to wait for the host to start the next one.',
    )
  if (reason === 'rate_limited')
    return text(
      'Your connection was sending too many requests and was disconnected to protect the session. You can rejoin using the same invite link.',
    )
  if (reason === 'left') {
    if (wayBack === 'locked')
      return text('The host has locked this room, so no one new can come in right now.')
    // The page's buttons say what is going on.
    if (wayBack === 'checking' || wayBack === 'stalled' || wayBack === 'held') return null
    // What remains here besides "live" are states with no link to offer.
    return wayBack === 'live'
      ? text('Use the same link to rejoin.')
      : text(
          'The rejoin link for this session is not available, so head back when you are ready. Thank you for taking part.',
        )
  }
  // "ended" is settled here and never reaches the map below.
  if (reason === 'ended') return isClinicVisit ? text('This visit has ended.') : ENDED_EXPLANATIONS[endedBy]
  return OWN_SENTENCES.get(reason) ?? text('Thank you for taking part in this session.')
}

/** Badge, heading and sentence of the exit page, in English. */
export function describeExit(given: ExitFacts): ExitWords {
  // Normalised before both helpers run, so that headline and explanation can't judge different
  // reasons.
  const facts = { ...given, reason: toExitReason(given.reason) }
  return { ...headlineOf(facts), explanation: explanationOf(facts) }
}
