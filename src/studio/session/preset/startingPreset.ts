import { idText } from '@protocol/fields'
import { normalizeRoomPreset, type RoomPreset } from '@protocol/presets/roomPreset'
import { unwrapList } from '@/lib/api/answers'
import { requestJson } from '@/lib/api/requestJson'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'

/** The preset that the host launched, else the room's own; empty when there is none. */
export function startingPresetId(studio: Studio): string {
  const { search, room } = studio.entry.get()
  return new URLSearchParams(search).get('template') || idText(room.record.defaultTemplateId)
}

/** That preset, loaded once for the page. */
export const startingPresetOf = studioPart(async (studio): Promise<RoomPreset | undefined> => {
  const presetId = startingPresetId(studio)
  if (!presetId) return undefined
  const { key } = studio.entry.get().room
  const answer = await requestJson(`/room-presets?roomId=${encodeURIComponent(key)}`)
  const presets = unwrapList(answer).map(normalizeRoomPreset)
  return presets.find(({ id }) => id === presetId)
})
