import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import { isOfClinic } from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { isSameBrowser } from './guestProofs'
import type { WaitingEntry, WaitingRoom } from './waitingRoom'
import { waitingRoomOf } from './waitingRoomOf'

/** How long the list keeps somebody whose connection is lost. */
const KEPT_GUEST_MS = 20_000
/**
 * How long the place and the conversation of somebody are kept who comes back, for example with a
 * phone that was locked.
 */
const KEPT_PLACE_MS = 60 * 60_000
const MAX_ASLEEP = 200

export function forgetGuest(room: LiveRoom, entry: WaitingEntry) {
  const waiting = waitingRoomOf(room)
  if (waiting.entries.get(entry.guest.odId) !== entry) return
  waiting.entries.delete(entry.guest.odId)
  waiting.changed()
}

export function keepGuestForAWhile(live: LivePlatform, room: LiveRoom, entry: WaitingEntry) {
  live.platform.clock.after(KEPT_GUEST_MS, () => {
    if (entry.socket !== null || entry.decision) return
    const { asleep, entries } = waitingRoomOf(room)
    // A clinic keeps no places: the next patient may sit at the same tablet.
    if (entries.get(entry.guest.odId) === entry && !isOfClinic(live.platform, room)) {
      for (const oldest of asleep) if (asleep.size >= MAX_ASLEEP) asleep.delete(oldest)
      asleep.add(entry)
      live.platform.clock.after(KEPT_PLACE_MS, () => asleep.delete(entry))
    }
    forgetGuest(room, entry)
    live.peopleChanged.emit(room)
  })
}

/**
 * A guest who has closed the page and waits in a new one is listed once: a host could let in the page that is gone. In
 * a clinic, it may be the next patient.
 */
export function forgetFormerPages({ platform }: LivePlatform, room: LiveRoom, entry: WaitingEntry) {
  const { guest, proofs } = entry
  if (!proofs.registrationDevice || isOfClinic(platform, room)) return
  for (const former of waitingRoomOf(room).entries.values()) {
    const isTheirs = isSameBrowser(former.proofs, proofs) && former.guest.odName === guest.odName
    const isExpected = former.decision?.admitted !== false && !former.enteredAs
    if (isTheirs && isExpected && !former.socket) forgetGuest(room, former)
  }
}

/** The former place of somebody who is back under the same name; who calls themselves otherwise may be somebody else. */
export function wakeGuest(
  { asleep, entries }: WaitingRoom,
  name: unknown,
  isOwn: (entry: WaitingEntry) => boolean,
): WaitingEntry | undefined {
  const entry = [...asleep].find(isOwn)
  if (!entry) return undefined
  asleep.delete(entry)
  const isSameName = entry.guest.odName === (cleanDisplayName(name) || 'Guest')
  return isSameName && !entries.has(entry.guest.odId) ? entry : undefined
}

/** After a restart everybody finds their place and their conversation again. */
export function restoreWaitingRoom(live: LivePlatform, room: LiveRoom) {
  const waiting = waitingRoomOf(room)
  waiting.revision = room.state?.waitingRevision ?? 0
  for (const record of room.state?.waiting ?? []) {
    const entry = { ...record, socket: null, formerSocket: null }
    waiting.entries.set(record.guest.odId, entry)
    keepGuestForAWhile(live, room, entry)
  }
}
