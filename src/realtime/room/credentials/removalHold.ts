import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'

/** sessionStorage, followed by the room: until when the host's removal keeps this tab out, by this device's clock. */
const KEY_PREFIX = 'halvo-removed-until:'

/** The room said for how long; a room that says nothing changes nothing. */
export function rememberRemovalHold(room: string, forMs: number | null | undefined): void {
  if (forMs && forMs > 0)
    writeStorageItem('sessionStorage', KEY_PREFIX + room, String(Math.ceil(Date.now() + forMs)))
}

/** 0 when nothing is known of a removal. */
export const readRemovalHold = (room: string): number =>
  Number(readStorageItem('sessionStorage', KEY_PREFIX + room)) || 0
