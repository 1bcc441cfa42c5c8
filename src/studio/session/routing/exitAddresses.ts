import { firstField, recordOf, trimmedTextOf } from '@protocol/fields'
import { unfinishedCheckout } from '@/elements/stage/checkout/unfinishedCheckout'
import { unfinishedLead } from '@/elements/stage/lead-form/unfinishedLead'
import { buildExitPageUrl } from '@/entry/links/exit/exitPageUrl'
import { buildRefusalExitUrl } from '@/entry/links/registration/refusalExitUrl'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'
import type { RoomSnapshot } from '@/realtime/room/client/state/RoomState'
import type { Studio } from '../../state/Studio'

export const HANDOFF_THANKS_PATH = '/handoff/thanks'

/** The page to which a room's owner sends people afterwards; empty when there is none, or it is no web address. */
export function roomExitUrl(room: Readonly<Record<string, unknown>>): string {
  const settings = recordOf(room.settings)
  const isEnabled = firstField(room, 'exitUrlEnabled', 'exit_url_enabled') ?? settings.exit_url_enabled
  const url = parseUrl(trimmedTextOf(firstField(room, 'exitUrl', 'exit_url') ?? settings.exit_url))
  const isOn = isEnabled === true || isEnabled === 'true' || isEnabled === 1
  return isOn && isWebUrl(url) ? url.href : ''
}

/** The page's address and room, as the exit page and a return to the room need them. */
export function roomLocationOf(studio: Studio) {
  const { room, user } = studio.entry.get()
  const { pathname, search } = window.location
  return { pathname, search, roomKey: room.key, isGuest: user === null }
}

const isMeeting = (studio: Studio): boolean => studio.role.get().sessionType !== 'webinar'

const wasOnAir = ({ webinarLaunchedAt, lastWebinarEndedAt }: RoomSnapshot): boolean =>
  Boolean(webinarLaunchedAt || lastWebinarEndedAt)

/** The exit page for this room and session. */
export function studioExitUrl(studio: Studio, reason: string): string {
  const { room, webinarId } = studio.entry.get()
  const { liveSessionId, snapshot, meetingStartedAt } = studio.room.get()
  const wasOnlyRehearsed = snapshot !== null && !wasOnAir(snapshot)
  return buildExitPageUrl({
    ...roomLocationOf(studio),
    reason,
    meetingId: webinarId,
    roomDocumentId: room.documentId,
    sessionId: liveSessionId || snapshot?.sessionId,
    // After the webinar has ended, people who stayed leave that webinar, not the meeting that goes
    // on in the room.
    runStartMs: snapshot?.webinarLaunchedAt ?? (snapshot?.webinarEndedAt ? null : meetingStartedAt),
    // For the exit page, a webinar that was only rehearsed was a meeting.
    isMeeting: isMeeting(studio) || (reason !== 'banned' && wasOnlyRehearsed),
    // A refusal knows only meetings and webinars.
    isLiveStream: reason !== 'banned' && studio.role.get().isStream,
  })
}

/**
 * The next page for people when the host has ended the session. The room's own exit page is for guests, but not for those
 * who are still ordering or filling in a form: only ours lets them finish.
 */
export function afterEndUrl(studio: Studio, reason: 'ended' | 'webinar-ended' = 'ended'): string {
  const { isSpecialist, room } = studio.entry.get()
  if (isSpecialist) return HANDOFF_THANKS_PATH
  const isFillingIn = unfinishedCheckout.get() !== null || unfinishedLead.get() !== null
  const pageForGuests = studio.role.get().hasStanding || isFillingIn ? '' : roomExitUrl(room.record)
  return pageForGuests || studioExitUrl(studio, reason)
}

/** The exit page for somebody whom the room does not let in. */
export function refusalExitUrl(studio: Studio, reason: string): string {
  const { room, webinarId } = studio.entry.get()
  const roomId = room.key || room.documentId
  if (reason === 'seat-in-use') return buildRefusalExitUrl({ roomId })
  return buildRefusalExitUrl({ roomId, reason, webinarId, isMeeting: isMeeting(studio) })
}
