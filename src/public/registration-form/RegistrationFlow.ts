import { recordOf, textOf } from '@protocol/fields'
import { statusOf } from '@/lib/api/ApiError'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { createLiveRecord } from '@/lib/live/Live'
import {
  forgetRegistration,
  readRememberedRegistration,
  rememberRegistration,
} from '../model/page/registrationMemory'
import { SMS_REMINDER_CONSENT_VERSION } from '../model/page/smsReminders'
import {
  clearReplayAccessEmail,
  readReplayAccessEmail,
  registrationOutcomeEnded,
  storeReplayAccessEmail,
} from '../model/replay/replayAccess'
import { readFormFacts } from './formFacts'
import {
  isWaiting,
  type LandingProps,
  readOutcome,
  type RegistrationFormValues,
  type RegistrationOutcome,
  type TypedValues,
} from './registrationTypes'

/** What is known of the typed address. "submitted": it was registered on this page; the others come from a lookup. */
type Standing =
  | { at: 'unknown' | 'recognized' | 'not-listed' }
  | { at: 'submitted' | 'waiting'; outcome: RegistrationOutcome }

interface Problem {
  kind: 'error' | 'full' | 'replay-closed'
  message: string
}

export interface RegistrationFormState {
  values: TypedValues
  standing: Standing
  problem: Problem | null
  request: 'registering' | 'verifying' | null
  hasLookupFailed: boolean
  isVerifyOpen: boolean
  /** The visitor has chosen to register although the webinar is open to everybody. */
  isOptionalOpen: boolean
  linkMail: 'sending' | 'sent' | 'error' | null
  /** The server's last answer on whether the host sends mails. */
  emailsAnswer: { isEnabled: boolean; askedAt: number } | null
}

const NOBODY = { email: '', name: '', firstName: '', lastName: '' }
const UNKNOWN: Standing = { at: 'unknown' }

const START: RegistrationFormState = {
  values: {
    ...NOBODY,
    company: '',
    phone: '',
    passcode: '',
    custom_fields: {},
    smsReminderConsent: false,
    smsReminderPhone: '',
  },
  standing: UNKNOWN,
  problem: null,
  request: null,
  hasLookupFailed: false,
  isVerifyOpen: false,
  isOptionalOpen: false,
  linkMail: null,
  emailsAnswer: null,
}

const PROBLEM_KINDS = new Map<unknown, Problem['kind']>([
  ['WEBINAR_CAPACITY_REACHED', 'full'],
  ['REPLAY_SIGNUP_CLOSED', 'replay-closed'],
])

export const EVENT_IS_FULL = text('This event is full.')
export const SAVING_FAILED = text('Something went wrong while saving your registration.')

const fullNameOf = ({ name, firstName, lastName }: TypedValues) =>
  name.trim() || `${firstName.trim()} ${lastName.trim()}`.trim()

function describeRefusedLookup(
  { rejected, cancelled }: RegistrationOutcome,
  isGuestListClosed: boolean,
): string {
  if (rejected) return text('This registration was not approved. Contact the host if you need help.')
  if (cancelled) return text('This registration was cancelled. Contact the host if you need help.')
  return isGuestListClosed
    ? text(
        "We couldn't find that email on the guest list. Try the email your registration went to, or ask your host to add you.",
      )
    : text("We couldn't find a registration for that email. Please register below.")
}

const describeFailedLookup = (error: unknown): string =>
  statusOf(error) === 404
    ? text(
        'This event is not connected to registration right now. Please use the event link again or contact the host.',
      )
    : text('Could not verify your registration. Please try again.')

/** One visitor's way through the registration form: what they typed, what was sent, and what the server said. */
export class RegistrationFlow {
  readonly state = createLiveRecord<RegistrationFormState>(START)
  readonly #lookups = createStillWanted()
  #page: LandingProps

  constructor(page: LandingProps) {
    this.#page = page
  }

  /** Takes over the page's newest record and callback. */
  follow(page: LandingProps) {
    this.#page = page
  }

