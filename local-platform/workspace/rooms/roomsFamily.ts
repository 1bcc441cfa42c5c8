import { hashPassword } from '../../accounts/users/passwords'
import type { Family } from '../../platform'
import { recordKind } from '../../ground/storage/records'

export interface Room {
  name: string
  /** The first path segment that leads into the room. */
  roomPermalink: string
  kind?: string
  sessionType?: string
  requirePassword?: boolean
  passwordHash?: string | null
  waitingRoomEnabled?: boolean
  autoAdmitRegistered?: boolean
}

export const ROOMS = recordKind<Room>('room', ['roomPermalink', 'name'])

export const roomsFamily: Family = {
  async seed({ records }, { hostId, isForChecks }) {
    const rooms = records.of(ROOMS)
    const add = (name: string, more: Partial<Room> = {}) =>
      rooms.create({ ownerId: hostId, name, roomPermalink: name, ...more })
    add('demo')
    if (!isForChecks) return
    add('lobby', { waitingRoomEnabled: true })
    add('secret', { requirePassword: true, passwordHash: await hashPassword('open sesame') })
    add('show', { sessionType: 'webinar' })
  },
}
