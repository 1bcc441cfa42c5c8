import { useMemo } from 'react'
import type { ContractShareView } from '@protocol/contracts/live'
import type { FollowedView } from '../../core/viewer/viewPosition'

/** A leader's view for the viewer: a new object only when the leader has moved. */
export function useFollowedView(view: ContractShareView | null): Required<FollowedView> {
  const { page = 0, offset = 0, zoom = 1, at = 0 } = view ?? {}
  return useMemo(() => ({ page, offset, zoom, at }), [page, offset, zoom, at])
}
