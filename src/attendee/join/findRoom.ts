/*
 * Turns a link into a RoomSearch state. findRoom repeats the request while no answer comes or the
 * server is busy or failing, reporting a delayed search each time; the first other answer goes
 * through readLookup and ends the loop. For links that name no webinar, readRedirect gets the
 * first say, so a forward or a choice wins over a room in the same answer.
 */
import { type AnyRecord, isRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { admissionRetryDelay } from '@/entry/event-gate/admissionPolling'
import { buildWebinarRoomLink } from '@/entry/links/room-lookup/buildWebinarRoomLink'
import { type Reply, requestReply } from '@/lib/api/requestJson'
import { askAgain } from '@/lib/async/askAgain'
import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import type { ViewerAddress } from '../identity/viewerAddress'
import { isBusyStatus } from './admission'

const LOOKUP_TIMEOUT_MS = 15_000

type Link = Pick<ViewerAddress, 'room' | 'webinarId' | 'pick'>

/** How the search for the room in the Viewer's address stands. */
export type RoomSearch =
  | { at: 'finding'; isDelayed?: boolean }
  | { at: 'found'; roomId: string; meeting: AnyRecord }
  | { at: 'forward'; to: string; meeting: AnyRecord }
  | { at: 'choose'; choices: AnyRecord[] }
  | { at: 'sign-in' }
  | { at: 'failed'; error: string }

export const ROOM_NOT_FOUND = text('Room not found. Double-check the link or ID.')

/** Where a name leads that isn't that of one room. Not for links that name their webinar. */
function readRedirect({ forward, door, choose, ...reply }: AnyRecord): RoomSearch | null {
  const meeting = recordOf(reply.meeting)
  const [roomId, webinarId] = ['roomId', 'webinarId'].map((name) => textOf(recordOf(forward)[name]))
  // A forward needs both ids; with one missing, the door and the choices are tried next.
  if (roomId && webinarId) {
    const link = new URL(
      buildWebinarRoomLink(window.location.href, { roomId, webinarId }, { roomParam: 'room' }),
    )
    return { at: 'forward', to: link.pathname + link.search + link.hash, meeting }
  }
  // Only an address on the registration page is followed; another door is ignored.
  if (textOf(door).startsWith('/Register?')) return { at: 'forward', to: textOf(door), meeting }
  const choices = listOf(choose).filter(isRecord)
  // A single choice is no choice: one record gives null, and readLookup goes on to the meeting
  // itself.
  return choices.length > 1 ? { at: 'choose', choices } : null
}

function readLookup({ status, body }: Reply, { room, webinarId }: Link): RoomSearch {
  // The server says "there is no such room" with 400.
  if (status !== 400 && (status >= 300 || !body)) {
    logger.error('[Viewer] Room lookup failed:', status)
    return { at: 'failed', error: text('Could not verify the room.') }
  }
  const redirect = webinarId ? null : readRedirect(body ?? {})
  if (redirect) return redirect
  const meeting = recordOf(body?.meeting)
  if (meeting.authRequired) return { at: 'sign-in' }
  if (textOf(meeting.roomId)) return { at: 'found', roomId: textOf(meeting.roomId), meeting }
  logger.warn('[Viewer] Room not found for input:', room || webinarId)
  return { at: 'failed', error: ROOM_NOT_FOUND }
}

/** Looks a link's room up, and tries again until the server has answered. */
export function findRoom(link: Link, signal: AbortSignal, onChange: (lookup: RoomSearch) => void): void {
  const { room, webinarId, pick } = link
  // Room 'abc' with pick '2' asks for name=abc&pick=2. If the link also names webinar 'w1',
  // webinarId=w1 is sent and the pick is left out.
  const query = new URLSearchParams({
    name: room || webinarId,
    ...(webinarId ? { webinarId } : pick && { pick }),
  })
  let attempt = 0
  // The first retry computes its delay with attempt 0, the next with 1. The server's own waiting
  // time is passed along if it gave one.
  const retry = (retryAfterMs: number | null = null) => {
    onChange({ at: 'finding', isDelayed: true })
    return admissionRetryDelay({ retryAfterMs, attempt: attempt++ })
  }
  askAgain({
    signal,
    ask: () => requestReply(`/element/meeting-by-name?${query}`, { signal, timeoutMs: LOOKUP_TIMEOUT_MS }),
    onFailure: () => retry(),
    onAnswer(reply) {
      // 429, 500 and 503 are asked again, while 404 is final. Returning null instead of a delay
      // stops the asking.
      if (isBusyStatus(reply.status) || reply.status >= 500) return retry(reply.retryAfterMs)
      onChange(readLookup(reply, link))
      return null
    },
  })
}
