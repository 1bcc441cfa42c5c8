/*
 * Exercises how uids are given, checked and withdrawn, on a stub room with only the fields those
 * functions touch. Uids come from giveUid, and people are then placed in the room by hand, since
 * giving a uid seats nobody.
 */
import { expect, it } from 'vitest'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { Receipts } from '../rooms/receipts'
import { giveUid, hasUid } from './mediaUidOwners'

function openRoom(kept = 3) {
  const room = {
    participants: new Map(),
    audience: { seats: new Map() },
    uidOwners: new Receipts<string>(kept),
    changed() {},
  } as unknown as LiveRoom
  // The fingerprint hands back the id itself, so hasUid finds seats that watch stores under plain
  // ids.
  const live = {
    platform: { seals: { fingerprint: (_: string, id: string) => id } },
  } as unknown as LivePlatform
  const has = (participantId: string, agoraUid: string) => hasUid(live, room, { participantId, agoraUid })
  const watch = (id: string, agoraUid: string) =>
    room.audience.seats.set(id, { doorId: id, participant: { person: { agoraUid } } } as never)
  return { room, has, watch }
}

it('withdraws the uid by which an attendee listens when the door has given them another one', () => {
  const { room, has, watch } = openRoom()
  const first = giveUid(room, 'wv:vic', '1000001')
  watch('wv:vic', first)
  const second = giveUid(room, 'wv:vic', '1000002')
  // The seat still carries the first uid, but the withdrawn entry in uidOwners is read before it.
  expect([has('wv:vic', first), has('wv:vic', second)]).toEqual([false, true])
})

it('lets everybody who is there keep their uid, and no former uid work, after thousands of new knocks', () => {
  const { room, has, watch } = openRoom()

  const former = giveUid(room, 'gus', '1000001')
  const gus = giveUid(room, 'gus', '1000002')
  const vic = giveUid(room, 'wv:vic', '1000003')
  // Participants are keyed by uid, audience seats by id.
  room.participants.set(gus, { person: { participantId: 'gus', agoraUid: gus } } as never)
  watch('wv:vic', vic)
  // Five more uids push all earlier ones out of the three kept.
  for (let count = 0; count < 5; count += 1) giveUid(room, `eve-${count}`, String(2_000_000 + count))

  expect(room.uidOwners.get(gus)).toBeUndefined()
  // The former uid has no entry left either, but neither a participant nor a seat carries it.
  expect([has('gus', gus), has('wv:vic', vic), has('gus', former)]).toEqual([true, true, false])
  for (const uid of [gus, vic]) expect(giveUid(room, 'eve', uid)).not.toBe(uid)
})

it('gives a uid quickly, however often somebody has knocked before', () => {
  const { room } = openRoom(10_000)
  for (let count = 0; count < 10_000; count += 1)
    room.uidOwners.set(String(2_000_000 + count), `eve-${count}`)
  // CPU time in microseconds, so waiting doesn't count; dividing by 1000 gives milliseconds.
  const before = process.cpuUsage()
  for (let count = 0; count < 2_000; count += 1) giveUid(room, `guest-${count}`, String(3_000_000 + count))
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1_000)
})
