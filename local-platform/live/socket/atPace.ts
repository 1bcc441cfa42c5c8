import type { RoomRequestName } from '@protocol/room/events'
import { runsRoom } from '../rooms/roles'
import { Denied } from './denied'
import type { RoomCaller } from './roomCaller'

/**
 * Lines that are drawn, voices that the room orders of a page, and sentences, which have a limit of
 * their own and may come late. Only their size is limited here, not their number.
 */
const AS_OFTEN_AS_IT_COMES: ReadonlySet<RoomRequestName> = new Set<RoomRequestName>([
  'laser-pointer:move',
  'meeting-state:annotation-point',
  'translation:local-voice-state',
  'meeting-state:transcript-segment',
  'speech:recognized',
])

/** Of these, one alone can be as much as a hundred others. */
const CAN_BE_LONG: ReadonlySet<RoomRequestName> = new Set<RoomRequestName>([
  'meeting-state:chat-message',
  'meeting-state:message-edit',
  'meeting-state:message-reaction',
  'meeting-state:annotation-start',
])

/**
 * Everybody's page draws each thing that a guest changes, and everybody's connection carries it. A
 * hundred raised hands or new names a second would leave phones no time for anything else, and a
 * crowd's long messages would disconnect people with a poor connection.
 */
export function atPace<Result>(
  { room, state, participant }: RoomCaller,
  name: RoomRequestName,
  change: () => Result,
) {
  if (runsRoom(state, participant)) return change()
  const { personKey } = participant
  const { changeLimit, guestTraffic } = room
  const isCounted = !AS_OFTEN_AS_IT_COMES.has(name)
  const isTooOften = isCounted && changeLimit.waitSeconds(personKey) > 0
  if (isTooOften || guestTraffic.isTooMuch(personKey, CAN_BE_LONG.has(name)))
    throw new Denied('throttled', '', { retryable: true })
  const before = room.toldBytes
  const result = change()
  const bytes = room.toldBytes - before
  if (bytes === 0) return result
  if (isCounted) changeLimit.count(personKey)
  guestTraffic.add(personKey, bytes)
  return result
}
