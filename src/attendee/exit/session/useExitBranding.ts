import { useQuery } from '@tanstack/react-query'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { resolveOwnerBranding, useOwnerBrandTitle, type OwnerBrand } from '@/lib/branding/ownerBrand'
import { lookUpFormerRoom } from '../rejoin/checkRejoin'

/** Whose brand the exit page shows: none if the owner is unknown, who may not want ours. */
export type ExitBranding = { at: 'loading' | 'unknown' | 'product' } | { at: 'owner'; brand: OwnerBrand }

/** Finds the brand of a room's owner, and names the tab after it. */
export function useExitBranding(roomId: string): ExitBranding {
  const { data: room, isLoading } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['exit-branding', roomId],
    queryFn: ({ signal }) => lookUpFormerRoom(roomId, signal),
    enabled: roomId !== '',
  })
  const brand = resolveOwnerBranding({ ownerBrand: room?.ownerBrand })
  useOwnerBrandTitle(brand, { pending: isLoading })
  if (isLoading) return { at: 'loading' }
  if (roomId && (!room || room.status === 'unknown')) return { at: 'unknown' }
  return brand.isCustom ? { at: 'owner', brand } : { at: 'product' }
}
