/*
 * Finds a name to offer by trying sources in turn until one isn't empty: a recent exit, the
 * address, the registration, and last this browser's memory or the account. Both the exit and the
 * memory ask `isPatient` first, so a patient at a shared device isn't offered the name of the one
 * before.
 */
import { getRejoinName } from '@/entry/links/exit/rejoinMemory'
import { registrantDisplayName } from '@/entry/links/registration/useRegistrationLink'
import { getUserId } from '@/lib/session/user'
import { readRoomDisplayName } from '@/realtime/room/client/people/roomDisplayName'
import { isPatient } from '../state/isPatient'
import type { StudioEntry } from '../state/StudioEntry'
import { readGuestName } from './prejoinMemory'
import type { EntryWay } from './useEntryWay'

type Known = Pick<StudioEntry, 'room' | 'requestedRoom' | 'user' | 'isVisitRoom'>

/** The name that this browser remembers. */
function rememberedName(known: Known): string {
  const { room, requestedRoom, user } = known
  const accountName = user?.name ?? user?.full_name ?? ''
  if (isPatient(known)) return accountName
  const usualName = user ? accountName : readGuestName(room.key)
  // A name stored for this room beats the usual one: 'Immy' is offered although the account says
  // 'Imogen'.
  return readRoomDisplayName(requestedRoom, getUserId(user) || null) || usualName
}

/** The name under which somebody was here a moment ago. */
function rejoinName(known: Known): string {
  if (isPatient(known)) return ''
  const { pathname, search } = window.location
  return getRejoinName({ pathname, search, roomKey: known.room.key, isGuest: known.user === null })
}

/** The name that the prejoin screen offers; empty when none is known. */
export const knownName = (
  { address, registration }: Pick<EntryWay, 'address' | 'registration'>,
  entry: Known,
): string =>
  rejoinName(entry) ||
  address.name ||
  registrantDisplayName(registration?.registrant) ||
  rememberedName(entry)
