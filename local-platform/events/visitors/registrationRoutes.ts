import type { FastifyInstance } from 'fastify'
import { MINUTE_MS } from '@protocol/durations'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { networkOf } from '../../ground/effort'
import { bodyOf, type Fields, normalizeEmail } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { cleanPersonName } from '../../ground/personName'
import { badRequest, notFound, Refusal } from '../../ground/refusal'
import { deviceMarkOf } from '../../live/people/personKey'
import type { Platform } from '../../platform'
import { eventPagesIn, type EventRecord, readFirstText, sessionsIn } from '../eventRecords'
import { asksPasscode, readMailSettings, readRegistrationSettings } from '../eventSettings'
import type { Delivery } from '../mails/deliver'
import { findPublicState } from '../publicEvent'
import { mailWayIn } from '../registrations/approve'
import { isOnlyForReplay, register } from '../registrations/register'
import { registerForReplay } from '../registrations/registerForReplay'
import {
  findRegistration,
  hasSeat,
  type StoredRegistration,
  TURNED_AWAY_STATUSES,
} from '../registrations/registration'
import { countFreeSeats } from '../registrations/seats'
import { needRegistrantEmail, readRegistrant } from './readRegistrant'
import { WrongGuesses } from './wrongGuesses'

/**
 * A person who registers again within this time probably got no answer from the server. They don't
 * need a second mail.
 */
const SAME_TRY_MS = 2 * MINUTE_MS

/** Finds a session by its own id or its page's, and what can be done there now. */
function needEvent(platform: Platform, body: Fields) {
  const state = findPublicState(platform, body.text('meetingId'), null)
  const session = state && sessionsIn(platform).get(readFirstText(state, 'registration_target_id'))
  if (!session) throw notFound('This event is not connected to registration right now.')
  // Registration is optional for an open webinar, but possible.
  return {
    session,
    page: computeEventPageState({ ...state, registration_not_required: false }, platform.clock.now()),
  }
}

/**
 * Somebody's registration for the event as it is now. Who has only signed up for the replay of an earlier date has none
 * for the next one.
 */
function findKnown(platform: Platform, { session, page }: ReturnType<typeof needEvent>, email: string) {
  const found = findRegistration(platform, session.id, email)
  return found && isOnlyForReplay(found, { isForReplay: page.is_ended }) ? null : found
}

const describeStanding = (session: EventRecord, registration: StoredRegistration | null) => ({
  success: true,
  registered: registration !== null && hasSeat(registration),
  pending: registration?.status === 'pending_approval',
  waitlisted: registration?.status === 'waitlisted',
  rejected: registration?.status === 'rejected' || registration?.status === 'removed',
  cancelled: registration?.status === 'cancelled',
  // Approved people get their link by mail, even if the event sends no confirmations.
  registrationEmailsEnabled:
    readMailSettings(session).sendsConfirmation ||
    (registration !== null && hasSeat(registration) && registration.confirmationEmailStatus === 'sent'),
})

/**
 * A campaign's page may offer fewer seats than its session. If the session itself is full, its own
 * rules count, because it may have a waitlist.
 */
const isPageFull = (platform: Platform, session: EventRecord, pageId = '') =>
  eventPagesIn(platform).get(pageId)?.capacityRemaining === 0 && countFreeSeats(platform, session) !== 0

/**
 * Whether somebody has sent their own registration once more, for example because no answer came. Several people may
 * share an address or a browser.
 */
const isSameRegistrant = (platform: Platform, { device, firstName }: StoredRegistration, body: Fields) =>
  device !== undefined &&
  device === deviceMarkOf(platform, body.text('registrationDevice')) &&
  firstName === cleanPersonName(body.text('firstName'))

/**
 * The limit for one network. A full hall shares one, and everybody registers at once when a speaker
 * shows the address.
 */
export const NEWCOMERS = { allowed: 600, windowMs: 10 * MINUTE_MS }

