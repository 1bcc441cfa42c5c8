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

/** The check that was asked for last, by place. */
const lastChecks = new Map<string, Promise<unknown>>()

/**
 * One check of a place after the other: a hundred guesses at once would else be one try. A full hall behind one address
 * types the right password at once, and none of them is a guess.
 */
async function inTurn<T>(place: string, check: () => Promise<T>): Promise<T> {
  const running = Promise.allSettled([lastChecks.get(place)]).then(check)
  lastChecks.set(place, running)
  try {
    return await running
  } finally {
    if (lastChecks.get(place) === running) lastChecks.delete(place)
  }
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
    const isRight = await inTurn(key, async () => {
      const waitSeconds = limit.waitSeconds(key)
      if (waitSeconds > 0) {
        throw tooManyTries(waitSeconds, 'Too many tries. Wait a moment, then try again.', 'TOO_MANY_TRIES')
      }
      // Exactly as typed: blanks may belong to it.
      const isTheirs = await isPassword(body.text('password'), room.passwordHash)
      if (isTheirs) limit.succeeded(key)
      else limit.failed(key)
      return isTheirs
    })
    if (!isRight) return WRONG
    const content: PasswordToken = { roomId: room.id, passwordMark: markOf(platform, room.passwordHash) }
    return { valid: true, accessToken: platform.seals.seal('room-password', content) }
  })
}
