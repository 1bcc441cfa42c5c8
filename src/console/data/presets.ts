import { useQuery } from '@tanstack/react-query'
import { unwrapList } from '@/lib/api/answers'
import { useWorkspace, type Workspace } from '../access/WorkspaceProvider'
import { CONSOLE_QUERY_RULES } from './consoleClient'

const PRESETS_KEY = ['roomPresets']

const pathOf = (id: string): string => `/room-presets/${encodeURIComponent(id)}`

/** The workspace's room presets, as the API answers them. */
export function useRoomPresets() {
  const { client } = useWorkspace()
  const queryFn = async () => unwrapList(await client.read('/room-presets'))
  return useQuery({ ...CONSOLE_QUERY_RULES, queryKey: PRESETS_KEY, queryFn })
}

/** What the presets screen can do. */
export const presetOperations = ({ client }: Workspace) => ({
  /** With an `id` it saves over that preset. */
  savePreset: (preset: object) => client.send(PRESETS_KEY, 'POST', '/room-presets', preset),
  deletePreset: (id: string) => client.send(PRESETS_KEY, 'DELETE', pathOf(id)),
  setDefaultPreset: (id: string) => client.send(PRESETS_KEY, 'POST', `${pathOf(id)}/default`),
  trackPresetLaunch: (id: string) => client.send(PRESETS_KEY, 'POST', `${pathOf(id)}/launch`),
})
