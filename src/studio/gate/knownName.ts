import { getRejoinName } from '@/entry/links/exit/rejoinMemory'
import { registrantDisplayName } from '@/entry/links/registration/useRegistrationLink'
import { getUserId } from '@/lib/session/user'
import { readRoomDisplayName } from '@/realtime/room/client/people/roomDisplayName'
import type { StudioEntry } from '../state/StudioEntry'
import { readGuestName } from './prejoinMemory'
import type { EntryWay } from './useEntryWay'

type Known = Pick<StudioEntry, 'room' | 'requestedRoom' | 'user' | 'isVisitRoom'>

/**
 * The name that this browser remembers. In a clinic another patient may have used it, so signed-out
 * people get none.
 */
function rememberedName({ room, requestedRoom, user, isVisitRoom }: Known): string {
  if (!user && (isVisitRoom || room.record.isOfClinic === true)) return ''
  const usualName = user ? (user.name ?? user.full_name ?? '') : readGuestName(room.key)
  return readRoomDisplayName(requestedRoom, getUserId(user) || null) || usualName
}

/** The name that the prejoin screen offers; empty when none is known. */
export function knownName(
  { address, registration }: Pick<EntryWay, 'address' | 'registration'>,
  entry: Known,
): string {
  const { pathname, search } = window.location
  return (
    getRejoinName({ pathname, search, roomKey: entry.room.key, isGuest: entry.user === null }) ||
    address.name ||
    registrantDisplayName(registration?.registrant) ||
    rememberedName(entry)
  )
}
