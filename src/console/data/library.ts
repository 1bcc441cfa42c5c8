import { useQuery } from '@tanstack/react-query'
import { apiClient } from '@/lib/api/apiClient'
import type { Workspace } from '../access/WorkspaceProvider'
import { CONSOLE_QUERY_RULES } from './consoleClient'

/** The Studio and the editors read and refresh this entry too. */
const BRAND_KITS_KEY = ['brandKits']

const { BrandKit } = apiClient.entities

/** The workspace's brand kits. */
export const useBrandKitRecords = () =>
  useQuery({ ...CONSOLE_QUERY_RULES, queryKey: BRAND_KITS_KEY, queryFn: () => BrandKit.list() })

/** What the screen of brand kits can do. */
export const brandKitOperations = ({ client }: Pick<Workspace, 'client'>) => ({
  create: (values: object) => client.change(BRAND_KITS_KEY, () => BrandKit.create(values)),
  update: (id: string, values: object) => client.change(BRAND_KITS_KEY, () => BrandKit.update(id, values)),
  remove: (id: string) => client.change(BRAND_KITS_KEY, () => BrandKit.delete(id)),
})
