import { randomBytes } from 'node:crypto'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'
import type { Room } from '../rooms/roomRecord'

type Ground = Pick<Platform, 'records'>

/** The record that separates a person's clicks in one room from those of other co-hosts. */
export const findCoHostRecord = ({ records }: Ground, { ownerId, id }: Stored<Room>, userId: string) =>
  records.of(entityKind('co-host')).find({ ownerId, meetingId: id, userId })

/** Whether the co-hosts of a room bring people to it: patients come to a visit by their own invitation alone. */
export const hasSmartLinks = ({ kind }: Room): boolean => kind !== 'visit'

/** Gives a co-host their link to a room. Who comes back as co-host has the old one, with its clicks. */
export function giveSmartLink(ground: Ground, room: Stored<Room>, user: { id: string; name: string }): void {
  if (!hasSmartLinks(room) || findCoHostRecord(ground, room, user.id)) return
  const place = { ownerId: room.ownerId, meetingId: room.id }
  const { id: cohostId } = ground.records
    .of(entityKind('co-host'))
    .create({ ...place, userId: user.id, userName: user.name })
  const shortCode = randomBytes(5).toString('hex')
  ground.records
    .of(entityKind('attribution-link'))
    .create({ ...place, cohostId, shortCode, totalClicks: 0, status: 'active' })
}
