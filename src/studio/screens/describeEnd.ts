import { text } from '@/lib/language/translate'
import { isOwnScreenReason } from '../session/routing/routeForcedLeave'

type Words = readonly [title: string, message: string]

const SESSION_ENDED = text('Session ended')
const NO_SEAT = text(
  'Every seat is taken right now. Seats open up when people leave, so please try again in a few minutes.',
)

const WORDS: ReadonlyMap<string, Words> = new Map([
  [
    'handoff_changed',
    [
      text('Specialist request ended'),
      text('This specialist request is no longer available. Ask the doctor for a new invitation.'),
    ],
  ],
  [
    'joined-from-another-device',
    [
      text('Session opened elsewhere'),
      text('This session was opened in another tab or device, so this connection was closed.'),
    ],
  ],
  ['webinar-ended', [text('Webinar ended'), text('The host has ended this webinar.')]],
  [
    'registration_not_approved',
    [
      text("Your registration wasn't approved"),
      text(
        "The host wasn't able to approve your registration for this webinar. If you think this is a mistake, please contact the host.",
      ),
    ],
  ],
  [
    'registration_cancelled',
    [
      text('Your registration was cancelled'),
      text(
        'Your registration for this webinar was cancelled. If you think this is a mistake, please contact the host.',
      ),
    ],
  ],
  [
    'registration_pending',
    [
      text('Waiting for registration approval'),
      text("The host hasn't approved your registration yet. One moment while we show you where it stands."),
    ],
  ],
  [
    'registration_waitlisted',
    [
      text("You're on the waitlist"),
      text(
        'This webinar is full, but your place on the waitlist is saved. One moment while we show you where it stands.',
      ),
    ],
  ],
  [
    'interactive-capacity-overflow',
    [
      text('Switching to view-only'),
      text("The interactive seats are full. You're being moved into the live audience now."),
    ],
  ],
  [
    'privacy_auth_required',
    [
      text('Authentication required'),
      text('This session requires authentication. Please sign in or enter the session password to join.'),
    ],
  ],
  [
    'registration_seat_in_use',
    [
      text("You're already in this webinar"),
      text('Your seat is open on another device. One moment while we show you your options.'),
    ],
  ],
  [
    'rate_limited',
    [
      text('Connection slowed'),
      text('Too many requests were sent from this connection. Please wait a moment and try rejoining.'),
    ],
  ],
  [
    'session_state_unavailable',
    [
      text('Room could not start securely'),
      text("We couldn't save this session's settings. Please wait a moment and try again."),
    ],
  ],
  [
    'webinar_occurrence_active',
    [
      text('Another session is using this room'),
      text('End that session before starting this one, then try rejoining.'),
    ],
  ],
  [
    'visit_state_recovering',
    [
      text('Visit connection needs attention'),
      text('Your camera and microphone are off. Try rejoining, or contact the clinic.'),
    ],
  ],
])

interface EndFacts {
  isEnded: boolean
  /** Why the room put this page out; empty when it did not. */
  reason: string
  wasLinkPresented: boolean
  isWebinar: boolean
  canManage: boolean
}

function wordsFor({ reason, wasLinkPresented, isWebinar }: EndFacts): Words {
  if (reason === 'webinar-capacity-reached' || reason === 'capacity-reached')
    return [isWebinar ? text('This webinar is full') : text('This session is full'), NO_SEAT]
  if (reason === 'registration_link_invalid')
    return wasLinkPresented
      ? [
          text("That join link didn't work"),
          text('Taking you to the registration page, where you can get a fresh link.'),
        ]
      : [
          text('This webinar is for registered guests'),
          text('Taking you to the registration page. It only takes a moment.'),
        ]
  return WORDS.get(reason) ?? [SESSION_ENDED, text('You have been removed from this session.')]
}

/** What the end screen says, and whether a way back in is worth offering. */
export function describeEnd(facts: EndFacts) {
  const { reason, canManage } = facts
  const isHostEnded = facts.isEnded && !isOwnScreenReason(reason)
  const [title, message] = isHostEnded
    ? [SESSION_ENDED, text('The host has ended this session.')]
    : wordsFor(facts)
  const mayPass =
    ['visit_state_recovering', 'webinar_occurrence_active'].includes(reason) ||
    (canManage && ['rate_limited', 'session_state_unavailable'].includes(reason))
  return { title, message, isHostEnded, offersRejoin: mayPass && !isHostEnded }
}
