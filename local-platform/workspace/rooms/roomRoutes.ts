/*
 * Serves the routes under /rooms with which a workspace lists, makes, changes and deletes its
 * rooms. A handler resolves the caller from the request, then reaches rooms through needRoom or
 * roomsInReach, and shows them as roomViewFor allows for that caller. Making and changing a room
 * may hash a password, the one wait in both; so they check the caller before it, to refuse early,
 * and again after it, then finish without waiting. Changes end in changeRoom, which updates the
 * record first and then passes the new name, button and waiting room on to a running meeting.
 */
import { isDeepStrictEqual } from 'node:util'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isWebinarLikeSessionType } from '@protocol/roles'
import { customButtonOfRoom } from '@/lib/studio/customButtonStyle'
import type { Caller } from '../../accounts/users/callers'
import { hashPassword } from '../../accounts/users/passwords'
import { needUnbooked } from '../../events/schedule/plannedInRoom'
import { bodyOf, type Fields, queryOf, type IdRequest } from '../../ground/http/fields'
import { listInPieces } from '../../ground/inPieces'
import { badRequest, forbidden } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { shutDoor } from '../../live/people/controlHandlers'
import { renameSession } from '../../live/session/sessionName'
import type { Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'
import { hasLobby } from '../presets/presetRecord'
import { listPresets } from '../presets/presetsFamily'
import { DOCTORS_DECIDE } from './doctorsDoor'
import { mayPatientsHave } from './formerAddresses'
import { isKeptFromVisits, isKeptOutside, mayLookInto } from './pastMeetings'
import {
  isPermalinkFree,
  needFreeName,
  needFreePermalink,
  proposePermalink,
  readRoomSettings,
} from './readRoomChanges'
import { addRoom, giveUpAddress, needPermission, needRoom, removeRoom, roomsInReach } from './roomAccess'
import { type Room, ROOMS } from './roomRecord'
import { roomViewFor, showCoHostedRooms } from './showRooms'

/**
 * Both the default and the upper bound of `limit`, so a request that names none gets up to 500
 * rooms.
 */
const LARGEST_PAGE = 500
const LONGEST_PASSWORD = 200

/** An empty password leaves the stored one as it is. */
async function readPassword(body: Fields): Promise<Pick<Room, 'passwordHash'>> {
  const password = body.text('password')
  if (password.length > LONGEST_PASSWORD) throw badRequest('This password is too long.')
  // With no password the result has no `passwordHash` key at all. An undefined one would cover the
  // stored hash when changeRoom merges the changes over the room.
  return password ? { passwordHash: await hashPassword(password) } : {}
}

/**
 * Expects the room as it will be after the request. For a change that is the stored room with the
 * changes on top, so protection can be switched on without sending a password if a hash is already
 * stored.
 */
function needUsableProtection({ requirePassword, passwordHash }: Partial<Room>): void {
  if (requirePassword && !passwordHash)
    throw badRequest('A protected room needs a password.', { code: 'ROOM_PASSWORD_REQUIRED' })
}

function listRooms(platform: Platform, request: FastifyRequest) {
  const caller = platform.callers.need(request)
  const query = queryOf(request)
  // Drops fractions and keeps the number from 1 to `most`: a limit of 2.9 becomes 2, 0 becomes 1,
  // and 9999 becomes 500.
  const wholeNumber = (name: string, fallback: number, most: number) =>
    Math.min(Math.max(1, Math.trunc(query.number(name) ?? fallback)), most)
  const limit = wholeNumber('limit', LARGEST_PAGE, LARGEST_PAGE)
  const page = wholeNumber('page', 1, 1_000_000)
  const rooms = platform.records.of(ROOMS)
  const match = { ...roomsInReach(caller), isStudioRoom: null }
  // Counts the caller's own rooms before paging: 45 rooms with a limit of 20 make 3 pages, and
  // page 3 skips 40. No rooms still make one page. Co-hosted rooms come on top of the first page,
  // so it can hold more than `limit`, and they aren't in the total.
  const total = rooms.count(match)
  return {
    success: true,
    data: [
      ...rooms.list(match, { limit, skip: (page - 1) * limit }).map(roomViewFor(platform, caller)),
      ...(page === 1 ? showCoHostedRooms(platform, caller) : []),
    ],
    totalOwnerRooms: caller.member ? 0 : total,
    pagination: { page, limit, total, totalPages: Math.max(1, Math.ceil(total / limit)) },
  }
}

async function createRoom(platform: Platform, request: FastifyRequest) {
  const needMaker = () => {
    const caller = platform.callers.need(request)
    needPermission(caller, 'rooms.create')
    return caller
  }
  // Refuses before the body is read and a password is hashed. The caller it returns is dropped,
  // since it may be out of date after the wait.
  needMaker()
  const body = bodyOf(request)
  const settings = { ...readRoomSettings(body), ...(await readPassword(body)) }
  needUsableProtection(settings)
  // Checked again, because the caller may have left the team while the password was hashed.
  // Everything from here on is synchronous, so two requests can't both find the same name free.
  const caller = needMaker()
  const name = needFreeName(platform, caller.accountId, body.text('roomName'))
  // A wish has to pass needFreePermalink. A blank one, even if it consists of spaces, leads to an
  // address proposed from the name.
  const wanted = body.text('roomPermalink').trim()
  const roomPermalink = wanted
    ? needFreePermalink(platform, wanted, caller.accountId)
    : proposePermalink(platform, name, caller.accountId)
  const room = addRoom(platform, caller, { ...settings, name, roomPermalink })
  return { success: true, data: roomViewFor(platform, caller)(room) }
}

/** Stores what a request changes in a room, and carries it over to its running meeting. */
function changeRoom(
  platform: Platform,
  { caller, room }: { caller: Caller; room: Stored<Room> },
  body: Fields,
  changes: Partial<Room>,
) {
  const { id } = room
  needUsableProtection({ ...room, ...changes })
  // Turning a clinic's room into one for webinars would open its past meetings to other colleagues.
  // Only people who may see these can do it. A visit's room stays closed in any case.
  const opensPast = room.kind !== 'visit' && isWebinarLikeSessionType(changes.sessionType)
  if (opensPast && !mayLookInto(platform, caller, id)) throw forbidden()
  // Strangers with the room's link would walk in on a doctor's patient.
  const losesPassword = room.requirePassword === true && changes.requirePassword === false
  // Compares the whole room before and after the changes, not just the one switch, so that
  // everything hasLobby goes by is covered.
  const losesLobby = hasLobby(platform, room) && !hasLobby(platform, { ...room, ...changes })
  const isUnlocked = losesPassword || losesLobby
  if (isUnlocked && isKeptOutside(platform, caller, room)) throw forbidden(DOCTORS_DECIDE.unlocking)
  if ('roomName' in body.all)
    changes.name = needFreeName(platform, caller.accountId, body.text('roomName'), id)
  // Put into its final form before it is compared: " Demo " equals a stored "demo" and changes
  // nothing. An empty address leaves the present one in place.
  const wanted = body.text('roomPermalink').trim().toLowerCase()
  if (wanted && wanted !== room.roomPermalink) {
    changes.roomPermalink = needFreePermalink(platform, wanted, caller.accountId, id)
    // Patients and their doctor would meet in a room where the whole team reads along.
    const isForTeam = isKeptFromVisits(platform, caller) && !isKeptOutside(platform, caller, room)
    if (isForTeam && mayPatientsHave(platform, wanted)) throw forbidden(DOCTORS_DECIDE.addresses)
    // Needs the room with its old address, by which it finds the records to move over to the id.
    // The refusals of this function all come before it.
    giveUpAddress(platform, room)
  }
  // Pages show `editedAt` as the time of the last update. Counting launches and participants also
  // updates the record, but leaves this field alone.
  const changed = platform.records.of(ROOMS).update(id, { ...changes, editedAt: platform.clock.isoNow() })
  const live = liveOf(platform).rooms.byId(id)
  // `room` still holds the values from before the update; this and the comparisons below rely on
  // that.
  renameSession(live, room.name, changed.name)
  const button = customButtonOfRoom({ ...changed })
  // Compares the finished buttons, not the fields behind them, so guests are told only when their
  // button differs.
  if (!isDeepStrictEqual(button, customButtonOfRoom({ ...room })))
    live?.tell('meeting-state:room-button-changed', { button })
  // Only the step from off to on counts. Saving a room whose waiting room is already on doesn't
  // shut the door again.
  if (changed.waitingRoomEnabled && !room.waitingRoomEnabled)
    shutDoor(liveOf(platform), (open) => open.id === id)
  platform.events.announce('record.updated', caller.accountId, { kind: 'room', id })
  return { success: true, data: roomViewFor(platform, caller)(changed) }
}

async function updateRoom(platform: Platform, request: IdRequest) {
  const { id } = request.params
  // Looks up the caller and the room afresh on each call, so that after the wait the changes are
  // compared with the room as it is stored then. A room out of reach counts as missing before the
  // permission is looked at.
  const needEditor = () => {
    const caller = platform.callers.need(request)
    const room = needRoom(platform, caller, id)
    needPermission(caller, 'rooms.edit')
    return { caller, room }
  }
  needEditor()
  const body = bodyOf(request)
  const changes: Partial<Room> = { ...readRoomSettings(body), ...(await readPassword(body)) }
  // The caller may have left the team while the password was hashed.
  return platform.records.transaction(() => changeRoom(platform, needEditor(), body, changes))
}

/** The rooms of a workspace, for those who manage them. */
export function roomRoutes(api: FastifyInstance, platform: Platform) {
  // Checks only that the room is within the caller's reach. Routes that need a permission ask for
  // it themselves.
  const open = (request: IdRequest) => {
    const caller = platform.callers.need(request)
    return { caller, room: needRoom(platform, caller, request.params.id) }
  }

  for (const path of ['/rooms', '/rooms/']) api.get(path, (request) => listRooms(platform, request))
  api.post('/rooms', (request) => createRoom(platform, request))
  api.post('/rooms/:id', (request: IdRequest) => updateRoom(platform, request))

  api.get('/rooms/:id', (request: IdRequest) => {
    const { caller, room } = open(request)
    return { success: true, data: roomViewFor(platform, caller)(room) }
  })

  api.delete('/rooms/:id', (request: IdRequest) => {
    const { caller, room } = open(request)
    needPermission(caller, 'rooms.delete')
    // Has to come before the removal, which begins by ending the running session.
    needUnbooked(platform, room)
    removeRoom(platform, room)
    return { success: true }
  })

  // The room serves only to check access; the templates and brand kits are those of the whole
  // account.
  api.get('/rooms/:id/edit-plan', async (request: IdRequest) => {
    const { caller } = open(request)
    needPermission(caller, 'rooms.edit')
    const { accountId } = caller
    const brandKits = await listInPieces(platform.records.of(entityKind('brand-kit')), { ownerId: accountId })
    return { success: true, data: { accountId, templates: listPresets(platform, accountId), brandKits } }
  })

  // The answer holds only for this moment. createRoom and changeRoom check the address again when
  // they store it.
  api.get(
    '/rooms/check-permalink/:permalink',
    (request: FastifyRequest<{ Params: { permalink: string } }>) => {
      const { accountId } = platform.callers.need(request)
      return { success: true, available: isPermalinkFree(platform, request.params.permalink, accountId) }
    },
  )
}
