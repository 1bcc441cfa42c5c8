/*
 * Answers what visitors ask about an event or a personal link over HTTP, and ties events to the
 * live rooms. Setting up the routes also starts the parts that follow rooms, send timed mails and
 * move up waitlists. It then assigns functions to the platform's live object, through which rooms
 * ask about registrations, addresses and sessions ahead. A personal link is tried as a speaker's
 * first and as a registrant's second. A token that opens neither is refused with an error, while a
 * known one that doesn't fit the event gets an ordinary answer with `success: false`.
 */
import type { FastifyRequest } from 'fastify'
import { queryOf, type IdRequest } from '../ground/http/fields'
import { notFound } from '../ground/refusal'
import { liveOf } from '../live/live'
import type { Family, Platform } from '../platform'
import {
  beginAskedEvent,
  checkPersonalLink,
  isOnNow,
  isSessionAhead,
  NEXT_WITHIN_MS,
} from './checkPersonalLink'
import { isSessionOf, readFirstText, sessionsIn } from './eventRecords'
import { followRooms, isTakenUpAgain } from './followRooms'
import { sendTimedMails } from './mails/timedMails'
import {
  findEventState,
  findPublicEvent,
  findPublicState,
  findWebinarOfRoom,
  listPublicWebinars,
} from './publicEvent'
import { moveUpWaitlists } from './registrations/moveUpWaitlist'
import { openRegistrationLink } from './registrations/personalLinks'
import { hasSeat, registrationsIn } from './registrations/registration'
import { seedEvents } from './seedEvents'
import { openSpeakerLink, type Speaker, speakersIn } from './speakers/speakers'
import { findViewerStatus } from './viewerStatus'
import { landingViewRoutes } from './visitors/landingViews'
import { registrationRoutes } from './visitors/registrationRoutes'
import { seedLandingPages } from './visitors/seedLandingPages'
import { showRecordsToVisitors } from './visitors/shownRecords'
import { textUpdateRoutes } from './visitors/textUpdateRoutes'

type LinkRequest = FastifyRequest<{ Params: { id: string; token: string } }>

/** What visitors and registered people learn of an event before they are let in. */
export const eventsFamily: Family = {
  routes(api, platform) {
    api.get('/auth/webinar/:id/public', (request: IdRequest) => {
      const { id } = request.params
      // The two answers differ in shape: with `stateOnly` the state is the whole body, otherwise
      // the event is wrapped in `webinar`. Clients depend on both.
      const isStateOnly = queryOf(request).flag('stateOnly')
      const show = isStateOnly ? findPublicState : findPublicEvent
      const caller = platform.callers.find(request)
      // The id in the path may be an event's or a room's. It is tried as an event first, and the
      // room's webinar is only looked up if that finds nothing, so an event wins when both would
      // match.
      const shown = show(platform, id, caller) ?? show(platform, findWebinarOfRoom(platform, id), caller)
      if (!shown) throw notFound('This event does not exist.')
      return isStateOnly ? shown : { webinar: shown }
    })

    // The limit is kept between 1 and 50: 200 becomes 50, 0 becomes 1, and a request without one
    // gets 10.
    api.get('/auth/webinars/public/upcoming', async (request) => ({
      webinars: await listPublicWebinars(
        platform,
        Math.min(50, Math.max(1, queryOf(request).number('limit') ?? 10)),
      ),
    }))

    registrationRoutes(api, platform)
    landingViewRoutes(api, platform)
    textUpdateRoutes(api, platform)
    showRecordsToVisitors(api, platform)
    // This does work at once, not only on later events: it ends stays left open by a restart
    // before it subscribes to anything.
    followRooms(platform)
    sendTimedMails(platform)
    moveUpWaitlists(platform)

    api.get('/auth/registration-by-token/:id/:token', (request: LinkRequest) => {
      const { id, token } = request.params
      // `||` lets an empty `webinarId` fall back to the id in the path, which `??` would not do.
      return describeRegistration(platform, token, queryOf(request).text('webinarId') || id)
    })

    api.get('/webinar-viewer/:id/status', (request: IdRequest) =>
      findViewerStatus(platform, request.params.id, queryOf(request).text('webinarId')),
    )

    // Admits a token only if its session belongs to this room and is on, and its registration
    // still has a seat. A token that opens nothing gives false through the empty object, not an
    // exception.
    liveOf(platform).isRegistered = (room, token) => {
      const { registration, session } = openRegistrationLink(platform, token) ?? {}
      // The token admits people without a check by the host. So it must not open a call that the
      // host has in this room some hours earlier.
      const isOfRoom =
        !!session &&
        isSessionOf(platform, session, room.id) &&
        isOnNow(platform, room, session, NEXT_WITHIN_MS)
      return isOfRoom && !!registration && hasSeat(registration)
    }
    // The id may be a registration's or a speaker's, and a registration's address comes first.
    // Null means that there is no address to rely on.
    liveOf(platform).addressOf = (id) => {
      const speaker = speakersIn(platform).get(id)
      // A guest who was made co-host types any address, and gets the link that proves it.
      const vouched = speaker?.untilEndIn ? null : speaker
      return (registrationsIn(platform).get(id) ?? vouched)?.email ?? null
    }
    liveOf(platform).isSessionAhead = (room) => isSessionAhead(platform, room)
    liveOf(platform).registrationOf = (room, visitor) => checkPersonalLink(platform, room, visitor)
    liveOf(platform).beginAskedEvent = (room, visitor, mayBeEarly) =>
      beginAskedEvent(platform, room, visitor, mayBeEarly)
  },
  seed(platform, { hostId, isForChecks }) {
    if (!isForChecks) return
    seedEvents(platform, hostId)
    seedLandingPages(platform, hostId)
  },
}

