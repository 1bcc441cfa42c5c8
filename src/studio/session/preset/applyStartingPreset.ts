import { recordOf } from '@protocol/fields'
import { permissionLevelOf, type RoomPreset } from '@protocol/presets/roomPreset'
import type { HostControlChanges, StageLayoutId } from '@protocol/room/records'
import { describeFailure } from '@/components/actions/useAction'
import { apiClient } from '@/lib/api/apiClient'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { isStageLayoutId } from '@/realtime/room/records/stage/sharedStageLayout'
import { brandKitToLiveBranding } from '@/stage/rules/branding/liveBranding'
import { asksForRecording } from '../../broadcast/recording/recordingPolicy'
import { service } from '../../places/service'
import type { Studio } from '../../state/Studio'
import { watch } from '../../state/watch'
import { startingPresetId, startingPresetOf } from './startingPreset'

/** The room shares four layouts; a preset's other ones start as the nearest of them. */
const NEAREST_LAYOUTS: Readonly<Record<string, StageLayoutId>> = {
  speaker_filmstrip: 'speaker_top',
  screen_filmstrip: 'speaker_top',
  screen_thumbnails: 'speaker_side',
  presenter_pip: 'focus',
}

const sharedLayoutOf = ({ layout }: RoomPreset): StageLayoutId =>
  isStageLayoutId(layout) ? layout : (NEAREST_LAYOUTS[layout] ?? 'gallery')

/**
 * The host controls that a preset sets in a new session. It only adds restrictions: a waiting room
 * that the room has by itself stays on.
 */
function hostControlsOf(
  { core_features: has, permissions, advanced_settings }: RoomPreset,
  isToBeRecorded: boolean,
): HostControlChanges {
  const isLimited = (level: string) => permissionLevelOf(level) !== 'everyone'
  const controls: HostControlChanges = { maxParticipants: advanced_settings.max_participants }
  if (has.waiting_room) controls.waitingRoomEnabled = true
  if (!has.chat) controls.chatDisabledForAll = true
  if (!has.reactions) controls.allowGuestReactions = false
  if (isLimited(permissions.chat_permissions)) controls.allowGuestChat = false
  if (!has.screen_share || isLimited(permissions.who_can_share)) controls.allowGuestScreenShare = false
  // This mutes newcomers, too. `muteAll` would also mute the hosts among them.
  if (isLimited(permissions.who_can_unmute)) controls.muteAttendees = true
  else if (advanced_settings.mute_on_entry) controls.muteAll = true
  if (isLimited(permissions.who_can_see_participants)) controls.peopleListHidden = true
  if (!has.recording && !isToBeRecorded) controls.recordingOff = true
  if (permissionLevelOf(permissions.recording_permissions) === 'host_only')
    controls.recordingByHostOnly = true
  // Captions live on the transcription: it ends only where neither is wanted.
  if (!has.transcription && !has.live_captions) controls.transcriptionOff = true
  return controls
}

/**
 * Whether nobody has changed the session yet. The preset itself changes the layout, so it isn't
 * applied again after a reload or by a later host.
 */
function isUntouched({ room }: Studio): boolean {
  const { stageLayout, hostControls } = room.get()
  return stageLayout.version === 0 && (hostControls.__policyRevision ?? 1) === 1
}

/** Null for a kit that was deleted since, or that a co-host from another workspace may not read: the room keeps its own. */
const findBrandKit = (id: string) =>
  apiClient.entities.BrandKit.get(id).catch((failure: unknown) => {
    if (recordOf(failure).status !== 404) throw failure
    return null
  })

async function applyPreset(studio: Studio, signal: AbortSignal): Promise<void> {
  const preset = await startingPresetOf(studio)
  if (signal.aborted || !isUntouched(studio)) return
  if (!preset) throw new Error(translate('This preset does not exist.'))
  const room = studio.room.get()
  const controls = hostControlsOf(preset, asksForRecording(studio.entry.get().room.record, room.hostControls))
  const answers = await Promise.all([
    room.emitStageLayout(sharedLayoutOf(preset)),
    room.emitHostControlsUpdate(controls),
  ])
  const refusal = answers.find(({ ok, superseded }) => !ok && !superseded)
  if (refusal) throw new Error(refusal.error)
  const brandKit = preset.brand_kit_id && (await findBrandKit(preset.brand_kit_id))
  if (brandKit) room.emitBrandKitUpdate(brandKitToLiveBranding(brandKit))
}

/** Sets a new session up by the preset that the host launched, else by the room's own. */
export function applyStartingPreset(studio: Studio, signal: AbortSignal): void {
  if (!startingPresetId(studio)) return
  const tellFailure = (failure: unknown) =>
    toast.error(translate('The preset could not be applied'), {
      description: describeFailure(translate, failure),
    })
  watch(
    studio.room,
    ({ isRoomJoinConfirmed, hostControlsSnapshotReady }) => isRoomJoinConfirmed && hostControlsSnapshotReady,
    (isInRoom) => {
      if (isInRoom && isUntouched(studio)) applyPreset(studio, signal).catch(tellFailure)
    },
    signal,
  )
}

export default service(applyStartingPreset)
