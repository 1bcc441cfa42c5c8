import type { FastifyInstance } from 'fastify'
import { isPassword } from '../../accounts/users/passwords'
import { tooManyTries } from '../../ground/refusal'
import { bodyOf } from '../../ground/http/fields'
import { TryLimit } from '../../ground/http/tryLimit'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import type { Stored } from '../../ground/storage/records'
import type { Live } from '../live'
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

export function roomPasswordRoutes(api: FastifyInstance, { platform }: Live) {
  const limit = new TryLimit(platform.clock.now, { allowed: 10, windowMs: 60_000 })
  platform.events.on('platform.reset', () => limit.clear())

  api.post('/element/verify-room-password', async (request) => {
    const body = bodyOf(request)
    const room = findRoomRecord(platform, body.text('name'))
    if (!room || !isProtected(room)) return WRONG
    // By the room, which has many names.
    const key = `${request.ip} ${room.id}`
    const waitSeconds = limit.waitSeconds(key)
    if (waitSeconds > 0) {
      throw tooManyTries(waitSeconds, 'Too many tries. Wait a moment, then try again.', 'TOO_MANY_TRIES')
    }
    // Counted before the slow part, or a hundred at once would be one try.
    limit.failed(key)
    // Exactly as typed: blanks may belong to it.
    if (!(await isPassword(body.text('password'), room.passwordHash))) return WRONG
    limit.succeeded(key)
    const content: PasswordToken = { roomId: room.id, passwordMark: markOf(platform, room.passwordHash) }
    return { valid: true, accessToken: platform.seals.seal('room-password', content) }
  })
}
