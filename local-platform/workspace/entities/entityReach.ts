import { type AnyRecord, idText } from '@protocol/fields'
import { hasTeamPermission } from '@protocol/teamRoles'
import { type Caller, isRoomScoped, mayActInRoom, ownRecordsOf } from '../../accounts/users/callers'
import { notFound } from '../../ground/refusal'
import { type Match, oneOf } from '../../ground/storage/conditions'
import { readField } from '../../ground/storage/spellings'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { isKeptFromVisits, pastMeetingsInReach } from '../rooms/pastMeetings'
import { ROOMS } from '../rooms/roomRecord'
import { ENTITY_RULES, type EntityAction, entityKind, type EntityRule, OF_SESSIONS } from './entityRules'

type Ground = Pick<Platform, 'records'>

/** Fields that connect a record with a session or its landing page, and so with that one's room. */
const EVENT_LINKS = ['webinarId', 'scheduledMeetingId', 'linkedMeetingId', 'eventId']
const EVENT_KINDS = ['scheduled-meeting', 'event']
const EMPTY = oneOf([null, ''])

/** Whose records the caller works with. */
export const ownerFor = (rule: EntityRule, { user, accountId }: Caller) =>
  rule.seenBy === 'person' ? user.id : accountId

/** Whether the caller's team role allows an action at all; `reachOf` says on which records. */
export function mayByRole({ needs, changedBy, isFor }: EntityRule, caller: Caller, action: EntityAction) {
  const isOpen = action === 'view' || changedBy === 'owner'
  const hasRight = !caller.member || !needs || hasTeamPermission(caller.member, needs[action])
  return isOpen && hasRight && (!isFor || isFor(caller))
}

/**
 * The records that the caller may use for an action. Colleagues who work in some rooms only get
 * those of these rooms.
 */
export function reachOf(
  ground: Ground,
  rule: EntityRule,
  caller: Caller,
  action: EntityAction,
): Match<AnyRecord> {
  if (action === 'view' && rule.seenBy === 'everybody') return {}
  const ownerId = ownerFor(rule, caller)
  if (action === 'view' && rule.hasCatalog) return { ownerId: oneOf([ownerId, null]) }
  if (rule.isSaidInMeetings && isKeptFromVisits(ground, caller))
    return { ownerId, anyOf: [pastMeetingsInReach(ground, caller)] }
  if (rule.isForManagers && caller.role === 'cohost') {
    const eventId = oneOf(listEvents(ground, ownerId, eventsToManage(ground, caller)))
    return { ownerId, anyOf: [ownRecordsOf(caller), ...linksTo(eventId)] }
  }
  if (!rule.needs || !isRoomScoped(caller)) return { ownerId }
  const { roomId, eventId } = placesOf(ground, caller)
  const ofNoRoom = Object.fromEntries(['roomId', ...EVENT_LINKS].map((field) => [field, EMPTY]))
  const anyOf = [
    { roomId },
    ...linksTo(eventId),
    action === 'view' && rule.isLibrary ? ofNoRoom : { ...ofNoRoom, ...ownRecordsOf(caller) },
  ]
  return { ownerId, anyOf }
}

/** The sessions that the caller manages, with their guests. */
export const eventsToManage = (ground: Ground, caller: Caller): Match<AnyRecord> => ({
  ...reachOf(ground, OF_SESSIONS, caller, 'change'),
  ...(caller.role === 'cohost' && ownRecordsOf(caller)),
})

const linksTo = (eventId: Match<AnyRecord>[string]): Match<AnyRecord>[] =>
  EVENT_LINKS.map((field) => ({ [field]: eventId }))

/** The ids of sessions and of the pages that announce them. */
function listEvents(
  { records }: Ground,
  ownerId: string,
  match: Match<AnyRecord>,
  others: Match<AnyRecord>[] = [],
): string[] {
  const idsOf = (name: string, found: Match<AnyRecord>) =>
    records
      .of(entityKind(name))
      .list({ ownerId, ...found })
      .map(({ id }) => id)
  const sessionIds = idsOf('scheduled-meeting', match)
  return [...sessionIds, ...idsOf('event', { anyOf: [...others, { linkedMeetingId: oneOf(sessionIds) }] })]
}

/** Conditions for "one of the colleague's rooms", by id or path, and for "one of the events in them". */
function placesOf(ground: Ground, { accountId: ownerId, member }: Caller) {
  const rooms = ground.records.of(ROOMS).list({ ownerId, id: oneOf(member?.roomIds ?? []) })
  const roomId = oneOf(rooms.flatMap(({ id, roomPermalink }) => [id, roomPermalink || id]))
  return { roomId, eventId: oneOf(listEvents(ground, ownerId, { roomId }, [{ roomId }])) }
}

/** Refuses content that ties a record to a room or event of another account, or to one outside the caller's rooms. */
export function needOwnLinks(
  ground: Ground,
  rule: EntityRule,
  caller: Caller,
  content: AnyRecord,
  stored: AnyRecord = {},
) {
  if (!rule.needs) return
  for (const field of ['roomId', ...EVENT_LINKS]) {
    const named = idText(readField(content, field))
    if (!named || named === idText(readField(stored, field))) continue
    if (!mayLinkTo(ground, caller, named)) throw notFound('This room or event does not exist.')
  }
}

/** Older records name a room where an event is meant, so either is looked for. */
function mayLinkTo(ground: Ground, caller: Caller, name: string): boolean {
  const room = findRoomRecord(ground, name)
  if (room) return room.ownerId === caller.accountId && mayActInRoom(caller, room.id)
  for (const kind of EVENT_KINDS) {
    const events = ground.records.of(entityKind(kind))
    const rule = ENTITY_RULES.get(kind)
    if (rule && events.get(name))
      return events.count({ id: name, ...reachOf(ground, rule, caller, 'change') }) > 0
  }
  return !isRoomScoped(caller)
}
