import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { VIEWER_SEAT_HANDOFF_KEY } from './entryKeys'

/** Leaves the waiting room's admission token for the Viewer. Both pages name the seat by the same id. */
export function setViewerSeatHandoff(seatId: string, token: string): void {
  if (seatId && token) writeStorageItem('sessionStorage', VIEWER_SEAT_HANDOFF_KEY + seatId, token)
}

export function getViewerSeatHandoff(seatId: string): string | null {
  return readStorageItem('sessionStorage', VIEWER_SEAT_HANDOFF_KEY + seatId)
}

export function clearViewerSeatHandoff(seatId: string): void {
  removeStorageItem('sessionStorage', VIEWER_SEAT_HANDOFF_KEY + seatId)
}
