import { randomBytes } from 'node:crypto'
import { isContractExpired } from '@protocol/contracts/expiry'
import type { LiveLaunchReceipt, LiveLaunchRequest } from '@protocol/contracts/live'
import { CONTRACT_MAX_BATCH } from '@protocol/contracts/sending'
import type { Caller } from '../../accounts/users/callers'
import { holding, within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import { breakoutOf } from '../../live/breakouts/breakoutAssignments'
import { liveOf } from '../../live/live'
import { nameFor } from '../../live/people/companies'
import { attendanceOf, pagesOf, personAt } from '../../live/people/recognise'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Participant } from '../../live/rooms/participant'
import { waitsForStream } from '../../live/rooms/rights'
import { runsRoom } from '../../live/rooms/roles'
import type { RoomState } from '../../live/rooms/roomState'
import type { Platform } from '../../platform'
import { hasSigned } from '../copies/copyLife'
import { COPIES, type Party, type StoredCopy } from '../copies/copyRecord'
import { isGuestSigner, knownEmailOf } from '../inRooms'
import { needTemplate } from '../library/templates'
import { refuseUnless } from '../refusals'
import { castCopy, type Dispatch, findCopyOf, prepareDispatch, sendCopy } from '../sending/dispatch'

const MAX_RECIPIENTS_AT_ONCE = 50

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
export const scopeOf = (state: RoomState, participant: Participant) =>
  breakoutOf(state, participant)?.roomId ?? ''

/**
 * Those who run the room, and those who sign for the host's side, get no copy. Nor do people who wait
 * for a live stream to go on: its hosts are among themselves.
 */
const getsCopy = (dispatch: Dispatch, state: RoomState, participant: Participant) =>
  !runsRoom(state, participant) && mayGetCopy(dispatch, state, participant)

const mayGetCopy = ({ parties }: Dispatch, state: RoomState, participant: Participant) =>
  !waitsForStream(state, participant) &&
  !parties.some(({ userId }) => userId && userId === participant.person.accountUserId)

/** The role that somebody signs on a copy in the room, on whichever page. */
export function findOwnParty({ parties }: StoredCopy, state: RoomState, participantId: string) {
  const person = personAt(state, participantId)
  const isTheirs = ({ participantId: receiver }: Party) => !!receiver && personAt(state, receiver) === person
  return person ? parties.find(isTheirs) : undefined
}

/** Finds the copies that may be somebody's: `findOwnParty` decides. */
export const mayBeOf = (state: RoomState, participantId: string) => ({
  anyOf: [
    { creationKey: within({ from: participantId, before: `${participantId}!` }) },
    { personKeys: holding(attendanceOf(state, participantId)?.personKeys ?? []) },
  ],
})

const findCopyFor = ({ records }: Platform, groupId: string, state: RoomState, participantId: string) =>
  records
    .of(COPIES)
    .list({ groupId, ...mayBeOf(state, participantId) })
    .find((copy) => findOwnParty(copy, state, participantId))

function giveCopy(platform: Platform, dispatch: Dispatch, state: RoomState, participant: Participant) {
  const { participantId, name } = participant.person
  const knownEmail = knownEmailOf(platform, state, participant)
  const casting = { roleId: dispatch.participantRoleId ?? '', name, email: null, participantId, knownEmail }
  const isTaken = findCopyOf(platform, dispatch, participantId) !== null
  const copy = castCopy(dispatch, isTaken ? `${participantId} ${name}` : participantId, [casting])
  return sendCopy(platform, { ...copy, personKeys: state.personKeys[participantId] })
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
    sourceName: nameFor(state) || room.key,
    mail: request.sendOptions,
  })
  const present = [...room.participants.values()].filter(
    (participant) =>
      scopeOf(state, participant) === request.scope && mayGetCopy(dispatch, state, participant),
  )
  const guests = present.filter((participant) => !runsRoom(state, participant))
  // Alone with guests who were made co-host, the host means these.
  const place = { live: liveOf(platform), room, state }
  const recipients =
    guests.length > 0 ? guests : present.filter((participant) => isGuestSigner(place, participant))
  refuseUnless(recipients.length > 0, 'no_live_recipients')
  refuseUnless(recipients.length <= MAX_RECIPIENTS_AT_ONCE, 'too_many_live_recipients')
  platform.records.of(LAUNCHES).create(dispatch)
  const { groupId } = dispatch
  const items = recipients.map((participant) => {
    // Somebody may be there with two devices.
    const known = findCopyFor(platform, groupId, state, participant.person.participantId)
    return { ok: true, copyId: (known ?? giveCopy(platform, dispatch, state, participant)).id }
  })
  return { groupId, created: new Set(items.map(({ copyId }) => copyId)).size, failed: 0, items }
}

/** Gives a late arrival a copy of the launch on their stage. Returns whether they have one now. */
export function joinLaunch(
  platform: Platform,
  session: Session,
  participant: Participant,
  groupId: string,
): boolean {
  const { state } = session
  const isOnStage = state.stages[scopeOf(state, participant)]?.contractShare?.groupId === groupId
  const launch = isOnStage && findLaunch(platform, session, groupId)
  if (!launch) return false
  const known = findCopyFor(platform, groupId, state, participant.person.participantId)
  // A copy that the host has deleted is not handed out again.
  refuseUnless(known ? !known.isDeleted : getsCopy(launch, state, participant), 'recipient_not_authorized')
  if (known) return true
  refuseUnless(!isContractExpired(launch.expiresAt, platform.clock.now()), 'recipient_not_authorized')
  if (platform.records.of(COPIES).count({ groupId }) >= CONTRACT_MAX_BATCH) return false
  const { id: _id, createdAt: _createdAt, updatedAt: _updatedAt, ...dispatch } = launch
  giveCopy(platform, dispatch, state, participant)
  return true
}

/** The participants who have signed their copy of a launch, with all of their pages. */
export function signersOf({ records }: Platform, state: RoomState, groupId: string): string[] {
  const copies = records.of(COPIES).list({ groupId, isDeleted: false })
  const signers = copies.flatMap((copy) =>
    copy.parties
      .filter(({ roleId }) => hasSigned(copy, roleId))
      .flatMap(({ participantId }) => pagesOf(state, participantId ?? '')),
  )
  return [...new Set(signers)]
}
