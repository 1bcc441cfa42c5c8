import type { RoomCore } from '../RoomCore'
import { currentScope } from '../state/stages'
import { breakoutChannelOf } from './breakoutChannel'

/** The room whose stage the breakout room of this page shows, if it has one of its own. */
export const ownSourceRoomId = ({ store, inputs }: RoomCore): string | null =>
  breakoutChannelOf(store.getConfirmed().breakoutSession, inputs)?.sourceRoomId ?? null

/** Follows the breakout rooms, and this page's way between them: each has a stage of its own. */
export function followBreakouts(room: RoomCore): void {
  const { socket, store, inputs, handlers, self } = room

  socket.on('breakout:session-updated', (breakoutSession) => {
    const [scope, sourceRoomId] = [currentScope(room), ownSourceRoomId(room)]
    const places = (breakoutSession.rooms ?? []).flatMap(({ roomId, roomName, participants }) =>
      (participants ?? []).map(({ odId }) => [odId, { roomId, roomName }] as const),
    )
    store.set({ breakoutSession, breakoutAssignments: Object.fromEntries(places) })
    if (currentScope(room) !== scope) room.syncStage()
    const newSource = ownSourceRoomId(room)
    if (newSource && newSource !== sourceRoomId && socket.roomChannelJoined)
      socket.emit('join-meeting', newSource, inputs.participantId, self.name)
  })
  socket.on('breakout:broadcast-message', (notice) => handlers.onBreakoutBroadcast?.(notice))
}
