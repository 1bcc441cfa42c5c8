import { assistantOf } from '../assistant/RoomAssistant'
import type { LivePlatform } from '../live'
import { maySend } from '../rooms/rights'
import type { RoomState } from '../rooms/roomState'
import { rightsOf, snapshotFor } from '../rooms/snapshot'
import { isPaused } from './kinds'

/**
 * When a planned live stream goes on, shows its stage to the people who have waited in the room or
 * the Viewer. They have missed what hosts have changed there meanwhile.
 */
export function showStageAgain(live: LivePlatform) {
  const paused = new WeakSet<RoomState>()
  live.rooms.followChanges((room) => {
    const { state } = room
    if (!state) return
    if (isPaused(state)) return void paused.add(state)
    if (!paused.delete(state)) return
    const { meetingStartedAt, sessionId } = state
    // Makes the Viewer ask for its whole state.
    room.audience.tell('meeting-state:started-at', { meetingStartedAt, sessionId })
    for (const participant of room.participants.values()) {
      const { participantId } = participant.person
      if (maySend(state, participantId)) continue
      const viewer = { participantId, ...rightsOf(state, participant) }
      room.tellOne(participant, 'meeting-state:session-reset', snapshotFor(room, state, viewer))
    }
    const { presence } = assistantOf(live.platform, room)
    if (presence.visit) presence.publishPresented()
  })
}
