import type { FastifyInstance, FastifyRequest } from 'fastify'
import { idText, textOf } from '@protocol/fields'
import { screenShareUidFor, toCompanionUid } from '@protocol/mediaUids'
import { isViewerId } from '@protocol/room/viewers'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import { type Caller, tokenOf } from '../../accounts/users/callers'
import { bodyOf, type Fields } from '../../ground/http/fields'
import { Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import { attendeeIdOf } from '../audience/admissionTokens'
import { grantForSeat } from '../audience/viewerGrant'
import { seatSpecialist } from '../clinic/specialistSeat'
import { claimInHeader, passVisitDoor } from '../clinic/visitDoor'
import type { LivePlatform, DoorVisitor } from '../live'
import { issueMediaToken } from '../media/tokens'
import { endFormerPlace } from '../people/endFormerPlace'
import { deviceMarkOf, personKeysOf } from '../people/personKey'
import { isIdOfAnother } from '../people/recognise'
import { accountNamedIn, isPersonId, type LiveRoom } from '../rooms/liveRoom'
import { entersAsCohost, maySend, shareRefusal } from '../rooms/rights'
import { type Standing, standingOf } from '../rooms/roomRecords'
import { endDesertedMeeting } from '../session/endDesertedMeeting'
import { findAdmission } from '../waiting-room/findAdmission'
import { proofsIn } from '../waiting-room/guestProofs'
import { type AdmissionGrant, readGrant, sealGrant } from './admissionGrants'
import { describeDoor, describeEntrant, isInRoomFor } from './describeEntrant'
import { entryRefusal, REFUSAL_TEXTS } from './entryRefusal'
import { formerRegistrationOf } from './formerRegistration'
import { isOfFormerOwner, isGrantGood } from './isGrantGood'
import { isSwitchedOff } from './isSwitchedOff'
import { giveUid } from './mediaUidOwners'
import { takeRegistrationSeat } from './registrationSeats'
import { opensWithPassword, passwordMarkOf } from './roomPassword'

export const doorRefusal = (code: string, error: string, more: Record<string, unknown> = {}, status = 403) =>
  new Refusal(status, error, { code, error, ...more })

/** The doors into a room's media: a first token with the admission, its renewals, and the phone's voice. */
export function tokenRoutes(api: FastifyInstance, live: LivePlatform) {
  api.post('/agora/rtc-token', (request) => {
    const body = bodyOf(request)
    needService(live)
    if (body.text('parentChannelName')) return enterBreakout(live, request, body)
    const { room, record } = needLiveRoom(live, body.text('channelName'))
    const grant = body.text('viewerAdmissionToken')
      ? grantForSeat(live, room, body)
      : admit(live, room, record, request, body)
    // `admit` may have begun an event of which they are a co-host, so their standing is read again.
    const standing = standingOf(live.platform.callers.find(request), needLiveRoom(live, room.id).record)
    return answerWith(live, room, grant, { channel: room.key, wish: body.text('role'), standing })
  })

  api.post('/agora/rtc-token/renew', (request) => {
    const body = bodyOf(request)
    needService(live)
    const { room, grant } = needGrant(live, request, body)
    const uid = idText(body.all.uid) || grant.agoraUid
    needOwnUid(room, grant, uid)
    const { token, appId, mediaChannel, expiresAt, admissionGrant } = answerWith(live, room, grant, {
      channel: channelFor(live, room, grant, body),
      uid,
    })
    return { token, appId, mediaChannel, expiresAt, admissionGrant }
  })

  api.post('/agora/rtc-token/voice', (request) => {
    const body = bodyOf(request)
    needService(live)
    const { room, grant } = needGrant(live, request, body)
    // The companion needs a uid of its own. Under the page's uid, the two would push each other
    // out.
    const uid = String(toCompanionUid(grant.agoraUid) ?? grant.agoraUid)
    return answerWith(live, room, grant, { channel: channelFor(live, room, grant, body), uid })
  })
}

/** While the room service is down the door keeps people asking instead of turning them away. */
function needService({ isPaused }: LivePlatform) {
  if (!isPaused) return
  throw doorRefusal('ROOM_DOOR_UNAVAILABLE', 'The room is not available right now.', {}, 503)
}

export function needLiveRoom(live: LivePlatform, name: string): { room: LiveRoom; record: Stored<Room> } {
  const found = live.rooms.find(name)
  if (!found) throw doorRefusal('ROOM_DELETED', 'This room no longer exists.', {}, 404)
  return found
}

export const grantIn = (request: FastifyRequest, body?: Fields) =>
  body?.text('admissionGrant') || textOf(request.headers['x-halvo-admission'])

/**
 * Requests about people cut ids to this length. Somebody with a longer id could not be locked out
 * or muted.
 */
const LONGEST_PARTICIPANT_ID = 128

/** Lets a person in, or says why not. A grant that still holds is enough. */
function admit(
  live: LivePlatform,
  room: LiveRoom,
  found: Stored<Room>,
  request: FastifyRequest,
  body: Fields,
): AdmissionGrant {
  const { platform } = live
  const caller = platform.callers.find(request)
  if (!caller && tokenOf(request)) {
    throw doorRefusal('ACCOUNT_SESSION_ENDED', 'Your session has ended. Please sign in again.')
  }
  const wishedUid = idText(body.all.uid)
  const participantId = body.text('participantId') || `guest-${wishedUid || platform.records.nextId()}`
  const known = standingOf(caller, found)
  // Not in a clinic: its patients follow each other in one sitting, and their invites are for that.
  if (caller && known && found.kind !== 'visit' && body.flag('freshRoomEntry'))
    endDesertedMeeting(live, room, { participantId, accountUserId: caller.user.id, standing: known })
  // This comes first, because all checks below are about the session that runs then.
  if (!known)
    live.beginAskedEvent(room, {
      registrationToken: body.text('registrationToken'),
      webinarId: body.text('webinarId'),
      accountUserId: caller?.user.id ?? null,
    })
  // The event's invited co-hosts run the room from now on, so its record is read again.
  const record = live.rooms.find(room.id)?.record ?? found
  const standing = standingOf(caller, record)
  const held = checkHeldGrant(live, room, { participantId, caller, request, body })
  // People whose sign-in has run out keep the account that their grant names.
  const accountUserId = caller?.user.id ?? held?.accountUserId ?? null
  if (
    !isPersonId(participantId, LONGEST_PARTICIPANT_ID) ||
    isReadAsAnother(participantId) ||
    isViewerId(participantId) ||
    isOfOtherAccount(participantId, accountUserId)
  )
    throw doorRefusal('PARTICIPANT_ID_IN_USE', 'This is no usable identity.')
  const { 'x-halvo-visit-invite': invite, 'x-halvo-warm-handoff': claim } = request.headers
  const name = cleanDisplayName(body.text('participantName'))
  const wall = passVisitDoor(platform, room, record, {
    participantId,
    name,
    caller,
    registrationDevice: body.text('registrationDevice'),
    invite,
    claim: claimInHeader(claim),
  })
  // A patient who reloads the page is still in the visit, though the appointment was called off or
  // moved meanwhile.
  const isStillIn = held !== null && room.state !== null && isGrantGood(live, room, held, standing)
  const admission = findAdmission(live, room, participantId, {
    ...proofsIn(body.all, accountUserId),
    name,
  })
  const isOfOther = !held && isIdOfOtherAccount(platform, room, participantId, accountUserId)
  const isLetInNow = admission.isAdmitted && !isOfOther && wall.refusal?.isUpToDoctor === true
  if (wall.refusal && !isStillIn && !isLetInNow) throw doorRefusal(wall.refusal.code, wall.refusal.message)
  const knowsPassword = opensWithPassword(platform, record, body.text('roomPasswordToken'))
  const lacksAccount = record.privacyMode && !caller
  // People who are let in by a rule, and not by themselves, still need the password, an account and
  // a seat of their own.
  const isChosen = admission.isAdmitted && !admission.isByRule
  const isLetInByRule = admission.isAdmitted && admission.isByRule && knowsPassword && !lacksAccount
  const isAdmitted = isChosen || isLetInByRule
  const registrationId = standing
    ? null
    : (readRegistration(live, room, { wasInside: isChosen, accountUserId }, body) ??
      formerRegistrationOf(room, participantId))
  const device = held?.device || deviceMarkOf(platform, body.text('registrationDevice'))
  // In the same tab, the next patient comes by another link, and with the grant of the one before.
  const { appointmentId, invitee } = wall.hasInvite ? wall : (held ?? {})
  const person = { participantId, accountUserId, standing, registrationId, device, appointmentId }
  const newcomer = { ...person, name, personKeys: personKeysOf(person), invitee, isHost: standing !== null }
  const isOfFormer = isIdOfAnother(room, newcomer)
  if (held && isOfFormer) endFormerPlace(live, room, participantId)
  const entrant = describeEntrant(live, room, { ...person, isLetIn: isChosen })
  const refusal = entryRefusal(
    {
      ...entrant,
      isAdmitted,
      isIdentityInUse: isOfOther || isOfFormer,
      knowsPassword,
      lacksAccount,
    },
    describeDoor(live, room, wall),
  )
  if (refusal) {
    const retryAfterSeconds = Math.ceil(entrant.removedForMs / 1000)
    const more = {
      ...(refusal === 'PARTICIPANT_RECENTLY_REMOVED' && { retryAfterSeconds }),
      ...(refusal === 'ROOM_NOT_STARTED' &&
        isSwitchedOff(platform, record) && { reason: 'room_switched_off' }),
    }
    throw doorRefusal(refusal, REFUSAL_TEXTS[refusal], more)
  }
  const isKnown = isAdmitted || entrant.isAdmitted
  if (!isInRoomFor(room, { ...entrant, isAdmitted: isKnown }))
    throw doorRefusal('capacity-reached', 'This session is full.')
  if (registrationId) needSeat(live, room, { registrationId, participantId }, body)
  if (registrationId && live.isSpeaker(room, registrationId)) bringOnStage(room, participantId)
  admission.spend()
  // An account's id is its owner's in any browser.
  if (accountNamedIn(participantId) === null) room.idBrowsers.set(participantId, device)
  if (wall.specialist) seatSpecialist(live, room, wall.specialist)
  return {
    id: held?.id ?? platform.records.nextId(),
    roomId: room.id,
    participantId,
    agoraUid: giveUid(room, participantId, wishedUid),
    accountUserId,
    signInId: caller?.signIn.id ?? held?.signInId,
    signInRenewals: caller ? caller.signIn.renewals : held?.signInRenewals,
    sittingId: room.sittingId,
    registrationId,
    device,
    passwordMark: passwordMarkOf(platform, record),
    appointmentId,
    invitee,
  }
}

/** A speaker enters as presenter; a role that the host has given them since stays. */
function bringOnStage(room: LiveRoom, participantId: string) {
  if (!room.state) return
  room.state.roleAssignments[participantId] ??= 'presenter'
  room.changed()
}

const readRegistration = (
  live: LivePlatform,
  room: LiveRoom,
  known: Pick<DoorVisitor, 'wasInside' | 'accountUserId'>,
  body: Fields,
) =>
  live.registrationOf(room, {
    ...known,
    registrationToken: body.text('registrationToken'),
    webinarId: body.text('webinarId'),
  })

function needSeat(
  live: LivePlatform,
  room: LiveRoom,
  owner: { registrationId: string; participantId: string },
  body: Fields,
) {
  const isSeated = takeRegistrationSeat(live, room, {
    ...owner,
    device: body.text('registrationDevice'),
    switchTo: body.text('registrationSwitch'),
    switchBackPress: body.text('registrationSwitchBack'),
    isFreshEntry: body.flag('freshRoomEntry'),
  })
  if (isSeated) return
  throw doorRefusal('REGISTRATION_SEAT_IN_USE', 'Your seat is in use on another device.')
}

/**
 * The ids of people with an account name that account. Nobody else may come in under such an id,
 * and so keep them out. Nor may anybody use the bare account id, by which signatures and bids are
 * kept.
 */
function isOfOtherAccount(participantId: string, accountUserId: string | null): boolean {
  const named = accountNamedIn(participantId)
  return named !== null && named !== accountUserId
}

/** Whether another person has this id in the room or in its audience. Without an account, only a grant proves who they are. */
function isIdOfOtherAccount(
  platform: Platform,
  { state }: LiveRoom,
  participantId: string,
  accountUserId: string | null,
): boolean {
  // Anybody can watch under an id that they have read, and must not keep its owner out by that.
  if (accountUserId && accountNamedIn(participantId) === accountUserId) return false
  const ids = [participantId, attendeeIdOf(platform, participantId)]
  const owner = ids.map((id) => state?.identities[id]).find((one) => one !== undefined)
  if (owner === undefined) return false
  return owner === null || owner !== accountUserId
}

/**
 * Ids are read without blanks around them, and pages find people also by their media uids. Somebody
 * whose id reads like another person's would pass for them, and a host who puts them out would put
 * out the other. Attendees wait under their email address: whoever is inside as one would keep them out.
 */
const isReadAsAnother = (participantId: string): boolean =>
  participantId !== idText(participantId) || /^\d+$|@/.test(participantId)

/** The grant that a page came with, if it still holds for this person. */
function checkHeldGrant(
  live: LivePlatform,
  room: LiveRoom,
  {
    participantId,
    caller,
    request,
    body,
  }: { participantId: string; caller: Caller | null; request: FastifyRequest; body: Fields },
): AdmissionGrant | null {
  const sent = grantIn(request, body)
  if (!sent) return null
  const grant = readGrant(live.platform, sent)
  const isTheirs = grant?.roomId === room.id && grant.participantId === participantId
  // Somebody who has signed in again has another sign-in, but the same account: their grant stays
  // good.
  const isSpent = isTheirs && isOfFormerOwner(live, room, grant) && grant.accountUserId !== caller?.user.id
  if (!isTheirs || isSpent) throw grantRefusal('place_expired')
  // A host who opens the room for the next event takes the sitting along. For other people, the
  // grant must also be of the running session.
  const hasUidThere = room.uidOwners.get(grant.agoraUid) !== undefined
  const isOfSession = hasUidThere || isKnownThere(room, participantId)
  if (grant.sittingId === room.sittingId && isOfSession) return grant
  // A grant of an earlier meeting does not open the next one. That takes a fresh entry.
  if (!body.flag('freshRoomEntry')) throw grantRefusal('meeting_ended')
  return null
}

const isKnownThere = ({ state }: LiveRoom, participantId: string): boolean =>
  state !== null && Object.hasOwn(state.identities, participantId)

const grantRefusal = (reason: 'place_expired' | 'meeting_ended') =>
  doorRefusal(
    'ADMISSION_GRANT_REQUIRED',
    reason === 'meeting_ended' ? 'This meeting has ended.' : 'Your place in this room has expired.',
    { reason },
  )

/** Renewals and everything after the door need a grant of the running sitting. */
export const needGrant = (live: LivePlatform, request: FastifyRequest, body?: Fields) =>
  needGoodGrant(live, request, grantIn(request, body))

function needGoodGrant(live: LivePlatform, request: FastifyRequest, sent: string) {
  const grant = readGrant(live.platform, sent)
  const found = grant && live.rooms.find(grant.roomId)
  if (!grant || !found) throw grantRefusal('place_expired')
  const { room, record } = found
  if (grant.sittingId !== room.sittingId) throw grantRefusal('meeting_ended')
  const standing = standingOf(live.platform.callers.find(request), record)
  if (!isGrantGood(live, room, grant, standing)) throw grantRefusal('place_expired')
  return { room, grant }
}

/** One grant serves a person's own clients: camera and microphone, companion, and screen share. */
function needOwnUid(room: LiveRoom, { agoraUid, participantId }: AdmissionGrant, uid: string) {
  if (uid === String(screenShareUidFor(agoraUid))) {
    const reason = room.state && shareRefusal(room.state, participantId)
    if (!reason) return
    throw doorRefusal('SCREEN_SHARE_BLOCKED', 'Screen sharing is disabled for you in this session.', {
      reason,
    })
  }
  const companion = toCompanionUid(agoraUid)
  if (uid !== agoraUid && (companion === null || uid !== String(companion)))
    throw grantRefusal('place_expired')
}

const BREAKOUT = /^(.+)-breakout-(.+)$/

function channelFor({ rooms }: LivePlatform, room: LiveRoom, grant: AdmissionGrant, body: Fields): string {
  const name = body.text('channelName')
  const [, , breakoutId] = BREAKOUT.exec(name) ?? []
  // A room's own name may read like that of a breakout room.
  if (!breakoutId || rooms.find(name)?.room === room) return room.key
  needBreakoutPlace(room, grant, breakoutId)
  return `${room.key}-breakout-${breakoutId}`
}

function enterBreakout(live: LivePlatform, request: FastifyRequest, body: Fields) {
  const { room, grant } = needGoodGrant(live, request, body.text('parentAdmissionGrant'))
  return answerWith(live, room, grant, {
    channel: channelFor(live, room, grant, body),
    wish: body.text('role'),
  })
}

/** A breakout room is open to the people in it, and to those who run the meeting. */
function needBreakoutPlace(room: LiveRoom, { agoraUid, participantId }: AdmissionGrant, breakoutId: string) {
  const breakout = room.state?.breakouts?.rooms.find(({ roomId }) => roomId === breakoutId)
  const isThere = breakout?.participants.some(({ odId }) => odId === agoraUid)
  const participant = room.participantOf(participantId)
  if (breakout && (isThere || participant?.person.role === 'owner' || participant?.person.role === 'admin'))
    return
  throw doorRefusal('BREAKOUT_ROOM_CLOSED', 'This breakout room is not open to you.')
}

function answerWith(
  live: LivePlatform,
  { state }: LiveRoom,
  grant: AdmissionGrant,
  {
    channel,
    uid = grant.agoraUid,
    wish,
    standing = null,
  }: { channel: string; uid?: string; wish?: string; standing?: Standing },
) {
  const { participantId } = grant
  const isAudience = wish === 'audience' || isViewerId(participantId)
  // Somebody who will enter as co-host has no role in the room yet when they first knock.
  const isSender = !state || maySend(state, participantId) || entersAsCohost(state, participantId, standing)
  const mayTalk = !isAudience && isSender
  const viewerId = attendeeIdOf(live.platform, participantId)
  const media = issueMediaToken(live.platform, {
    channel,
    uid,
    holder: { is: 'person', viewerId, ...grant },
    role: mayTalk ? 'host' : 'audience',
  })
  return {
    ...media,
    uid: Number(uid),
    rtcRole: mayTalk ? 'publisher' : 'subscriber',
    mediaChannel: channel,
    admissionGrant: sealGrant(live.platform, grant),
    admissionSessionId: grant.id,
  }
}
