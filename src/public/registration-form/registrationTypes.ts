import { recordOf } from '@protocol/fields'
import type { LandingEvent } from '../model/landing/landingEvent'
import type { LandingState } from '../model/landing/landingState'

/** What a visitor has typed. */
export interface TypedValues {
  email: string
  /** The one name field of the editorial look. */
  name: string
  firstName: string
  lastName: string
  company: string
  phone: string
  passcode: string
  custom_fields: Record<string, string>
  smsReminderConsent: boolean
  smsReminderPhone: string
}

/** What is sent: `name` is the full name, whichever fields it was typed into. */
export interface RegistrationFormValues extends TypedValues {
  smsReminderConsentVersion?: string
}

/** What every landing template takes, and hands on to its form. */
export interface LandingProps {
  event: LandingEvent
  eventState: LandingState
  /** Returns the server's outcome; rejects with its `message` and `code`. */
  onRegister: (values: RegistrationFormValues) => Promise<unknown>
  isSubmitting?: boolean
  submitError?: Error | null
  /** Not empty when the page knows that nobody can register now. */
  registrationUnavailableMessage?: string
  /** Whether the form knows a registration: the rest of the page then stops asking for one. */
  isListed?: boolean
  onListed?: (isListed: boolean) => void
}

const OUTCOME_FLAGS = [
  'registered',
  'pending',
  'waitlisted',
  'rejected',
  'cancelled',
  'linkEmailed',
  'confirmationSent',
  'confirmationQueued',
  'registeredBefore',
] as const

/** The answer to a registration or a lookup. */
export type RegistrationOutcome = Record<(typeof OUTCOME_FLAGS)[number], boolean>

/** What an answer does not say is false. */
export const readOutcome = (answer: unknown) =>
  Object.fromEntries(
    OUTCOME_FLAGS.map((flag) => [flag, recordOf(answer)[flag] === true]),
  ) as RegistrationOutcome

export const isWaiting = ({ pending, waitlisted }: RegistrationOutcome): boolean => pending || waitlisted
