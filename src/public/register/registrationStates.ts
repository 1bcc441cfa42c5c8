/*
 * Holds the icon, title and texts for each reason a visitor is kept out, and picks the text that
 * fits their situation. `registrationStateOf` finds the entry for a kind, and `chooseBody` then
 * narrows its texts down by three facts: whether emails go out, whether the page still checks by
 * itself, and whether a retry button is shown. The optional texts are exceptions to `body`, so a
 * kind needs only those where `body` would say something untrue.
 */
import {
  Ban,
  CalendarX,
  CircleX,
  DoorClosed,
  Hourglass,
  KeyRound,
  ListOrdered,
  SearchX,
  Ticket,
  Unlink,
  UserX,
  Users,
  type LucideIcon,
} from 'lucide-react'
import { text } from '@/lib/language/text'
import type { EmailSetting } from '../model/page/registrationEmails'

/** The text for a visitor who is not let in. "Retry" bodies: the page has stopped checking. */
export interface RegistrationState {
  /**
   * Drawn above the title by the state card.
   */
  Icon: LucideIcon
  title: string
  /** The title for a meeting, if `title` mentions a webinar. */
  sessionTitle?: string
  /**
   * Required, because `chooseBody` falls back to it when no more specific text is set.
   */
  body: string
  /**
   * Its presence also matters: `RegistrationStatePage` treats a kind as having stopped checking
   * only if this is set, so without it the "Check again" button cannot appear. It may promise an
   * email, since it is the first choice only when the setting is 'on'.
   */
  retryBody?: string
  /**
   * Replaces `body` while the page is still checking, or for kinds that never check, when emails
   * are off.
   */
  emailsOffBody?: string
  /**
   * Used when it is not known whether emails go out, so it should not promise one. It is also the
   * second choice after checking has stopped.
   */
  emailsUnknownBody?: string
  /**
   * For a page that has stopped checking and has a button; also the fallback if the text without a
   * button is missing.
   */
  emailsOffRetryBody?: string
  /**
   * For a page that has stopped checking and has no button, so it must not tell the visitor to
   * press one.
   */
  emailsOffNoRetryBody?: string
  /**
   * As with emails off, but if this is missing `emailsUnknownBody` is tried next.
   */
  emailsUnknownRetryBody?: string
  /**
   * Takes the place of the text above when there is no address to retry.
   */
  emailsUnknownNoRetryBody?: string
}

/**
 * Kept outside the map because it doubles as the answer for unknown kinds.
 */
const FULL: RegistrationState = {
  Icon: Users,
  title: text('This webinar is full'),
  sessionTitle: text('This meeting is full'),
  body: text('Every seat is taken right now. One may free up when somebody leaves.'),
}

/**
 * Goes with the "Check again" button, so it is used only in texts for when that button is there.
 */
const PENDING_CHECK_LATER = text('The host has not approved it yet. Check again in a little while.')
/**
 * The counterpart without a button: the personal link is then the way back.
 */
const PENDING_OPEN_LATER = text('The host has not approved it yet. Open your personal link again later.')
/**
 * Waitlist version of the same pair, again for when the button is shown.
 */
const WAITLIST_CHECK_LATER = text('No seat has opened up for you yet. Check again in a little while.')
const WAITLIST_OPEN_LATER = text('No seat has opened up for you yet. Open your personal link again later.')
/**
 * Serves both 'off' and 'unknown', as the normal text points to a confirmation email that may not
 * exist.
 */
const REGISTER_FOR_LINK = text(
  'Register to get your personal link. If you have one already, open it to join.',
)
/**
 * Avoids "your latest email" for the same reason.
 */
const ASK_FOR_LINK = text(
  'It may be incomplete or replaced by a newer one. Register again, or ask the host for your link.',
)

