import type { FastifyInstance } from 'fastify'
import { isPassword } from '../../accounts/users/passwords'
import { tooManyTries } from '../../ground/refusal'
import { bodyOf } from '../../ground/http/fields'
import { TryLimit } from '../../ground/http/tryLimit'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomsFamily'
import type { Stored } from '../../ground/storage/records'
import type { Live } from '../live'
import { findRoomRecord } from '../rooms/roomRecords'

interface PasswordToken {
  roomId: string
  /** Another password makes the token worthless. */
  passwordHash: string
}

const isProtected = (room: Stored<Room>): room is Stored<Room> & { passwordHash: string } =>
  Boolean(room.requirePassword && room.passwordHash)

export function opensWithPassword({ seals }: Platform, room: Stored<Room>, token: string): boolean {
  if (!isProtected(room)) return true
  const content = seals.open<PasswordToken>('room-password', token)
  return content?.roomId === room.id && content.passwordHash === room.passwordHash
}

const WRONG = { valid: false, message: 'That password is not right. Check it and try again.' }

export function roomPasswordRoutes(api: FastifyInstance, { platform }: Live) {
  const limit = new TryLimit(platform.clock.now, { allowed: 10, windowMs: 60_000 })
  platform.events.on('platform.reset', () => limit.clear())

  api.post('/element/verify-room-password', async (request) => {
    const { sent } = bodyOf(request)
    const name = typeof sent.name === 'string' ? sent.name : ''
    // Exactly as typed: blanks may belong to it.
    const password = typeof sent.password === 'string' ? sent.password : ''
    const key = `${request.ip} ${name.toLowerCase()}`
    const waitSeconds = limit.waitSeconds(key)
    if (waitSeconds > 0) {
      throw tooManyTries(waitSeconds, 'Too many tries. Wait a moment, then try again.', 'TOO_MANY_TRIES')
    }
    const room = findRoomRecord(platform, name)
    if (!room || !isProtected(room) || !(await isPassword(password, room.passwordHash))) {
      limit.failed(key)
      return WRONG
    }
    limit.succeeded(key)
    const content: PasswordToken = { roomId: room.id, passwordHash: room.passwordHash }
    return { valid: true, accessToken: platform.seals.seal('room-password', content) }
  })
}
