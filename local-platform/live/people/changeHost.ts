import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import type { Standing } from '../rooms/roomRecords'
import { applyRole, roleOf } from '../rooms/roles'

/** Makes somebody the host, or nobody, and tells the room. */
export function changeHost(room: LiveRoom, next: Place | null) {
  const { state } = room
  if (!state) return
  const previous = state.hostId
  state.hostId = next?.person.participantId ?? null
  for (const id of [previous, state.hostId]) {
    if (!id) continue
    delete state.roleAssignments[id]
    delete state.shareBlocks[id]
    if (!state.cohostIds.includes(id)) state.cohostIds.push(id)
  }
  for (const place of room.places.values()) {
    applyRole(state, place)
    room.listen(place)
  }
  room.tell('meeting-state:host-changed', {
    newHostParticipantId: state.hostId,
    previousHostParticipantId: previous,
    newHostAgoraUid: next?.person.agoraUid ?? null,
    newHostAccountUserId: next?.person.accountUserId ?? null,
    newHostName: next?.person.name ?? null,
  })
  room.changed()
}

/** Who comes first when the host has left: the owner, then those who run the room by their account. */
const SUCCESSION: readonly Standing[] = ['owner', 'admin', null]

/** A co-host stands in, so that the room is never without somebody who can let people in. */
export function passHostOn(room: LiveRoom, gone?: Place) {
  if (room.state) room.state.isHostChosen = false
  if (room.state && gone?.standing) room.state.standsInFor = gone.person.accountUserId
  const cohosts = [...room.places.values()].filter(({ person }) => isAdmin(room, person.participantId))
  const [next = null] = SUCCESSION.flatMap((standing) => cohosts.filter((one) => one.standing === standing))
  changeHost(room, next)
}

const isAdmin = ({ state }: LiveRoom, participantId: string) =>
  state !== null && roleOf(state, participantId) === 'admin'
