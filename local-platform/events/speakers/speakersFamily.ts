import type { FastifyRequest } from 'fastify'
import { isEmailAddress } from '@protocol/emailAddress'
import { textOf } from '@protocol/fields'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { bodyOf, normalizeEmail } from '../../ground/http/fields'
import { showInPieces } from '../../ground/inPieces'
import { badRequest, notFound } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { isClosedToAudience } from '../../live/clinic/isForPatients'
import { listRemovals } from '../../live/doors/describeEntrant'
import { type LivePlatform, liveOf } from '../../live/live'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { runsRoom } from '../../live/rooms/roles'
import type { Removal } from '../../live/rooms/roomState'
import { isWebinarOver } from '../../live/session/kinds'
import type { Family, Platform } from '../../platform'
import { isOnNow } from '../checkPersonalLink'
import { type EventRecord, readFirstText, isSessionOf, sessionsIn } from '../eventRecords'
import { needManagedSession } from '../registrants/managedSession'
import { putOutOfRoom } from '../registrations/putOutOfRoom'
import { changeSession } from '../schedule/storeSession'
import { findInvited, inviteSpeaker, type Speaker, speakerLinkOf, speakersFor, speakersIn } from './speakers'

type SpeakerRequest = FastifyRequest<{ Params: { webinarId: string; speakerId: string } }>

const PATH = '/webinar-speakers/:webinarId'
const LONGEST_NAME = 100

/** The account's place as host or co-host in the room where the webinar is being held. */
function findManager(platform: Platform, session: EventRecord, userId: string) {
  const room = liveOf(platform).rooms.find(readFirstText(session, 'room_id'))?.room
  const state = room?.state
  if (!room || state?.eventId !== session.id || !isSessionOf(platform, session, room.id)) return null
  const participants = [...room.participants.values()]
  const participant = participants.find((one) => one.person.accountUserId === userId && runsRoom(state, one))
  return participant ? { room, participant } : null
}

/** Who creates a link, and whether it ends with the session. */
function makerOf(platform: Platform, session: EventRecord, userId: string) {
  const manager = findManager(platform, session, userId)
  return {
    invitedBy: userId,
    untilEndIn: manager?.participant.standing === null ? manager.room.id : undefined,
  }
}

/** Whether whoever has made a speaker's link was put out. A removed guest may come back, but not on stage by their own link. */
function isMakerPutOut(
  live: LivePlatform,
  room: LiveRoom,
  { invitedBy: userId = '', untilEndIn, createdAt }: Stored<Speaker>,
): boolean {
  const isMeant = ({ accountUserId, at }: Removal) => accountUserId === userId && at >= Date.parse(createdAt)
  if (untilEndIn && room.state?.removals.some(isMeant)) return true
  const standing = userId === room.ownerId ? 'owner' : 'admin'
  return listRemovals(live, room, { participantId: userId, accountUserId: userId, standing }).length > 0
}

function needWebinar(platform: Platform, request: SpeakerRequest): EventRecord {
  const { user } = platform.callers.need(request)
  const { webinarId } = request.params
  const session = sessionsIn(platform).get(webinarId)
  if (session && findManager(platform, session, user.id)) return session
  return needManagedSession(platform, request, webinarId)
}

function readSpeaker(request: FastifyRequest) {
  const body = bodyOf(request)
  const name = body.text('name').replace(/\s+/g, ' ').trim()
  const email = normalizeEmail(body.text('email'))
  if (!name || name.length > LONGEST_NAME || !isEmailAddress(email)) {
    throw badRequest('Add the speaker’s name and a valid email.')
  }
  return { name, email }
}

/**
 * A webinar's invited speakers. The host passes each link on. Only when the webinar changes, speakers
 * are mailed.
 */
export const speakersFamily: Family = {
  routes(api, platform) {
    const speakers = speakersIn(platform)
    const show = (session: EventRecord, speaker: Stored<Speaker>) => {
      const { id, name, email } = speaker
      return { id, name, email, link: speakerLinkOf(platform, session, speaker) }
    }
    const live = liveOf(platform)
    live.isSpeaker = (room, seatId) => {
      const speaker = speakers.get(seatId)
      const webinar = speaker && sessionsIn(platform).get(speaker.webinarId)
      const { eventId, sessionType } = room.state ?? {}
      // Hosts also use the room for other calls. A speaker who comes too early must not enter one.
      const isOtherCall =
        !webinar || !isOnNow(platform, room, webinar) || (sessionType === 'meeting' && !eventId)
      // A removed co-host could otherwise come back with a link that they have created. So such a
      // link doesn't admit anybody directly.
      // A doctor's patients have no audience. Speakers would walk in on them.
      const hasNoStage = isClosedToAudience(platform, room)
      // Hosts who have ended the webinar are among themselves.
      const isOver = room.state !== null && isWebinarOver(room.state)
      const isBarred = isOtherCall || hasNoStage || isOver
      return speaker !== null && !isBarred && !isMakerPutOut(live, room, speaker)
    }

    platform.events.on('room.ended', ({ data }) => speakers.removeWhere({ untilEndIn: textOf(data.roomId) }))

    api.get(PATH, async (request: SpeakerRequest) => {
      const session = needWebinar(platform, request)
      const reader = makerOf(platform, session, platform.callers.need(request).user.id)
      const showOne = (speaker: Stored<Speaker>) => show(session, speaker)
      return {
        speakers: await showInPieces(speakers, speakersFor(session, reader), showOne, { descending: true }),
      }
    })

    api.post(PATH, (request: SpeakerRequest) => {
      const session = needWebinar(platform, request)
      const maker = makerOf(platform, session, platform.callers.need(request).user.id)
      const invited = { ...readSpeaker(request), ...maker }
      const existed = findInvited(platform, session, invited) !== null
      return { speaker: show(session, inviteSpeaker(platform, session, invited)), existed }
    })

    api.delete(`${PATH}/:speakerId`, (request: SpeakerRequest) => {
      const session = needWebinar(platform, request)
      const asker = makerOf(platform, session, platform.callers.need(request).user.id)
      const speaker = speakers.find({ ...speakersFor(session, asker), id: request.params.speakerId })
      if (!speaker) throw notFound('There is no such speaker.')
      const { presenter_emails } = readWebinarSettings(session)
      const others = presenter_emails.filter((email) => email !== speaker.email)
      platform.records.transaction(() => {
        speakers.remove(speaker.id)
        // People who are still invited get a new link with the next change of the webinar. Those whom a guest has
        // invited for this session may be the host's, too.
        if (!speaker.untilEndIn && others.length < presenter_emails.length)
          changeSession(platform, session, { presenterEmails: others })
      })
      putOutOfRoom(platform, speaker)
      return { success: true }
    })
  },
}
