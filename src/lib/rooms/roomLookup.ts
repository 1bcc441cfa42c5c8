import { readStorageItem, removeStorageItem, writeStorageItem } from '../platform/storage'

/** Results of a room lookup that are needed later, when the person joins or is sent on. */

const WEBINAR_ON_NOW_KEY = 'halvo:webinar-on-now'

const splitOfRoom = new Map<string, unknown>()

/** For a room that runs in several parts: keeps the server's answer, which joining sends back. */
export function rememberRoomSplit(roomId: string, roomSplit: unknown): void {
  splitOfRoom.set(roomId, roomSplit)
}

export function getRoomSplit(roomId: string): unknown {
  return splitOfRoom.get(roomId)
}

/** Keeps the title of the webinar that a room link led on to; it outlives the change of page. */
export function rememberWebinarOnNow(title: string | null | undefined): void {
  writeStorageItem('sessionStorage', WEBINAR_ON_NOW_KEY, title ?? '')
}

/** The kept title, once. */
export function takeWebinarOnNow(): string | null {
  const title = readStorageItem('sessionStorage', WEBINAR_ON_NOW_KEY)
  removeStorageItem('sessionStorage', WEBINAR_ON_NOW_KEY)
  return title
}
