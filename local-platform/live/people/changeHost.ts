import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { applyRole, roleOf } from '../rooms/roles'
import type { Standing } from '../rooms/roomRecords'

/** Makes somebody the host, or nobody, and tells the room. */
export function changeHost(room: LiveRoom, next: Participant | null) {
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
  for (const participant of room.participants.values()) {
    applyRole(state, participant)
    room.subscribe(participant)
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

/** Makes a co-host the host, so that there is always somebody who can let people in. */
export function passHostOn(room: LiveRoom, gone?: Participant) {
  if (room.state) room.state.isHostChosen = false
  if (room.state && gone?.standing) room.state.standsInFor = gone.person.accountUserId
  const cohosts = [...room.participants.values()].filter(({ person }) => isAdmin(room, person.participantId))
  const [next = null] = SUCCESSION.flatMap((standing) => cohosts.filter((one) => one.standing === standing))
  changeHost(room, next)
}

const isAdmin = ({ state }: LiveRoom, participantId: string) =>
  state !== null && roleOf(state, participantId) === 'admin'
