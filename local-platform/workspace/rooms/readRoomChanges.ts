import { isTakenSegment } from '@protocol/addressBook'
import { cutText, firstField, textOf, type AnyRecord } from '@protocol/fields'
import { slugifyRoomName } from '@/lib/rooms/roomNames'
import { roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import { namesPlatform } from '../../accounts/users/senderName'
import type { Fields } from '../../ground/http/fields'
import { nextNumber } from '../../ground/nextNumber'
import { badRequest, Refusal } from '../../ground/refusal'
import { sameText } from '../../ground/storage/conditions'
import { isId } from '../../ground/storage/ids'
import { liveOf } from '../../live/live'
import type { Platform } from '../../platform'
import { isSomebodysFormerAddress } from './formerAddresses'
import { isOfficialName } from './isOfficialName'
import { type Room, ROOM_SWITCHES, ROOM_TEXTS, ROOMS } from './roomRecord'

type Ground = Pick<Platform, 'records'>

const LONGEST_NAME = 60
const PERMALINK = /^[a-z\d][a-z\d-]{0,59}$/

/** Other names that a request may use for a field. */
const SENT_AS: Readonly<Record<string, string>> = {
  waitingRoomEnabled: 'waitingRoom',
  muteParticipantsOnEntry: 'muteParticipants',
  meetingBackgroundType: 'backgroundType',
  meetingBackgroundSolid: 'backgroundColor',
}

/** The settings that a request names, each with its own type and length. */
export function readRoomSettings({ all }: Fields): Partial<Room> {
  const sent = (field: string) => firstField(all, field, SENT_AS[field] ?? field)
  const settings: AnyRecord = {}
  for (const field of Object.keys(ROOM_SWITCHES))
    if (typeof sent(field) === 'boolean') settings[field] = sent(field)
  for (const [field, longest] of Object.entries(ROOM_TEXTS))
    if (field in all || sent(field) !== undefined)
      settings[field] = cutText(textOf(sent(field)).trim(), longest)
  if (textOf(all.roomType)) settings.sessionType = roomTypeOfRecord({ roomType: all.roomType })
  return settings
}

/** A name that no other room of the workspace has. */
export function needFreeName({ records }: Ground, ownerId: string, typed: string, roomId?: string): string {
  const name = cutText(typed.trim().replace(/\s+/g, ' '), LONGEST_NAME)
  if (!name) throw badRequest('Give the room a name.', { code: 'ROOM_NAME_REQUIRED' })
  const namesake = records.of(ROOMS).find({ ownerId, name: sameText(name) })
  if (namesake && namesake.id !== roomId)
    throw new Refusal(409, 'You already have a room with this name.', { code: 'ROOM_NAME_TAKEN' })
  return name
}

/**
 * Whether a workspace's room may have this address: no page and no other room uses it, it doesn't
 * look like a room's id, and it doesn't pose as a page of the platform.
 */
export function isPermalinkFree(ground: Ground, typed: string, ownerId: string): boolean {
  const roomPermalink = typed.toLowerCase()
  const isUsable = PERMALINK.test(roomPermalink) && !isTakenSegment(roomPermalink) && !isId(roomPermalink)
  return (
    isUsable &&
    !isOfficialName(roomPermalink) &&
    !ground.records.of(ROOMS).find({ roomPermalink }) &&
    !isSomebodysFormerAddress(ground, roomPermalink, ownerId)
  )
}

/**
 * Whether a running session still goes by this address, although its room has another one by now.
 * Its people come back by it, and would get into the next room with this address.
 */
const isHeldBySession = (platform: Platform, permalink: string, roomId?: string): boolean =>
  liveOf(platform)
    .rooms.all()
    .some(({ id, key, state }) => state !== null && key === permalink && id !== roomId)

/** The requested address for a room, or for a new one. Throws if it isn't available. */
export function needFreePermalink(
  platform: Platform,
  typed: string,
  ownerId: string,
  roomId?: string,
): string {
  const permalink = typed.toLowerCase()
  if (!PERMALINK.test(permalink)) throw badRequest('A room URL holds letters, digits and dashes only.')
  if (!isPermalinkFree(platform, permalink, ownerId) || isHeldBySession(platform, permalink, roomId))
    throw new Refusal(409, 'This room URL is already taken.', { code: 'ROOM_URL_TAKEN' })
  return permalink
}

/** An address made from the name, with a number when the plain one is taken. */
export function proposePermalink(platform: Platform, name: string, ownerId: string): string {
  const slug = slugifyRoomName(name)
  const plain = slug && !namesPlatform(slug) ? slug : 'room'
  let permalink = plain
  const isTaken = () => !isPermalinkFree(platform, permalink, ownerId) || isHeldBySession(platform, permalink)
  for (let number = 2; isTaken(); number = nextNumber(number)) permalink = `${plain}-${number}`
  return permalink
}