  /**
   * Fills in the person who registered on this device or has opened the replay in this tab, and asks
   * the server whether they still are registered. Call the answer to stop that.
   */
  recall(hasOneNameField: boolean): () => void {
    const { id } = this.#page.event
    const { webinarId } = this.#facts
    const remembered = id ? readRememberedRegistration(id) : null
    const email = remembered?.email || (webinarId && readReplayAccessEmail(webinarId))
    if (email && webinarId) {
      const name = remembered?.name === email ? '' : textOf(remembered?.name)
      const [firstName = '', ...others] = name.split(' ')
      this.type({
        email,
        ...(hasOneNameField ? { name } : { firstName, lastName: others.join(' ') }),
      })
      void this.#lookUp({ isQuiet: true, sendLink: false })
    }
    return this.#lookups.end
  }

  type = (changes: Partial<TypedValues>) => {
    // The confirmation names what was sent.
    if (this.state.get().request === 'registering') return
    if ('email' in changes) this.#dropLookup()
    const values = { ...this.#values, ...changes }
    this.state.patch({ values: { ...values, passcode: values.passcode.replace(/\D/g, '').slice(0, 4) } })
  }

  submit = async () => {
    const facts = this.#facts
    if (facts.unavailableMessage || this.state.get().request === 'registering' || this.#page.isSubmitting)
      return
    const values = this.#valuesToSend()
    if (facts.isBlocked) return this.#tell(EVENT_IS_FULL)
    if (values.smsReminderConsent && !values.smsReminderPhone) {
      return this.#tell(text('Enter a mobile number for text reminders, or untick the box.'))
    }
    this.#lookups.end()
    this.state.patch({ request: 'registering', problem: null })
    const askedAt = performance.now()
    try {
      const answer = await this.#page.onRegister(values)
      this.#noteEmailSetting(answer, askedAt)
      this.state.patch({ request: null, standing: { at: 'submitted', outcome: readOutcome(answer) } })
      this.#remember(values.email, registrationOutcomeEnded(answer, this.#page.eventState.is_ended))
    } catch (error) {
      const { message, code, status } = recordOf(error)
      const problem = { kind: PROBLEM_KINDS.get(code) ?? 'error', message: textOf(message) || SAVING_FAILED }
      this.state.patch({ request: null, problem })
      // Without an answer, the registration may have been saved: look it up.
      if (!status && facts.webinarId) await this.#lookUp({ isQuiet: true, sendLink: false })
    }
  }

  /** Looks the typed address up, and has its personal link mailed. */
  verify = () => this.#lookUp({ isQuiet: false, sendLink: true })

  /** For somebody who waits: asks whether the host has decided. */
  checkAgain = () => this.#lookUp({ isQuiet: false, sendLink: false })

  emailJoinLink = async () => {
    const [{ webinarId }, email] = [this.#facts, this.#email]
    if (!email || !webinarId || this.state.get().linkMail === 'sending') return
    this.state.patch({ linkMail: 'sending' })
    const askedAt = performance.now()
    const answer = await webinarsApi.checkRegistration({ webinarId, email, sendLink: true }).catch(() => null)
    if (email !== this.#email) return
    this.#noteEmailSetting(answer, askedAt)
    const outcome = readOutcome(answer)
    // The host may have taken their seat since the page was opened.
    const hasLostSeat = outcome.cancelled || outcome.rejected || isWaiting(outcome)
    const mailed = outcome.linkEmailed ? 'sent' : 'error'
    this.state.patch({ linkMail: hasLostSeat ? null : mailed })
    if (hasLostSeat) this.#applyLookup(outcome, { isQuiet: false, sendLink: false })
  }

  setVerifyOpen = (isVerifyOpen: boolean) => this.state.patch({ isVerifyOpen, problem: null, linkMail: null })

  setOptionalOpen = (isOptionalOpen: boolean) => this.state.patch({ isOptionalOpen, problem: null })

  /** Empties address and names; the other answers stay. */
  clearIdentity = () => {
    this.type(NOBODY)
    this.state.patch({ standing: UNKNOWN, problem: null, linkMail: null })
  }

  /** Does the same, and also makes this device forget who registered on it. */
  resetRegistrant = () => {
    const { id = '' } = this.#page.event
    forgetRegistration(id)
    for (const key of [this.#facts.webinarId, id]) clearReplayAccessEmail(key)
    this.clearIdentity()
    this.state.patch({ isVerifyOpen: false })
  }

  get #facts() {
    return readFormFacts(this.#page)
  }

  get #values() {
    return this.state.get().values
  }

  get #email() {
    return this.#values.email.trim().toLowerCase()
  }

  #tell(message: string) {
    this.state.patch({ problem: { kind: 'error', message } })
  }

  #valuesToSend(): RegistrationFormValues {
    const values = this.#values
    const agrees = this.#page.event.sms_reminders_offered === true && values.smsReminderConsent
    return {
      ...values,
      name: fullNameOf(values) || (this.state.get().isVerifyOpen ? values.email.trim() : ''),
      smsReminderConsent: agrees,
      smsReminderPhone: agrees ? values.smsReminderPhone.trim() : '',
      ...(agrees && { smsReminderConsentVersion: SMS_REMINDER_CONSENT_VERSION }),
    }
  }

  #noteEmailSetting(answer: unknown, askedAt: number) {
    const isEnabled = recordOf(answer).registrationEmailsEnabled
    if (typeof isEnabled === 'boolean') this.state.patch({ emailsAnswer: { isEnabled, askedAt } })
  }

  #remember(email: string, mayWatchReplay: boolean) {
    const { id } = this.#page.event
    if (!id || !email) return
    rememberRegistration(id, email, fullNameOf(this.#values) || email)
    if (mayWatchReplay) storeReplayAccessEmail(this.#facts.webinarId || id, email.trim())
  }

  #dropLookup() {
    this.#lookups.end()
    const { request } = this.state.get()
    this.state.patch({
      standing: UNKNOWN,
      hasLookupFailed: false,
      request: request === 'verifying' ? null : request,
    })
  }

  /** A quiet lookup runs while the visitor types. They see only a registration that it finds. */
  async #lookUp({ isQuiet, sendLink }: { isQuiet: boolean; sendLink: boolean }) {
    const [{ webinarId }, email] = [this.#facts, this.#email]
    if (!email.includes('@') || !webinarId) return this.#tell(text('Enter the email you registered with.'))
    const signal = this.#lookups.begin()
    if (!isQuiet) this.state.patch({ request: 'verifying', problem: null })
    const askedAt = performance.now()
    try {
      const answer = await webinarsApi.checkRegistration({ webinarId, email, signal, sendLink })
      if (signal.aborted) return
      this.#noteEmailSetting(answer, askedAt)
      this.state.patch({ request: null, hasLookupFailed: false })
      this.#applyLookup(readOutcome(answer), { isQuiet, sendLink })
    } catch (error) {
      if (signal.aborted) return
      // If the registration has failed, its own message is enough.
      this.state.patch({ request: null, hasLookupFailed: this.state.get().problem === null })
      if (!isQuiet) this.#tell(describeFailedLookup(error))
    }
  }

  #applyLookup(outcome: RegistrationOutcome, { isQuiet, sendLink }: { isQuiet: boolean; sendLink: boolean }) {
    if (outcome.registered && !outcome.cancelled) {
      const mailed = outcome.linkEmailed ? 'sent' : 'error'
      const linkMail = sendLink ? mailed : null
      this.state.patch({ standing: { at: 'recognized' }, isVerifyOpen: false, problem: null, linkMail })
      // Others may use this device: an address that only opened the replay is known in its tab alone.
      const isOfTab = isQuiet && this.#email === readReplayAccessEmail(this.#facts.webinarId).toLowerCase()
      if (!isOfTab) this.#remember(this.#email, this.#page.eventState.is_ended)
    } else if (isWaiting(outcome)) {
      // Somebody who comes back sees the state of their registration, not the form.
      const isBack = isQuiet && !this.#page.eventState.is_ended
      const at = isBack || this.state.get().standing.at === 'submitted' ? 'submitted' : 'waiting'
      this.state.patch({ standing: { at, outcome }, problem: null })
    } else {
      this.state.patch({ standing: { at: 'not-listed' } })
      if (!isQuiet) this.#tell(describeRefusedLookup(outcome, this.#facts.isGuestListClosed))
    }
  }
}
