import { textOf } from '@protocol/fields'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Place } from '../rooms/place'
import { runsRoom } from '../rooms/roles'
import { forgetUnusedAdmissions } from '../waiting-room/keptGuests'
import { isOnAir } from '../session/kinds'
import { tellSession } from '../session/tellSession'
import { handOnMarks } from '../whiteboard/boards'
import { clearFormerGuests } from './clearFormerGuests'
import { nameAfterEvent } from './joinRoom'
import type { Stay } from './stays'
import { EARLY_MS, GOODBYE_MS, lengthOf, overlapOf } from './timesTogether'
import { beginTalkOf, haveOthersGone, isForAllWhoCome, type Talk } from './talks'

/**
 * The next guests among those who stay: how long they have met the one who has gone, and who has been there with both. Null if
 * the talk goes on.
 */
function findNext(room: LiveRoom, talk: Talk, stays: readonly Stay[], staying: readonly Place[]) {
  const metFor = ({ person }: Place) =>
    overlapOf(stays, room.state?.attendance?.[person.participantId]?.stays ?? [])
  const next = staying.filter((place) => metFor(place) < GOODBYE_MS)
  const companions = staying.filter((place) => !next.includes(place))
  const togetherMs = Math.max(...next.map(metFor))
  const isNext = next.length > 0 && lengthOf(stays) - togetherMs >= EARLY_MS
  if (!isNext || (companions.length > 0 && !haveOthersGone(room, talk, companions))) return null
  return { next, companions, togetherMs }
}

/**
 * Hosts let the next guest in while the one before says goodbye. Once that one has gone, the talk of those who stay begins: its
 * recording, notes and title are no more the former guest's. Whoever has lost the link may be away for as long as they were
 * together.
 */
function review(live: Live, room: LiveRoom, goneId: string, isLost: boolean) {
  const { state, places } = room
  const talk = state?.talks?.at(-1)
  const { stays = [], names = [], isHostOf } = state?.attendance?.[goneId] ?? {}
  const left = stays.at(-1)?.to
  if (
    !state ||
    !talk ||
    state.sessionType !== 'meeting' ||
    isOnAir(state) ||
    isForAllWhoCome(talk) ||
    isHostOf === 'room' ||
    !left
  )
    return
  const now = live.platform.clock.now()
  const guests = [...places.values()].filter((place) => !place.standing && isExpected(place, now))
  // Whom the host has made co-host may be the next guest, or help from one guest to the next.
  const attendees = guests.filter((place) => !runsRoom(state, place))
  const staying = attendees.length > 0 ? attendees : guests
  // Whoever is called the same has gone on at their phone.
  if (staying.some(({ person }) => person.name && names.includes(person.name))) return
  const found = findNext(room, talk, stays, staying)
  if (!found) return
  const waitMs = left.at + found.togetherMs - now
  if (isLost && waitMs > 0) {
    live.platform.clock.after(waitMs, () => room.state === state && review(live, room, goneId, isLost))
    return
  }
  beginTalkOf(live, room, found, left.at)
  handOnMarks(live.platform.records, room.id, [talk.since, left.at + 1])
  clearFormerGuests(live, room)
  state.sessionName = nameAfterEvent(live, room, state) ?? state.nextSessionName ?? state.sessionName
  delete state.nextSessionName
  tellSession(room, state)
  forgetUnusedAdmissions(live, room)
  room.changed()
  live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
}

export function followGoodbyes(live: Live) {
  live.platform.events.on('participant.left', ({ data }) => {
    // They go on at another page.
    const isThere = data.reason === 'joined_elsewhere'
    const room = isThere ? null : live.rooms.byId(textOf(data.roomId))
    if (room) review(live, room, textOf(data.participantId), data.reason === 'connection_lost')
  })
}
