import { permissionLevelOf, type RoomPreset } from '@protocol/presets/roomPreset'
import { createLive } from '@/lib/live/Live'
import { startingPresetOf } from '../../session/preset/startingPreset'
import type { StudioRoom } from '../../state/StudioEntry'
import { studioPart } from '../../state/studioPart'

/** What the room and its preset say about recording. */
export interface RecordingPolicy {
  isAllowed: boolean
  isForHostOnly: boolean
  startsByItself: boolean
}

function readPolicy({ record }: StudioRoom, preset?: RoomPreset | null): RecordingPolicy {
  const isAllowed = record.allowRecording !== false && preset?.core_features.recording !== false
  return {
    isAllowed,
    isForHostOnly: !!preset && permissionLevelOf(preset.permissions.recording_permissions) === 'host_only',
    startsByItself:
      isAllowed && (record.autoRecordWebinar === true || !!preset?.advanced_settings.auto_record_on_start),
  }
}

/** The room's word holds at once, the preset's when that is loaded. */
export const recordingPolicyOf = studioPart((studio) => {
  const { room } = studio.entry.get()
  const policy = createLive(readPolicy(room))
  // Whoever applies the preset tells of a failure to load it.
  startingPresetOf(studio).then(
    (preset) => policy.set(readPolicy(room, preset)),
    () => {},
  )
  return policy
})
