import type { Family } from '../platform'

export interface Room {
  name: string
  /** The first path segment that leads into the room. */
  roomPermalink: string
}

export const roomsFamily: Family = {
  seed({ records }, { hostId }) {
    records.of<Room>('room').create({ ownerId: hostId, name: 'demo', roomPermalink: 'demo' })
  },
}
