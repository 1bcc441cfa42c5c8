import type { FastifyInstance } from 'fastify'
import { openSharedPasswords } from '../../accounts/users/sharedPasswords'
import { networkOf } from '../../ground/effort'
import { bodyOf } from '../../ground/http/fields'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import type { LivePlatform } from '../live'
import { findRoomRecord } from '../rooms/roomRecords'

interface PasswordToken {
  roomId: string
  /** Stands for the password, and tells nothing of it: another password makes the token worthless. */
  passwordMark: string
}

const isProtected = (room: Stored<Room>): room is Stored<Room> & { passwordHash: string } =>
  Boolean(room.requirePassword && room.passwordHash)

const markOf = ({ seals }: Platform, passwordHash: string) => seals.fingerprint('room-password', passwordHash)

/** Stands for the password that a room wants now; empty while it wants none. */
export const passwordMarkOf = (platform: Platform, room: Stored<Room>): string =>
  isProtected(room) ? markOf(platform, room.passwordHash) : ''

export function opensWithPassword(platform: Platform, room: Stored<Room>, token: string): boolean {
  if (!isProtected(room)) return true
  const content = platform.seals.open<PasswordToken>('room-password', token)
  return content?.roomId === room.id && content.passwordMark === passwordMarkOf(platform, room)
}

const WRONG = { valid: false, message: 'That password is not right. Check it and try again.' }

export function roomPasswordRoutes(api: FastifyInstance, { platform }: LivePlatform) {
  const isRightPassword = openSharedPasswords(platform, { allowed: 10, windowMs: 60_000 })

  api.post('/element/verify-room-password', async (request) => {
    const body = bodyOf(request)
    const room = findRoomRecord(platform, body.text('name'))
    if (!room || !isProtected(room)) return WRONG
    // Tries are counted by the room's id, because a room has several names. The password counts
    // exactly as typed: blanks may belong to it.
    const asker = { network: `${networkOf(request.ip)} ${room.id}`, browser: body.text('registrationDevice') }
    const isRight = await isRightPassword(asker, body.text('password'), room.passwordHash)
    if (!isRight) return WRONG
    const content: PasswordToken = { roomId: room.id, passwordMark: markOf(platform, room.passwordHash) }
    return { valid: true, accessToken: platform.seals.seal('room-password', content) }
  })
}
