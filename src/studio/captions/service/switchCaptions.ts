import { getUserId } from '@/lib/session/user'
import { readRoomCaptionsChoice, saveRoomCaptionsChoice } from '@/realtime/speech/roomCaptionsChoice'
import type { Studio } from '../../state/Studio'
import { captionsOf } from '../captionsOf'

function choiceOwner(studio: Studio): [roomKey: string, sessionId: string, scope: string] {
  const { room, user, participantId } = studio.entry.get()
  return [room.key, studio.room.get().liveSessionId ?? '', getUserId(user) || participantId]
}

/** Switches this person's captions on, also after a reload during this session. */
export function startStudioCaptions(studio: Studio): void {
  saveRoomCaptionsChoice(...choiceOwner(studio), true)
  captionsOf(studio).patch({ isOn: true, isAskedFor: true })
}

export function stopStudioCaptions(studio: Studio): void {
  saveRoomCaptionsChoice(...choiceOwner(studio), false)
  captionsOf(studio).patch({ isOn: false, isAskedFor: false, isStarting: false, lines: [], failure: null })
}

/** Switches captions on where this person has left them so in this session. */
export function restoreCaptionsChoice(studio: Studio): void {
  const [roomKey, sessionId, scope] = choiceOwner(studio)
  if (readRoomCaptionsChoice(roomKey, sessionId, scope, scope)) captionsOf(studio).patch({ isOn: true })
}