/** By the `kind` of the state page. */
const REGISTRATION_STATE_KINDS: ReadonlyMap<string, RegistrationState> = new Map(
  Object.entries<RegistrationState>({
    full: FULL,
    'registration-pending': {
      Icon: Hourglass,
      title: text('Your registration is waiting for approval'),
      body: text('Keep this page open and you will be let in once the host approves. We will email you too.'),
      emailsOffBody: text('Keep this page open and you will be let in once the host approves.'),
      emailsUnknownBody: text('Keep this page open and you will be let in once the host approves.'),
      retryBody: text('The host has not approved it yet. We will email you when they do.'),
      emailsOffRetryBody: PENDING_CHECK_LATER,
      emailsOffNoRetryBody: PENDING_OPEN_LATER,
      emailsUnknownRetryBody: PENDING_CHECK_LATER,
      emailsUnknownNoRetryBody: PENDING_OPEN_LATER,
    },
    'registration-waitlisted': {
      Icon: ListOrdered,
      title: text('You are on the waitlist'),
      body: text('Keep this page open and you will be let in if a seat opens up. We will email you too.'),
      emailsOffBody: text('Keep this page open and you will be let in if a seat opens up.'),
      emailsUnknownBody: text('Keep this page open and you will be let in if a seat opens up.'),
      retryBody: text('No seat has opened up for you yet. We will email you if one does.'),
      emailsOffRetryBody: WAITLIST_CHECK_LATER,
      emailsOffNoRetryBody: WAITLIST_OPEN_LATER,
      emailsUnknownRetryBody: WAITLIST_CHECK_LATER,
      emailsUnknownNoRetryBody: WAITLIST_OPEN_LATER,
    },
    'registration-required': {
      Icon: Ticket,
      title: text('Registration is required to watch this webinar.'),
      sessionTitle: text('This meeting needs a registration'),
      body: text(
        'Register to get your personal link. If you already did, open the link in your confirmation email.',
      ),
      emailsOffBody: REGISTER_FOR_LINK,
      emailsUnknownBody: REGISTER_FOR_LINK,
    },
    'link-invalid': {
      Icon: Unlink,
      title: text('This link is no longer valid'),
      body: text(
        'It may be incomplete or replaced by a newer one. Open the link in your latest email, or register again.',
      ),
      emailsOffBody: ASK_FOR_LINK,
      emailsUnknownBody: ASK_FOR_LINK,
    },
    'registration-cancelled': {
      Icon: CircleX,
      title: text('Your registration was cancelled'),
      body: text('This link no longer holds a seat. Contact the host if you still want to attend.'),
    },
    'not-approved': {
      Icon: CircleX,
      title: text('Your registration was not approved'),
      body: text('If you think this was a mistake, contact the host.'),
    },
    'not-let-in': {
      Icon: DoorClosed,
      title: text('We could not let you in'),
      body: text('Open your link again. If that does not help, contact the host.'),
    },
    denied: {
      Icon: DoorClosed,
      title: text('The host did not let you in'),
      body: text('If you think this was a mistake, contact the host.'),
    },
    banned: {
      Icon: Ban,
      title: text('You cannot join this webinar'),
      sessionTitle: text('You cannot join this meeting'),
      body: text('The host has blocked you from this session.'),
    },
    'recently-removed': {
      Icon: UserX,
      title: text('You were just removed from this session'),
      body: text('Wait a moment before you open your link again.'),
    },
    'visit-ended': {
      Icon: DoorClosed,
      title: text('This visit has ended'),
      body: text('Contact the clinic if you need another visit.'),
    },
    'room-closed': {
      Icon: DoorClosed,
      title: text('This room is closed'),
      body: text('Its link no longer works. Ask the host for a new one.'),
    },
    'sign-in-again': {
      Icon: KeyRound,
      title: text('Please sign in again'),
      body: text('You were signed out. Sign in, then open your link again.'),
    },
    'sign-in-first': {
      Icon: KeyRound,
      title: text('This room is private'),
      body: text('Only people with an account get in. Sign in, then open your link again.'),
    },
    'event-cancelled': {
      Icon: CalendarX,
      title: text('This webinar was cancelled'),
      sessionTitle: text('This meeting was cancelled'),
      body: text('The host called it off. There is nothing you need to do.'),
    },
    'event-not-found': {
      Icon: SearchX,
      title: text('We could not find this webinar'),
      sessionTitle: text('We could not find this meeting'),
      body: text('Check your link, or ask the host for a new one.'),
    },
  }),
)

/** The entry of a kind; that of "full" for one that is unknown. */
export const registrationStateOf = (kind: string): RegistrationState =>
  REGISTRATION_STATE_KINDS.get(kind) ?? FULL

/**
 * The circumstances of the page, worked out by the caller; the state entry itself knows nothing of
 * them.
 */
export interface BodyFacts {
  emailSetting: EmailSetting
  /**
   * Expected to be true only for a state with a `retryBody`.
   */
  hasStoppedChecking: boolean
  hasRetryButton: boolean
}

/** Chooses a text that promises no mail that won't come, and mentions no button that is missing. */
export function chooseBody(
  state: RegistrationState,
  { emailSetting, hasStoppedChecking, hasRetryButton }: BodyFacts,
): string {
  // An empty list for 'on' means that `body` is already right.
  const checking = { on: [], off: [state.emailsOffBody], unknown: [state.emailsUnknownBody] }
  // In order of preference. The second entry steps in where a kind lacks the exact text for its
  // button.
  const stopped = {
    on: [],
    off: [hasRetryButton ? state.emailsOffRetryBody : state.emailsOffNoRetryBody, state.emailsOffRetryBody],
    unknown: [
      hasRetryButton ? state.emailsUnknownRetryBody : state.emailsUnknownNoRetryBody,
      state.emailsUnknownBody,
    ],
  }
  // A pending registration with emails off that has stopped checking and has no button yields
  // `PENDING_OPEN_LATER`; with a button, `PENDING_CHECK_LATER`; with emails on, `retryBody`. While
  // still checking with emails off it is `emailsOffBody`.
  const bodies = hasStoppedChecking ? [...stopped[emailSetting], state.retryBody] : checking[emailSetting]
  // Skips the texts a kind leaves undefined, so a cancelled registration gets its `body` whatever
  // the email setting is.
  return bodies.find(Boolean) ?? state.body
}
