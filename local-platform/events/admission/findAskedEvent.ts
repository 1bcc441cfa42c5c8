import { textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { Refusal } from '../../ground/refusal'
import { isClosedToAudience } from '../../live/clinic/isForPatients'
import type { LivePlatform } from '../../live/live'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { isRehearsal } from '../../live/session/kinds'
import type { Platform } from '../../platform'
import { type EventRecord, readFirstText, hasLeftRoom, isSessionOf, sessionsIn } from '../eventRecords'
import { nounOf } from '../eventSettings'
import { findEventState } from '../publicEvent'
import { openRegistrationLink } from '../registrations/personalLinks'

const missing = (code: string, message: string) => new Refusal(404, message, { code })

export const webinarEnded = (event: EventRecord | null) =>
  new Refusal(410, 'This webinar has ended.', {
    code: 'WEBINAR_ENDED',
    status: 'ended',
    webinarId: event?.id,
  })

function needOpenEvent({ platform }: LivePlatform, event: EventRecord) {
  const status = textOf(findEventState(platform, event.id)?.status)
  if (status === 'draft') throw missing('EVENT_NOT_PUBLISHED', text('This event has not been published yet.'))
  if (status === 'cancelled')
    throw new Refusal(410, 'This webinar was cancelled.', { code: 'WEBINAR_CANCELLED' })
  if (status === 'ended') throw webinarEnded(event)
}

/** The room and the event that an attendee's link leads to. `name` is a room's name or a webinar's id. */
export function findAskedEvent(
  live: LivePlatform,
  name: string,
  link: { webinarId: string; registrationToken: string },
) {
  const { platform, rooms } = live
  const sessions = sessionsIn(platform)
  const event =
    sessions.get(link.webinarId || name) ??
    (link.webinarId ? null : (openRegistrationLink(platform, link.registrationToken)?.session ?? null))
  const found = rooms.find(event?.id === name ? readFirstText(event, 'room_id') : name)
  // A clinic visit has no audience: its only door is the one that asks for a patient's invitation.
  if (!found || found.record.kind === 'visit')
    throw missing('WEBINAR_ROOM_NOT_FOUND', text('This session link is no longer available.'))
  if (event && hasLeftRoom(platform, event, found.room.id))
    throw missing('WEBINAR_MOVED', text('This session link is no longer available.'))
  if (event ? !isSessionOf(platform, event, found.room.id) : link.webinarId)
    throw missing('WEBINAR_EVENT_MISMATCH', text('This link belongs to another event.'))
  if (event) needOpenEvent(live, event)
  return { ...found, event }
}

/**
 * Whether the room shows what an attendee came for. Somebody who came for a webinar must not see a
 * meeting that runs before it, and nobody watches a doctor with a patient.
 */
export function broadcastStatusOf(
  platform: Platform,
  room: LiveRoom,
  event: EventRecord | null,
): 'live' | 'waiting' | 'ended' {
  const { state } = room
  if (!state || (event && state.eventId && state.eventId !== event.id)) return 'waiting'
  if (state.webinarLaunchedAt) return 'live'
  // One that was put off has no start any more, and its hosts may stay until it begins again.
  const isOver = event === null || (state.eventId !== null && !!event.startedAt)
  if (state.webinarEndedAt && isOver) return 'ended'
  const isOnAir = state.sessionType === 'livestream' && state.eventId === event?.id
  const isForThem = event === null || nounOf(event) === 'meeting' || isOnAir
  return isForThem && !isRehearsal(state) && !isClosedToAudience(platform, room) ? 'live' : 'waiting'
}
