interface RoomPlacement {
  /** The room is the address's path, as in a short room link. */
  roomInPath?: boolean
  roomParam?: string
}

/**
 * Makes an absolute address lead to a webinar's own room. Parameters that don't name a room stay.
 */
export function buildWebinarRoomLink(
  address: string,
  { roomId, webinarId }: { roomId: string; webinarId: string },
  { roomInPath = false, roomParam = 'roomId' }: RoomPlacement = {},
): string {
  const url = new URL(address)
  const query = url.searchParams
  if (roomInPath) url.pathname = `/${encodeURIComponent(roomId)}`
  else {
    for (const name of ['room', 'roomId', 'meeting']) query.delete(name)
    query.set(roomParam, roomId)
  }
  for (const name of ['roomKey', 'pick']) query.delete(name)
  query.set('webinarId', webinarId)
  return url.href
}
