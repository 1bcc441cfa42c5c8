import {
  firstField,
  idText,
  isRecord,
  listOf,
  recordOf,
  textOf,
  trimmedTextOf,
  type AnyRecord,
} from '@protocol/fields'
import { isManagerRole, normalizePermissionRole } from '@protocol/roles'
import { registerPageUrl, registrationRefusalScreen } from '@/entry/links/refusals/refusalScreens'
import { buildRefusalExitUrl } from '@/entry/links/registration/refusalExitUrl'
import { buildWebinarRoomLink } from '@/entry/links/room-lookup/buildWebinarRoomLink'
import { logger } from '@/lib/logging/logger'
import { rememberRoomSplit, rememberWebinarOnNow } from '@/lib/rooms/roomLookup'
import type { EventLike } from '@/public/model/eventFields'
import { listLiveAdmissionGrants } from '@/realtime/room/credentials/admissionGrants'
import { keepVisitInvite, noteVisitInvite } from '@/realtime/room/credentials/clinic/visitInvite'
import type { StudioRoom } from '../../state/StudioEntry'
import type { StudioAddress } from '../studioAddress'
import { askLookup } from './askLookup'

/** One of several sessions that a link may mean. */
export interface LinkChoice {
  pick: string
  title: string
}

/** Where a room link leads. */
export type RoomLookup =
  | {
      to: 'room'
      room: StudioRoom
      hasEnded: boolean
      /**
       * This tab was let into the session that is running. It may return, whatever has happened to
       * the event in its address.
       */
      isStillIn: boolean
      isNotStarted: boolean
      /** The meeting that the link was made for was called off. */
      isCancelled: boolean
      isElsewhere: boolean
      /** When that meeting is to begin. */
      planned: EventLike
    }
  | { to: 'choice'; choices: LinkChoice[] }
  | { to: 'elsewhere'; address: string }

/**
 * Reads the room's record. Without one only the name is known, and the room's door decides
 * everything else.
 */
export function readStudioRoom(requestedRoom: string, record: AnyRecord = {}): StudioRoom {
  return {
    key: trimmedTextOf(record.roomId) || requestedRoom,
    documentId: idText(firstField(record, '_id', 'id')),
    name: trimmedTextOf(firstField(record, 'roomName', 'name')),
    kind: textOf(record.kind) || 'room',
    standing: isManagerRole(record.role) ? normalizePermissionRole(record.role) : null,
    requiresPassword: record.requirePassword === true,
    record,
  }
}

function queryOf(address: StudioAddress): URLSearchParams {
  const { requestedRoom, webinarId, isRoomId, registrationToken, eventName, eventId, pick } = address
  const asked = {
    webinarId,
    byId: isRoomId ? '1' : '',
    r: registrationToken,
    ...(webinarId ? {} : { eventName, eventId, pick }),
  }
  const filled = Object.entries(asked).filter(([, value]) => value)
  return new URLSearchParams([['name', requestedRoom || webinarId], ...filled])
}

function forwardAddress(forward: AnyRecord): string {
  const target = { roomId: idText(forward.roomId), webinarId: idText(forward.webinarId) }
  if (!target.roomId || !target.webinarId) return ''
  if (forward.onNow === true) rememberWebinarOnNow(textOf(forward.title))
  const viewer = new URL(`/Viewer${window.location.search}`, window.location.href)
  const { pathname, search } = new URL(buildWebinarRoomLink(viewer.href, target, { roomParam: 'room' }))
  return pathname + search
}

function refusalAddress(refused: AnyRecord, address: StudioAddress): string {
  const webinarId = idText(refused.webinarId) || address.webinarId
  if (refused.reason === 'registration_link_invalid' && webinarId) {
    return `${registerPageUrl(webinarId)}&notice=${refused.presented === true ? 'link' : 'required'}`
  }
  const reason = registrationRefusalScreen(refused.reason)
  const roomId = idText(refused.roomId) || address.requestedRoom
  return reason ? buildRefusalExitUrl({ roomId, reason, webinarId }) : ''
}

const readChoice = (choice: AnyRecord): LinkChoice => ({
  pick: idText(firstField(choice, 'pick', 'webinarId', 'id', 'roomId')),
  title: textOf(firstField(choice, 'title', 'name')),
})

/** Decides where the answer of a room lookup leads. */
export function readRoomLookup(reply: AnyRecord, address: StudioAddress): RoomLookup {
  const door = textOf(reply.door)
  const elsewhere =
    forwardAddress(recordOf(reply.forward)) ||
    refusalAddress(recordOf(reply.refused), address) ||
    (door.startsWith('/Register?') ? door : '') ||
    // The end of a patient's link says for which appointment they come.
    (door.startsWith('/Studio?') ? door + window.location.hash : '')
  if (elsewhere) return { to: 'elsewhere', address: elsewhere }
  const choices = listOf(reply.choose).map(recordOf).map(readChoice)
  if (choices.length > 1) return { to: 'choice', choices }
  const record = [reply.meeting, reply.data].find(isRecord) ?? reply
  const room = readStudioRoom(address.requestedRoom || address.webinarId, record)
  rememberRoomSplit(room.documentId, reply.roomSplit)
  keepVisitInvite(room)
  const { role, meetingEnded, isCancelled, isElsewhere, planned } = record
  logger.info('[Studio] Room lookup result:', { found: true, roomId: room.key, role, meetingEnded })
  return {
    to: 'room',
    room,
    hasEnded: meetingEnded === true,
    isStillIn: record.isStillIn === true,
    isNotStarted: reply.notStarted === true,
    isCancelled: isCancelled === true,
    isElsewhere: isElsewhere === true,
    planned: isRecord(planned) ? planned : null,
  }
}

/** Asks which room an address means, and what this account or guest is in it. */
export async function lookUpRoom(address: StudioAddress, token: string | null, signal: AbortSignal) {
  const invite = noteVisitInvite()
  const grants = listLiveAdmissionGrants()
  const reply = await askLookup(`/element/meeting-by-name?${queryOf(address)}`, {
    signal,
    token,
    headers: {
      ...(grants && { 'X-Halvo-Admission': grants }),
      ...(invite && { 'X-Halvo-Visit-Invite': invite }),
    },
  })
  return readRoomLookup(reply, address)
}
