/*
 * Keeps the code of live contracts unloaded until something needs it. A share, an open list slot
 * or a stored wish mounts the lazy component, which then stays. For managers who are not guests,
 * it also hears requests for the library and stores them as a wish until the host's panel is there
 * to take it.
 */
import { useEffect, useState } from 'react'
import { recordOf } from '@protocol/fields'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { contractShare } from '@/contracts/live/share/contractShare'
import { OPEN_CONTRACTS } from '@/contracts/panel/openContracts'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { useStudio, useStudioRole } from '../state/useStudio'
import { liveContractsOf } from './liveContractsOf'

const StudioLiveContracts = lazyExtra(() => import('./StudioLiveContracts'))

/** Loads live contracts once one is shared, their tab is opened, or a host asks for the library. */
export function LiveContractsWhenNeeded() {
  const state = liveContractsOf(useStudio())
  const { canManage, isGuest } = useStudioRole()
  const isShared = useLive(contractShare, (share) => share !== null)
  const isAskedFor = useLive(state, ({ listSlot, wish }) => listSlot !== null || wish !== null)
  const [isNeeded, setNeeded] = useState(false)
  // Latches during render: the host's panel sets `wish` back to null once it takes it, and without
  // the latch that would unmount the contracts just loaded.
  if (!isNeeded && (isShared || isAskedFor)) setNeeded(true)

  useEffect(() => {
    if (!canManage || isGuest) return undefined
    const hear = (event: Event) => {
      // Comes before the `hasPanel` check, so that a loaded panel's dismissed card returns too.
      state.patch({ dismissedIn: null })
      if (state.get().hasPanel) return
      event.preventDefault()
      state.patch({ wish: recordOf((event as CustomEvent).detail) })
    }
    window.addEventListener(OPEN_CONTRACTS, hear)
    return () => window.removeEventListener(OPEN_CONTRACTS, hear)
  }, [state, canManage, isGuest])

  return <LoadBoundary>{isNeeded && <StudioLiveContracts />}</LoadBoundary>
}
