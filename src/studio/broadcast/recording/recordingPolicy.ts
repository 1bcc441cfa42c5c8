import { permissionLevelOf, type RoomPreset } from '@protocol/presets/roomPreset'
import type { HostControls } from '@protocol/room/records'
import { computeLive } from '@/lib/live/computeLive'
import { createLive } from '@/lib/live/Live'
import { startingPresetOf } from '../../session/preset/startingPreset'
import type { StudioRoom } from '../../state/StudioEntry'
import { studioPart } from '../../state/studioPart'

/** What the room, its session and its preset say about recording. */
export interface RecordingPolicy {
  isAllowed: boolean
  isForHostOnly: boolean
  startsByItself: boolean
}

/**
 * Whether the room or its event is to be recorded. That says more than a preset which only has no
 * recording among its features. What is switched in the event's settings while the room is open
 * counts before the room's record, which this page has read on entering.
 */
export const asksForRecording = (
  { autoRecordWebinar }: StudioRoom['record'],
  { recordsByItself }: Pick<HostControls, 'recordsByItself'>,
): boolean => recordsByItself ?? autoRecordWebinar === true

function readPolicy(
  { record }: StudioRoom,
  { recordingOff, recordingByHostOnly, recordsByItself }: HostControls,
  preset?: RoomPreset,
): RecordingPolicy {
  const isAskedFor = asksForRecording(record, { recordsByItself })
  const isAllowed =
    record.allowRecording !== false &&
    !recordingOff &&
    (isAskedFor || preset?.core_features.recording !== false)
  const isHostsByPreset =
    !!preset && permissionLevelOf(preset.permissions.recording_permissions) === 'host_only'
  return {
    isAllowed,
    isForHostOnly: !!recordingByHostOnly || isHostsByPreset,
    startsByItself: isAllowed && (isAskedFor || !!preset?.advanced_settings.auto_record_on_start),
  }
}

/**
 * The preset's rule counts once it is loaded. Co-hosts can't load it, but the session tells them.
 */
export const recordingPolicyOf = studioPart((studio) => {
  const preset = createLive<RoomPreset | undefined>(undefined)
  // `applyStartingPreset` reports a failure to load it.
  startingPresetOf(studio).then(preset.set, () => {})
  return computeLive(
    [preset, studio.room],
    () => [studio.entry.get().room, studio.room.get().hostControls, preset.get()],
    (facts) => readPolicy(...facts),
  )
})
