import { useEffect } from 'react'
import { createLive } from './Live'

/** What a reload costs somebody at a room's door: nothing, or what they have chosen there. */
type ReloadCost = 'nothing' | 'choices'

/** Set while the page shows the door of a room. A newer build should be loaded before somebody enters. */
export const roomDoor = createLive<ReloadCost | null>(null)

/** For screens in front of a room. */
export function useRoomDoor(reloadCost: ReloadCost): void {
  useEffect(() => {
    roomDoor.set(reloadCost)
    return () => roomDoor.set(null)
  }, [reloadCost])
}
