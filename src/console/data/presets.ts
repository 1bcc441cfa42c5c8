import { useQuery } from '@tanstack/react-query'
import { normalizeRoomPreset, type RoomPreset } from '@protocol/presets/roomPreset'
import { unwrapList } from '@/lib/api/answers'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { useWorkspace, type Workspace } from '../access/WorkspaceProvider'
import { CONSOLE_QUERY_RULES } from './consoleClient'

const PRESETS_KEY = ['roomPresets']

const pathOf = (id: string): string => `/room-presets/${encodeURIComponent(id)}`

const readPresets = async ({ client }: Pick<Workspace, 'client'>) =>
  unwrapList(await client.read('/room-presets'))

/** The workspace's room presets, as the API answers them. */
export function useRoomPresets() {
  const workspace = useWorkspace()
  const queryFn = () => readPresets(workspace)
  return useQuery({ ...CONSOLE_QUERY_RULES, queryKey: PRESETS_KEY, queryFn })
}

/** What the presets screen can do. */
export const presetOperations = ({ client }: Workspace) => ({
  savePreset: (preset: object) => client.create(PRESETS_KEY, '/room-presets', preset),
  /** Saves what was edited since the preset was opened, over whatever a colleague has changed in it meanwhile. */
  async changePreset(edited: RoomPreset, opened: RoomPreset) {
    const newest = (await readPresets({ client })).map(normalizeRoomPreset).find(({ id }) => id === edited.id)
    const preset = newest ? { ...layEditsOver(newest, edited, opened), id: edited.id } : edited
    return client.send(PRESETS_KEY, 'POST', '/room-presets', preset)
  },
  deletePreset: (id: string) => client.send(PRESETS_KEY, 'DELETE', pathOf(id)),
  setDefaultPreset: (id: string) => client.send(PRESETS_KEY, 'POST', `${pathOf(id)}/default`),
  trackPresetLaunch: (id: string) => client.send(PRESETS_KEY, 'POST', `${pathOf(id)}/launch`),
})
