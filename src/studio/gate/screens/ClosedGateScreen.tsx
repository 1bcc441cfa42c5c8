/*
 * Explains why somebody isn't taken into a room, or asks what they want to do next, with every
 * screen drawn by `StudioStatusScreen`. For a closed gate, the state picks the icon and wording
 * from a table, and `actionOf` separately picks the button from the state and from what the caller
 * can offer. The lost sign-in and the choice of a session report back through callbacks and keep
 * no state here. Strings passed to the status screen are wrapped in `text`, while fixed labels
 * rendered here go through `t`.
 */
import {
  Ban,
  CalendarX,
  CircleCheck,
  DoorOpen,
  Hourglass,
  KeyRound,
  Link2Off,
  SearchX,
  type LucideIcon,
} from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { registerPageUrl } from '@/entry/links/refusals/refusalScreens'
import { StudioStatusScreen, type StudioStatusScreenProps } from '@/entry/status-screens/StudioStatusScreen'
import { text, useTranslation } from '@/lib/language/translate'
import { openSignIn } from '@/lib/links/openSignIn'
import type { EntryGateState } from '../lookups/entryGateState'
import type { LinkChoice } from '../lookups/lookUpRoom'

export type ScreenBrand = Pick<StudioStatusScreenProps, 'brandName' | 'loaderBrand'>

/**
 * The gate's own states don't include `missing`, so it is added here to give it a screen like the
 * others.
 */
type ClosedState = EntryGateState | 'missing'

const CONTACT_THE_HOST = text('If you think this is a mistake, please contact the host.')
/**
 * Shared by the two registration states for which `actionOf` returns no button.
 */
const OPENS_BY_ITSELF = text('Keep this page open. It lets you in as soon as the host does.')

/**
 * The `Record` type makes a state without an entry a compile error. The order within each tuple
 * matters, because `ClosedGateScreen` unpacks it by position.
 */
const SCREENS: Record<ClosedState, [icon: LucideIcon, title: string, description: string]> = {
  missing: [
    SearchX,
    text('We could not find this room'),
    text('Check the link, or ask the host to send it again.'),
  ],
  deleted: [SearchX, text('This room is no longer available'), text('Ask the host for a new link.')],
  ended: [CircleCheck, text('Session ended'), text('The host has ended this session.')],
  'registration-pending': [Hourglass, text('Waiting for registration approval'), OPENS_BY_ITSELF],
  'registration-waitlisted': [Hourglass, text("You're on the waitlist"), OPENS_BY_ITSELF],
  'event-cancelled': [CalendarX, text('This event was cancelled'), CONTACT_THE_HOST],
  'visit-cancelled': [
    CalendarX,
    text('This visit was cancelled'),
    text('If you think this is a mistake, please contact your clinic.'),
  ],
  'visit-moved': [
    DoorOpen,
    text('This link no longer opens your visit'),
    text('Use the link in your newest invitation, or ask your clinic for it.'),
  ],
  'event-moved': [
    DoorOpen,
    text('This link no longer opens the meeting'),
    text('Use the link in your newest invitation, or ask the host for it.'),
  ],
  'registration-cancelled': [CalendarX, text('Your registration was cancelled'), CONTACT_THE_HOST],
  'not-approved': [Ban, text("Your registration wasn't approved"), CONTACT_THE_HOST],
  'link-invalid': [Link2Off, text("That join link didn't work"), text('Register again to get a fresh link.')],
  'registration-unavailable': [Link2Off, text('This registration is not available'), CONTACT_THE_HOST],
}

interface ClosedGateScreenProps extends ScreenBrand {
  state: ClosedState
  /**
   * May be empty, in which case an invalid link offers the way home instead of registration.
   */
  webinarId: string
  /** Present if the room may hold another meeting. */
  onWaitForNext?: () => void
}

/**
 * The first match wins, and a state whose condition isn't met falls through to the last line. For
 * example, `ended` with `onWaitForNext` offers the next session, but without it "Return to home".
 */
function actionOf({ state, webinarId, onWaitForNext }: ClosedGateScreenProps) {
  if (state === 'ended' && onWaitForNext)
    return { actionLabel: text('Join the next session'), onAction: onWaitForNext }
  // No other meeting may be planned, but hosts also agree on a new time without planning it, and
  // use the same link.
  if ((state === 'event-cancelled' || state === 'event-moved') && onWaitForNext)
    return { actionLabel: text('Wait for the host anyway'), onAction: onWaitForNext }
  if (state === 'link-invalid' && webinarId)
    return {
      actionLabel: text('Register'),
      // Assigning the location loads the page afresh, so nothing held in memory by the Studio
      // carries over.
      onAction: () => window.location.assign(registerPageUrl(webinarId)),
    }
  // An empty object adds no action when it is spread into the screen's props. These people are
  // told to keep the page open, and a button leading away would contradict that.
  if (state === 'registration-pending' || state === 'registration-waitlisted') return {}
  return { actionLabel: text('Return to home'), onAction: () => window.location.assign('/') }
}

/** Says why a link leads into no room. */
export function ClosedGateScreen(props: ClosedGateScreenProps) {
  const { state, brandName, loaderBrand } = props
  const [icon, title, description] = SCREENS[state]
  return <StudioStatusScreen {...{ icon, title, description, brandName, loaderBrand }} {...actionOf(props)} />
}

interface LostSignInScreenProps extends ScreenBrand {
  /**
   * Called when the person gives up their account for this visit; the caller has to carry on with
   * the entry.
   */
  onGoOnAsGuest: () => void
}

/** For somebody who reloads the room that they had entered with their account, and is signed out by now. */
export function LostSignInScreen({ onGoOnAsGuest, ...brand }: LostSignInScreenProps) {
  const t = useTranslation()
  return (
    <StudioStatusScreen
      icon={KeyRound}
      title={text("You're signed out")}
      description={text('Sign in again to come back to this room as yourself. A guest has no host controls.')}
      actionLabel={text('Sign in')}
      onAction={openSignIn}
      footer={
        <Button variant="ghost" size="lg" onClick={onGoOnAsGuest}>
          {t('Continue as a guest')}
        </Button>
      }
      {...brand}
    />
  )
}

/** Asks which of the sessions behind one link is meant. */
export function LinkChoiceScreen({
  choices,
  onPick,
}: {
  choices: LinkChoice[]
  onPick: (pick: string) => void
}) {
  const t = useTranslation()
  // `pick` serves both as React's key and as the answer handed to `onPick`, so it has to be unique
  // among the choices. A choice with an empty title is labelled "Session".
  const buttons = choices.map(({ pick, title }) => (
    <Button key={pick} variant="outline" size="lg" wrap onClick={() => onPick(pick)}>
      {title || t('Session')}
    </Button>
  ))
  return (
    <StudioStatusScreen
      title={text('Which session would you like to join?')}
      description={text('This link leads to more than one.')}
      footer={<div className="flex w-full max-w-sm flex-col gap-2">{buttons}</div>}
    />
  )
}
