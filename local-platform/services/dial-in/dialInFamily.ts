/*
 * Answers whether a room can be joined by phone and hands out a code for it. Both routes look the
 * room up through `findRoom`, so with the switch off every room seems not to exist. The code is
 * only returned, not kept.
 */
import { randomInt } from 'node:crypto'
import { recordOf, textOf } from '@protocol/fields'
import { bodyOf } from '../../ground/http/fields'
import { notFound, Refusal } from '../../ground/refusal'
import { opensWithPassword } from '../../live/doors/roomPassword'
import { findRoomRecord, standingOf } from '../../live/rooms/roomRecords'
import type { Family } from '../../platform'

/** From the range that is kept free for examples. */
const NUMBER = '+12025550142'
const CODE_LIFE_MS = 600_000

/**
 * Replaces the telephone service. No call can reach this machine, so it is only offered with the
 * switch "dialIn".
 */
export const dialInFamily: Family = {
  routes(api, platform) {
    const findRoom = (name: string) =>
      platform.faults.switched('dialIn') === null ? null : findRoomRecord(platform, name)

    api.get('/phone-dial-in/availability', (request) => ({
      available: findRoom(textOf(recordOf(request.query).channelName)) !== null,
    }))

    api.post('/phone-dial-in/code', (request) => {
      const body = bodyOf(request)
      const room = findRoom(body.text('channelName'))
      if (!room) throw notFound('This room takes no phone calls.')
      body.needText('name', 'Enter your name first.')
      // Whoever has a standing in the room needs no password; others must send a token that opens
      // it.
      const isHost = standingOf(platform.callers.find(request), room) !== null
      if (!isHost && !opensWithPassword(platform, room, body.text('roomPasswordToken')))
        throw new Refusal(403, 'Enter the room password first.')
      // The upper bound is exclusive, so the code has six digits and never starts with 0.
      return { number: NUMBER, code: String(randomInt(100_000, 1_000_000)), expiresIn: CODE_LIFE_MS }
    })
  },
}
