/*
 * Feeds the presets page with presets, brand kits and the operations that the user may perform.
 * Permissions are settled here: the page receives a callback for what is allowed and no prop at
 * all for the rest.
 */
import { RoomPresetsPage } from '@/dashboard/rooms/presets/RoomPresetsPage'
import type { PresetOperations } from '@/dashboard/rooms/presets/usePresetActions'
import { listStateOf } from '@/dashboard/rooms/roomsScreen'
import { useWorkspace, type Workspace } from '../access/WorkspaceProvider'
import { useBrandKitRecords } from '../data/library'
import { presetOperations, useRoomPresets } from '../data/presets'

/**
 * Spreading `false` adds no key, so a refused operation is absent from the result. Creating and
 * setting the default both hang on the 'edit' permission: a user with 'edit' but not 'delete' gets
 * onCreate, onUpdate and onSetDefault, but no onDelete.
 */
function allowedOperations(workspace: Workspace): PresetOperations {
  const { savePreset, changePreset, deletePreset, setDefaultPreset, trackPresetLaunch } =
    presetOperations(workspace)
  const { hasPermission, canLaunch } = workspace.access
  return {
    ...(canLaunch && { onTrackLaunch: trackPresetLaunch }),
    ...(hasPermission('templates', 'edit') && {
      onCreate: savePreset,
      // The id comes after the spread, so it wins over an id inside the preset. Without a third
      // argument, the preset being saved also serves as the one that was opened.
      onUpdate: (id, preset, opened = preset) => changePreset({ ...preset, id }, opened),
      onSetDefault: setDefaultPreset,
    }),
    ...(hasPermission('templates', 'delete') && { onDelete: deletePreset }),
  }
}

/** The presets page, with the workspace's records and what the user may do with them. */
export default function PresetsSection() {
  const presets = useRoomPresets()
  return (
    <RoomPresetsPage
      templates={presets.data}
      brandKits={useBrandKitRecords().data}
      state={listStateOf(presets)}
      onRetry={() => void presets.refetch()}
      {...allowedOperations(useWorkspace())}
    />
  )
}
