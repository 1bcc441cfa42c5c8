import { isTakenSegment } from '@protocol/addressBook'

/** Whether a first path segment can never be the name of a room, because something else lives there. */
export function isReservedPathSegment(segment: string): boolean {
  return isTakenSegment(segment)
}
