import type { RoomRequestName } from '@protocol/room/events'
import { runsRoom } from '../rooms/roles'
import { Denied } from './denied'
import type { RoomCaller } from './roomCaller'

/**
 * These are not limited here: lines that are drawn, voices that the room orders of a page, and
 * sentences, which have a limit of their own and may come late.
 */
const AS_OFTEN_AS_IT_COMES: ReadonlySet<RoomRequestName> = new Set<RoomRequestName>([
  'laser-pointer:move',
  'meeting-state:annotation-point',
  'translation:local-voice-state',
  'meeting-state:transcript-segment',
])

/**
 * Everybody's page draws each thing that a guest changes. A hundred raised hands or new names a second would leave phones no
 * time for anything else.
 */
export function atPace<Result>(
  { room, state, participant }: RoomCaller,
  name: RoomRequestName,
  change: () => Result,
) {
  if (runsRoom(state, participant) || AS_OFTEN_AS_IT_COMES.has(name)) return change()
  if (room.changeLimit.waitSeconds(participant.personKey) > 0)
    throw new Denied('throttled', '', { retryable: true })
  const before = room.noticeCount
  const result = change()
  if (room.noticeCount !== before) room.changeLimit.failed(participant.personKey)
  return result
}