function describeSpeaker(platform: Platform, speaker: Speaker | null, eventName: string) {
  const session = speaker && sessionsIn(platform).get(speaker.webinarId)
  // A deleted speaker, a deleted session and a link used for another event all get the same code,
  // so the answer doesn't tell them apart.
  if (!speaker || !session || !isSessionOf(platform, session, eventName)) {
    return { success: false, code: 'REGISTRATION_NOT_ON_LIST' }
  }
  const status = findEventState(platform, session.id)?.status
  if (status === 'cancelled') return { success: false, code: 'WEBINAR_CANCELLED' }
  return {
    success: true,
    isSpeaker: true,
    registrant: { name: speaker.name },
    meeting: { id: session.id, title: readFirstText(session, 'title'), meetingEnded: status === 'ended' },
  }
}

/**
 * Describes what a personal link stands for. `success: true` only means that the link fits the
 * event: somebody rejected or still waiting gets it too, so callers must also read the flags for
 * the registration's status.
 */
function describeRegistration(platform: Platform, token: string, eventName: string) {
  const speakerLink = openSpeakerLink(platform, token)
  // Returns even when the speaker behind the link is gone. `describeSpeaker` takes null for that,
  // and the token isn't tried as a registration afterwards.
  if (speakerLink) return describeSpeaker(platform, speakerLink.speaker, eventName)
  const link = openRegistrationLink(platform, token)
  if (!link) throw notFound('There is no such registration.')
  const { registration, session } = link
  if (!registration || !session || !isSessionOf(platform, session, eventName)) {
    return { success: false, code: 'REGISTRATION_NOT_ON_LIST' }
  }
  const state = findEventState(platform, session.id)
  const status = state?.status
  if (status === 'cancelled') return { success: false, code: 'WEBINAR_CANCELLED' }
  // Hosts may come back within the planned time. If a meeting planned from 10:00 to 11:00 ended at
  // 10:20 and they are in its room again at 10:30, without strangers, its guests must not read
  // that it is over.
  const meetingEnded = status === 'ended' && !isTakenUpAgain(platform, session)
  return {
    success: true,
    registrant: { name: registration.name },
    meeting: {
      id: session.id,
      title: readFirstText(session, 'title'),
      meetingEnded,
      isLive: status === 'live',
    },
    pending: registration.status === 'pending_approval',
    waitlisted: registration.status === 'waitlisted',
    rejected: ['rejected', 'removed'].includes(registration.status),
    cancelled: registration.status === 'cancelled',
    registrationEmailsEnabled: state?.registration_emails_enabled,
  }
}
