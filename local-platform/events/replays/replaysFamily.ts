/*
 * Lets visitors watch an event's replay through two doors that share one path: `admit` finds the
 * event, checks the passcode, finds or makes a registration and hands it to `openReplay`. The
 * doors differ in whether they may sign somebody up. `openReplay` checks the seat, marks the
 * registrant as a viewer and returns an address made for that registration. Wrong guesses and new
 * sign-ups are limited by counters that all requests share.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { text } from '@/lib/language/text'
import { normalizeEventStatus } from '@/public/model/event-state/normalizeEventStatus'
import { toInstant } from '@/public/model/eventFields'
import { networkOf } from '../../ground/effort'
import { bodyOf, normalizeEmail } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { forbidden, notFound, Refusal } from '../../ground/refusal'
import type { Family, Platform } from '../../platform'
import { videoAddressOf } from '../../workspace/recordings/files/videoAddress'
import { readFirstText, sessionsIn } from '../eventRecords'
import { readRegistrationSettings } from '../eventSettings'
import { findPublicState } from '../publicEvent'
import { changeRegistration } from '../registrations/decisions'
import { openRegistrationLink } from '../registrations/personalLinks'
import { registerForReplay } from '../registrations/registerForReplay'
import {
  findRegistration,
  hasSeat,
  registrationsIn,
  type StoredRegistration,
} from '../registrations/registration'
import { needRegistrantEmail, needRegistrantName } from '../visitors/readRegistrant'
import { NEWCOMERS } from '../visitors/registrationRoutes'
import { WrongGuesses } from '../visitors/wrongGuesses'
import { findReplayFor } from './replayAccess'

/** An event with a replay for its registrants. Pages tell these refusals apart by their words. */
function needReplay(platform: Platform, id: string) {
  const now = platform.clock.now()
  const state = findPublicState(platform, id, null)
  // Goes on with the session that the state names, because registrations and passcode belong to
  // that one.
  const session = state && sessionsIn(platform).get(readFirstText(state, 'registration_target_id'))
  if (!session || state.replay_access !== 'registration') throw notFound('Webinar not found')
  const isOver = normalizeEventStatus(state, now) === 'ended'
  // A series with new dates isn't over, but may keep its replay for earlier registrants. They pass
  // here, and `findReplayFor` sorts out who registered in time.
  if (!isOver && !session.replayKeptSince)
    throw new Refusal(409, 'The replay opens once the webinar has ended.')
  if ((toInstant(state.replay_available_until) ?? Infinity) <= now)
    throw new Refusal(410, 'This replay is no longer available.')
  // Sign-up needs an event that is over, so a replay kept through new dates takes no newcomers.
  return { session, isSignupOpen: isOver && state.replay_signup === true }
}

function needSeat(registration: StoredRegistration) {
  const { status } = registration
  if (status === 'pending_approval') throw forbidden('This registration is waiting for approval.')
  if (status === 'waitlisted') throw forbidden('There was no seat for this registration.')
  if (status === 'cancelled') throw forbidden('This registration was cancelled.')
  if (!hasSeat(registration)) throw forbidden('This registration was not approved.')
}

/** Gives a registrant the address of the replay, and counts them among its viewers. */
export function openReplay(platform: Platform, registration: StoredRegistration) {
  needSeat(registration)
  const { id: registrationId, webinarId, ownerId, attendedLive, manualStatusOverride, status } = registration
  const recording = findReplayFor(platform, registrationId)
  // Nothing to watch yet, or not for this person: the caller must look for `recording`, as success
  // alone promises no address. Nobody is counted as a viewer here.
  if (!recording) return { success: true }
  // Live attendance and a status set by hand say more than having watched the replay, so they
  // stay.
  if (!attendedLive && !manualStatusOverride && status !== 'replay_viewer')
    changeRegistration(platform, registrationId, { status: 'replay_viewer' }, 'attendance')
  registrationsIn(platform).update(registrationId, { watchedReplay: true })
  platform.events.announce('replay.viewed', ownerId ?? '', {
    recordingId: recording.id,
    webinarId,
    registrationId,
  })
  return {
    success: true,
    recording: videoAddressOf(platform, recording.id, { caller: null, registrationId }),
  }
}

function replayRoutes(api: FastifyInstance, platform: Platform) {
  const guesses = new WrongGuesses(platform)
  const signUps = new RateLimit(platform.clock.now, NEWCOMERS)
  platform.events.on('platform.reset', () => signUps.clear())

  function admit(request: FastifyRequest, wantsSignUp: boolean) {
    const body = bodyOf(request)
    const { session, isSignupOpen } = needReplay(platform, body.text('meetingId'))
    // Comes before the passcode is compared; otherwise somebody over the limit could go on
    // guessing.
    const countWrong = guesses.needTry(session.id, request.ip, normalizeEmail(body.text('email')))
    const wrongTry = (guess: string, message: string) => {
      countWrong(guess)
      return forbidden(message)
    }

    const [passcode, typed] = [readRegistrationSettings(session).passcode, body.text('passcode').trim()]
    // A missing passcode is no guess and isn't counted.
    if (passcode && !typed) throw forbidden('Enter the passcode to watch this replay.')
    if (passcode && typed !== passcode) throw wrongTry(typed, text('Invalid passcode'))

    const own = openRegistrationLink(platform, body.text('registrationToken'))?.registration
    // A personal link replaces the email address, not the passcode. One for another event is
    // passed over, and the email address decides.
    if (own?.webinarId === session.id) return openReplay(platform, own)
    const email = needRegistrantEmail(body)
    if (wantsSignUp && isSignupOpen) {
      const name = needRegistrantName(body)
      // Counts newcomers only, so registrants who come again don't use up the sign-ups of their
      // network.
      if (!findRegistration(platform, session.id, email)) countTry(signUps, networkOf(request.ip))
      registerForReplay(platform, session, { email, ...name })
    }
    // Looked up after the sign-up, so that `openReplay` sees the seat it may just have given.
    const registration = findRegistration(platform, session.id, email)
    if (!registration) throw wrongTry(email, text('This email is not registered for this event.'))
    return openReplay(platform, registration)
  }

  api.post('/auth/verify-replay-access', OPEN_TO_VISITORS, (request) => admit(request, false))
  api.post('/auth/post-register', OPEN_TO_VISITORS, (request) => admit(request, true))
}

/** The doors to the replay of an event: a registered email address, or a sign-up after its end. */
export const replaysFamily: Family = { routes: replayRoutes }
