import { cutText, textOf } from '@protocol/fields'
import type { RoomAnswer, RoomPayload, RoomRequestName } from '@protocol/room/events'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { roleOf, runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { Denied, notAllowed } from './denied'

/** Who asks for something in a room: a page that has joined, and the session it is in. */
export interface RoomCaller {
  live: LivePlatform
  room: LiveRoom
  state: RoomState
  participant: Participant
  /** The participant id, by which the room identifies this person. */
  id: string
}

/** What a room does for each request of a page. A handler throws `Denied` if the person may not do that. */
export type Handlers = {
  [Name in RoomRequestName]?: (
    payload: RoomPayload<Name>,
    caller: RoomCaller,
  ) => RoomAnswer<Name> | Promise<RoomAnswer<Name>>
}

export function needManager({ state, participant }: RoomCaller) {
  if (!runsRoom(state, participant)) throw notAllowed()
}

export function needHost({ state, id }: RoomCaller) {
  if (roleOf(state, id) !== 'owner') throw notAllowed()
}

/** A text or number of a payload as text, cut to the length that such a field may have. */
export const shortText = (value: unknown, longest = 500): string =>
  cutText(typeof value === 'number' ? String(value) : textOf(value), longest)

/** Limits the size of data that pages make for each other, and that the room stores as it is. */
export function needSize<Value>(value: Value, largest: number): Value {
  if (value !== undefined && JSON.stringify(value).length > largest) throw new Denied('too_large')
  return value
}