/** How visitors register, and how they find their registration again. */
export function registrationRoutes(api: FastifyInstance, platform: Platform) {
  const { clock, events } = platform
  const limitOf = (allowed: number) => new RateLimit(clock.now, { allowed, windowMs: 10 * MINUTE_MS })
  const guesses = new WrongGuesses(platform)
  const [lookups, linkMails] = [limitOf(30), limitOf(5)]
  const newcomers = new RateLimit(clock.now, NEWCOMERS)
  // These mails go to any address that somebody types.
  const greetings = limitOf(10)
  const limits = [lookups, linkMails, newcomers, greetings]
  events.on('platform.reset', () => limits.forEach((limit) => limit.clear()))

  const needPasscode = (session: EventRecord, body: Fields, caller: string) => {
    const { passcode } = readRegistrationSettings(session)
    const countWrong = guesses.needTry(session.id, caller, normalizeEmail(body.text('email')))
    const typed = (body.text('passcode') || body.text('password')).trim()
    if (typed === passcode) return
    countWrong(typed)
    throw badRequest('That passcode is not right. Please check your invitation.')
  }

  /** Null when this person has had enough links for now. */
  const mailLink = (registration: StoredRegistration): Delivery | null => {
    return linkMails.allow(registration.id) ? mailWayIn(platform, registration, 'link') : null
  }

  const confirmAgain = (session: EventRecord, known: StoredRegistration): Delivery | null => {
    if (!hasSeat(known) || !readMailSettings(session).sendsConfirmation) return null
    const isSameTry = clock.now() - Date.parse(known.registeredAt) < SAME_TRY_MS
    return isSameTry ? (known.confirmationEmailStatus ?? null) : mailLink(known)
  }

  api.post('/auth/pre-register', OPEN_TO_VISITORS, (request) => {
    const body = bodyOf(request)
    const event = needEvent(platform, body)
    const { session, page } = event
    const answer = (registration: StoredRegistration, mail: Delivery | null) => ({
      ...describeStanding(session, registration),
      ended: page.is_ended,
      confirmationSent: mail === 'sent' && hasSeat(registration),
      confirmationQueued: mail === 'retrying',
    })
    if (!page.can_join && !page.is_ended) throw badRequest(page.registration_message)
    if (asksPasscode(platform, session, page.is_ended)) needPasscode(session, body, request.ip)

    // Who is on the list stays on it, also when the event has filled up or closed since.
    const known = findKnown(platform, event, needRegistrantEmail(body))
    if (known && TURNED_AWAY_STATUSES.includes(known.status)) {
      throw badRequest(
        known.status === 'cancelled'
          ? 'This registration was cancelled. Contact the host if you need help.'
          : 'This registration was not approved. Contact the host if you need help.',
      )
    }
    const wantsReplay = page.is_ended && page.can_register
    if (known && (hasSeat(known) || !wantsReplay)) {
      const mail = page.is_ended ? null : confirmAgain(session, known)
      const registeredBefore = !page.is_ended && !isSameRegistrant(platform, known, body)
      return { ...answer(known, mail), registeredBefore }
    }

    const isReplayClosed = page.is_ended && page.registration_state === 'closed'
    if (!page.can_register)
      throw badRequest(page.registration_message, isReplayClosed ? { code: 'REPLAY_SIGNUP_CLOSED' } : {})
    const person = readRegistrant(platform, session, body, page.is_ended)
    countTry(newcomers, networkOf(request.ip))
    countTry(greetings, person.email)
    const isOverLimit = !page.is_ended && isPageFull(platform, session, person.eventId)
    const signUp = page.is_ended ? registerForReplay : register
    const admission = isOverLimit ? null : signUp(platform, session, person)
    if (!admission || admission.result === 'full') {
      throw new Refusal(409, 'This event is full. Ask the host whether another seat can be added.', {
        code: 'WEBINAR_CAPACITY_REACHED',
      })
    }
    return answer(admission.registration, admission.result === 'created' ? admission.mail : null)
  })

  api.post('/auth/check-registration', OPEN_TO_VISITORS, (request) => {
    const body = bodyOf(request)
    const event = needEvent(platform, body)
    const { session, page } = event
    const email = needRegistrantEmail(body)
    countTry(lookups, `${session.id} ${email} ${networkOf(request.ip)}`)
    const known = findKnown(platform, event, email)
    const wantsLink = known !== null && hasSeat(known) && page.can_join && body.flag('sendLink')
    return { ...describeStanding(session, known), linkEmailed: wantsLink && mailLink(known) === 'sent' }
  })
}
