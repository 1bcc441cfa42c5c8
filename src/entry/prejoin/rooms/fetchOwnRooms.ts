import { firstField, idText, listOf, numberOrNull, recordOf, trimmedTextOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import type { PickedRoom } from '../prejoinChoice'

/** The rooms of the signed-in host, as the server lists them. */
export async function fetchOwnRooms({ limit = 100, signal }: { limit?: number; signal?: AbortSignal } = {}) {
  const answer = await requestJson<unknown>(`/rooms?limit=${limit}&includeCopyLinkTemplate=false`, {
    signal,
    fallbackText: text('Could not load rooms ({status})'),
  })
  const { data = answer, totalOwnerRooms } = recordOf(answer)
  return { rooms: listOf(data), totalOwnerRooms: numberOrNull(totalOwnerRooms) }
}

/** A room of that list as one to enter; null when it is switched off or has no key. */
export function toPickedRoom(value: unknown): PickedRoom | null {
  const room = recordOf(value)
  const id = idText(firstField(room, '_id', 'id'))
  const keys = [room.channelName, room.roomId, room.roomPermalink, room.name].map(trimmedTextOf)
  const channelName = keys.find(Boolean)
  if (!id || !channelName || firstField(room, 'is_active', 'isActive') === false) return null
  const name = [room.displayName, room.name, room.roomName].map(trimmedTextOf).find(Boolean) ?? channelName
  return { ...room, id, channelName, name }
}
