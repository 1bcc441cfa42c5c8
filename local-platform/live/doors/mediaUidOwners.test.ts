import { expect, it } from 'vitest'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { Receipts } from '../rooms/receipts'
import { giveUid, hasUid } from './mediaUidOwners'

it('leaves everybody who is there their uid, and no former uid any use, when thousands have knocked since', () => {
  const room = {
    places: new Map(),
    audience: { seats: new Map() },
    uidOwners: new Receipts<string>(3),
    changed() {},
  } as unknown as LiveRoom
  const live = { platform: { seals: { fingerprint: (_: string, id: string) => id } } } as unknown as Live
  const has = (participantId: string, agoraUid: string) => hasUid(live, room, { participantId, agoraUid })

  const former = giveUid(room, 'gus', '1000001')
  const gus = giveUid(room, 'gus', '1000002')
  const vic = giveUid(room, 'wv:vic', '1000003')
  room.places.set(gus, { person: { participantId: 'gus', agoraUid: gus } } as never)
  const seat = { doorId: 'wv:vic', place: { person: { agoraUid: vic } } }
  room.audience.seats.set('wv:vic', seat as never)
  for (let count = 0; count < 5; count += 1) giveUid(room, `eve-${count}`, String(2_000_000 + count))

  expect(room.uidOwners.get(gus)).toBeUndefined()
  expect([has('gus', gus), has('wv:vic', vic), has('gus', former)]).toEqual([true, true, false])
  for (const uid of [gus, vic]) expect(giveUid(room, 'eve', uid)).not.toBe(uid)
})
