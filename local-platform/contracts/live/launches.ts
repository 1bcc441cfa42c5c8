import { randomBytes } from 'node:crypto'
import type { LiveLaunchReceipt, LiveLaunchRequest } from '@protocol/contracts/live'
import { isContractExpired } from '@protocol/contracts/expiry'
import { CONTRACT_MAX_BATCH } from '@protocol/contracts/sending'
import type { Caller } from '../../accounts/users/callers'
import { within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import { breakoutOf } from '../../live/breakouts/breakoutPlaces'
import { isSameGuest } from '../../live/people/talks'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Place } from '../../live/rooms/place'
import { runsRoom } from '../../live/rooms/roles'
import type { RoomState } from '../../live/rooms/roomState'
import type { Platform } from '../../platform'
import { hasSigned } from '../copies/copyLife'
import { COPIES, type StoredCopy } from '../copies/copyRecord'
import { needTemplate } from '../library/templates'
import { refuseUnless } from '../refusals'
import { castCopy, type Dispatch, findCopyOf, prepareDispatch, sendCopy } from '../sending/dispatch'

const MOST_RECIPIENTS_AT_ONCE = 50

/** What a launch keeps, so that late arrivals get the same contract whatever becomes of its template. */
const LAUNCHES = recordKind<Dispatch>('contract-launch', ['groupId'])

/** A room with its running session. */
export interface Session {
  room: LiveRoom
  state: RoomState
}

/** A launch of this very session. */
export const findLaunch = ({ records }: Platform, { room, state }: Session, groupId: string) =>
  records.of(LAUNCHES).find({ groupId, roomId: room.key, sessionId: state.sessionId })

/** The stage that somebody is at; empty for the main one. */
export const scopeOf = (state: RoomState, place: Place) => breakoutOf(state, place)?.roomId ?? ''

/** Those who run the room, and those who sign for the host's side, get no copy. */
const getsCopy = (dispatch: Dispatch, state: RoomState, place: Place) =>
  !runsRoom(state, place) &&
  !dispatch.parties.some(({ userId }) => userId && userId === place.person.accountUserId)

/** The role that somebody signs on a copy in the room. One that its holder has left at the same computer is not theirs. */
export const findOwnParty = (
  { parties, createdAt }: StoredCopy,
  participantId: string,
  place: Place | null,
) =>
  parties.find(
    (party) =>
      party.participantId === participantId &&
      (!place || isSameGuest(place, party.name, Date.parse(createdAt))),
  )

/** The copies that were given to somebody's page. */
export const underIdOf = (participantId: string) =>
  within({ from: participantId, before: `${participantId}!` })

function giveCopy(platform: Platform, dispatch: Dispatch, { person: { participantId, name } }: Place) {
  const casting = { roleId: dispatch.participantRoleId ?? '', name, email: null, participantId }
  const isTaken = findCopyOf(platform, dispatch, participantId) !== null
  return sendCopy(
    platform,
    castCopy(dispatch, isTaken ? `${participantId} ${name}` : participantId, [casting]),
  )
}

/** Gives everybody at one stage a copy of the template. */
export function launchContract(
  platform: Platform,
  { accountId: ownerId, user }: Caller,
  { room, state }: Session,
  request: LiveLaunchRequest & { scope: string },
): LiveLaunchReceipt {
  const template = needTemplate(platform, ownerId, request.templateId, request.templateRevision)
  const isSignerRole = template.recipients.some(
    ({ roleId, kind }) => roleId === request.roleId && kind === 'signer',
  )
  refuseUnless(isSignerRole, 'invalid_send_request')
  const dispatch = prepareDispatch(platform, {
    ownerId,
    user,
    template,
    groupId: `live:${randomBytes(20).toString('hex')}`,
    expiresAt: request.expiresAt,
    teamAssignments: request.teamAssignments,
    participantRoleId: request.roleId,
    roomId: room.key,
    sessionId: state.sessionId,
    sourceName: state.sessionName || room.key,
    mail: request.sendOptions,
  })
  const recipients = [...room.places.values()].filter(
    (place) => scopeOf(state, place) === request.scope && getsCopy(dispatch, state, place),
  )
  refuseUnless(recipients.length > 0, 'no_live_recipients')
  refuseUnless(recipients.length <= MOST_RECIPIENTS_AT_ONCE, 'too_many_live_recipients')
  platform.records.of(LAUNCHES).create(dispatch)
  const items = recipients.map((place) => ({ ok: true, copyId: giveCopy(platform, dispatch, place).id }))
  return { groupId: dispatch.groupId, created: items.length, failed: 0, items }
}

/** Gives a late arrival a copy of the launch on their stage. Answers whether they have one now. */
export function joinLaunch(platform: Platform, session: Session, place: Place, groupId: string): boolean {
  const { state } = session
  const isOnStage = state.stages[scopeOf(state, place)]?.contractShare?.groupId === groupId
  const launch = isOnStage && findLaunch(platform, session, groupId)
  if (!launch) return false
  const { participantId } = place.person
  const known = platform.records
    .of(COPIES)
    .list({ groupId, creationKey: underIdOf(participantId) })
    .find((copy) => findOwnParty(copy, participantId, place))
  // A copy that the host has deleted is not handed out again.
  refuseUnless(known ? !known.isDeleted : getsCopy(launch, state, place), 'recipient_not_authorized')
  if (known) return true
  refuseUnless(!isContractExpired(launch.expiresAt, platform.clock.now()), 'recipient_not_authorized')
  if (platform.records.of(COPIES).count({ groupId }) >= CONTRACT_MAX_BATCH) return false
  const { id: _id, createdAt: _createdAt, updatedAt: _updatedAt, ...dispatch } = launch
  giveCopy(platform, dispatch, place)
  return true
}

/** The participants who have signed their copy of a launch. Of two at the same computer, the second one counts. */
export function signersOf({ records }: Platform, groupId: string): string[] {
  const copies = records.of(COPIES).list({ groupId, isDeleted: false })
  const haveSigned = new Map(
    copies.flatMap((copy) =>
      copy.parties.flatMap(({ roleId, participantId }) =>
        participantId ? [[participantId, hasSigned(copy, roleId)] as const] : [],
      ),
    ),
  )
  return [...haveSigned.keys()].filter((participantId) => haveSigned.get(participantId))
}
