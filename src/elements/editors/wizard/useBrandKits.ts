import { useQuery } from '@tanstack/react-query'
import { apiClient } from '@/lib/api/apiClient'
import type { BrandKit } from '@/stage/rules/branding/brandKit'

/** A kit as it is stored: any of its groups may be missing. */
export type StoredBrandKit = Partial<BrandKit> & { id: string }

interface Options {
  enabled?: boolean
  /** For a live room: the host may have edited a kit in the console, in another window. */
  refetchOnWindowFocus?: 'always'
}

/** Hosts choose the kit that new elements start from as their workspace's "Global Default". */
const markDefault = (kits: StoredBrandKit[]): StoredBrandKit[] =>
  kits.map((kit) => ({ ...kit, is_default: kit.is_default || kit.is_global_default }))

/** The account's brand kits. */
export const useBrandKits = (options: Options = {}) =>
  useQuery({
    queryKey: ['brandKits'],
    queryFn: () => apiClient.entities.BrandKit.list<StoredBrandKit>(),
    staleTime: 30_000,
    select: markDefault,
    ...options,
  })

/** The kit that a new element starts from. */
export const defaultBrandKit = (kits: readonly StoredBrandKit[] = []): StoredBrandKit | undefined =>
  kits.find((kit) => kit.is_default) ?? kits[0]
