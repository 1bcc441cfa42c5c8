import { text } from '@/lib/language/text'
import { isPastScheduledEnd } from '../model/event-state/eventQuestions'
import { hasNothingLeft, isReplaySignupClosed } from '../model/landing/landingState'
import { type EmailSetting, formatOnOffUnknown } from '../model/page/registrationEmails'
import type { RegistrationFormState } from './RegistrationFlow'
import { isWaiting, type LandingProps } from './registrationTypes'

export type FormFacts = ReturnType<typeof readFormFacts>

/** What the form may offer, by the event and its state alone. */
export function readFormFacts({ event, eventState: state, registrationUnavailableMessage }: LandingProps) {
  const isClosed = state.registration_state === 'closed'
  // People may register for an open webinar, but don't have to.
  const isOptional = event.open_access === true && !state.is_ended && state.registration_state === 'open'
  const unavailableMessage = registrationUnavailableMessage || (isOptional ? '' : state.registration_message)
  const isFull = event.no_seat_left === true && !state.is_ended
  return {
    /** The session that lookups ask for. */
    webinarId: event.registration_target_id ?? '',
    unavailableMessage,
    unavailableLabel: unavailableMessage && chooseUnavailableLabel(state.registration_state),
    /** Nobody can get onto the list any more. */
    isGuestListClosed: isClosed,
    isBlocked: isFull && !event.waitlist_enabled,
    joinsWaitlist: isFull && event.waitlist_enabled === true,
    needsPersonalLink: state.is_live && !event.open_access,
    isReplayRequest: state.is_ended && state.replay_access === 'registration' && !unavailableMessage,
  }
}

/** Hosts who approve people or use a passcode may sell seats: their pages don't say "free". */
export const isFreeForAll = ({ event }: Pick<LandingProps, 'event'>): boolean =>
  event.approval_mode !== 'manual' && !event.require_passcode

function chooseUnavailableLabel(registrationState: string): string {
  if (registrationState === 'not_open') return text('Registration opens soon')
  return registrationState === 'closed' ? text('Registration closed') : text('Registration unavailable')
}

/** The page and the server's answers say whether the host sends mails. The later request counts. */
export function chooseEmailSetting(
  { event }: LandingProps,
  { emailsAnswer }: RegistrationFormState,
): EmailSetting {
  const isAnswerNewer =
    emailsAnswer !== null && emailsAnswer.askedAt >= (event.registration_settings_revision ?? 0)
  return formatOnOffUnknown(
    isAnswerNewer ? emailsAnswer.isEnabled : (event.registration_emails_enabled ?? emailsAnswer?.isEnabled),
  )
}

export type FormView =
  | 'cancelled'
  | 'replay'
  | 'waiting'
  | 'registered'
  | 'over'
  | 'verify'
  | 'open-access'
  | 'closed'
  | 'fields'

/** Chooses what the form shows. The first rule that fits counts. */
export function chooseView(
  { event, eventState: state }: LandingProps,
  form: RegistrationFormState,
): FormView {
  const { standing } = form
  const isListed = standing.at === 'submitted' || standing.at === 'recognized'
  if (isListed && state.is_called_off) return 'cancelled'
  if (standing.at === 'submitted' && isWaiting(standing.outcome)) return 'waiting'
  if (isListed) return state.is_ended ? 'replay' : 'registered'
  if (hasNothingLeft(state)) return 'over'
  if (isReplaySignupClosed(state) || form.isVerifyOpen) return 'verify'
  const isClosed = state.registration_state === 'closed'
  const wasMissed = isClosed && isPastScheduledEnd(event)
  const opensWithoutForm = event.open_access && state.can_join && !state.is_live
  if (opensWithoutForm && !wasMissed && !form.isOptionalOpen) return 'open-access'
  return isClosed && !state.is_ended ? 'closed' : 'fields'
}
