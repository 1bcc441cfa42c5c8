import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { TELEHEALTH_VISIT_ROOM_KEY } from '../entryKeys'

/** The clinic visit's room that this tab entered; empty when it entered none. */
export function getTelehealthVisitRoom(): string {
  return readStorageItem('sessionStorage', TELEHEALTH_VISIT_ROOM_KEY) ?? ''
}

/** Call it when the tab enters a clinic visit: the visit's admission then also opens the rooms that belong to it. */
export function setTelehealthVisitRoom(roomId: string): void {
  writeStorageItem('sessionStorage', TELEHEALTH_VISIT_ROOM_KEY, roomId)
}
