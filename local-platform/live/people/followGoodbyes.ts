import { textOf } from '@protocol/fields'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Place } from '../rooms/place'
import { isDoorShut } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import { forgetUnusedAdmissions } from '../waiting-room/keptGuests'
import { isOnAir } from '../session/kinds'
import { tellSession } from '../session/tellSession'
import { handOnMarks } from '../whiteboard/boards'
import { clearFormerGuests } from './clearFormerGuests'
import { nameAfterEvent } from './joinRoom'
import type { Stay } from './stays'
import { EARLY_MS, GOODBYE_MS, lengthOf, overlapOf } from './timesTogether'
import { beginTalkOf, isForAllWhoCome, isNameOfOne } from './talks'

/** How long a guest who has gone was there with those who stay, if these are the next ones; else null. */
function goodbyeTo({ state }: LiveRoom, stays: readonly Stay[], staying: readonly Place[]): number | null {
  const together = staying.map(({ person }) =>
    overlapOf(stays, state?.attendance?.[person.participantId]?.stays ?? []),
  )
  const isNext = together.every((ms) => ms < GOODBYE_MS && lengthOf(stays) - ms >= EARLY_MS)
  return isNext && staying.length > 0 ? Math.max(...together) : null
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
    !left ||
    // Through an open door colleagues come and go.
    !isDoorShut(state)
  )
    return
  const now = live.platform.clock.now()
  const guests = [...places.values()].filter((place) => !place.standing && isExpected(place, now))
  // Whom the host has made co-host may be the next guest, or help from one guest to the next.
  const attendees = guests.filter((place) => !runsRoom(state, place))
  const staying = attendees.length > 0 ? attendees : guests
  // Whoever is called the same has gone on at their phone.
  if (staying.some(({ person }) => person.name && isNameOfOne(names, person.name))) return
  const togetherMs = goodbyeTo(room, stays, staying)
  if (togetherMs === null) return
  const waitMs = left.at + togetherMs - now
  if (isLost && waitMs > 0) {
    live.platform.clock.after(waitMs, () => room.state === state && review(live, room, goneId, isLost))
    return
  }
  beginTalkOf(live, room, staying, left.at)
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
