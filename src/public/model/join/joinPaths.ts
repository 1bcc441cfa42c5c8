import { firstText } from '@protocol/fields'
import { createPageUrl } from '@/lib/links/pageUrl'
import { parseUrl } from '@/lib/links/parseUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { computeEventPageState } from '../event-state/computeEventPageState'
import { isEventLive } from '../event-state/eventQuestions'
import { fieldsOf, type EventLike } from '../eventFields'
import { isMeetingNoun } from '../page/sessionNoun'
import { isOpenAccessWebinar, isSetFlag } from './isOpenAccessWebinar'

const VIEWER_PATH = createPageUrl('Viewer')

const withQuery = (path: string, entries: [name: string, value: string][]): string =>
  `${path}?${new URLSearchParams(entries.filter(([, value]) => value))}`

/**
 * The path to a live webinar's audience. For a meeting, it leads into the room, where everybody
 * takes part. Empty without an event.
 */
export function liveViewerPath(webinar: EventLike): string {
  if (!webinar) return ''
  const fields = fieldsOf(webinar)
  if (isMeetingNoun(webinar)) {
    const [roomId, eventName] = [firstText(fields, 'room_id', 'roomId'), firstText(fields, 'title')]
    return buildStudioUrl({ roomId, eventName, type: 'meeting', guest: true })
  }
  // Only the link's path and query are used, so it may name another origin of this platform.
  const link = parseUrl(firstText(fields, 'meeting_link', 'meetingLink'), 'https://page.invalid')
  if (link?.pathname === VIEWER_PATH) return link.pathname + link.search
  return withQuery(VIEWER_PATH, [
    ['room', firstText(fields, 'room_id', 'roomId')],
    ['type', 'webinar'],
    ['webinarId', firstText(fields, 'id', '_id')],
  ])
}

/** Whether people wait on a separate page. A meeting's waiting room is part of its own entry. */
export function isWaitingRoomEnabled(webinar: EventLike): boolean {
  if (isMeetingNoun(webinar)) return false
  const fields = fieldsOf(webinar)
  if (fields.waiting_room_enabled !== undefined && fields.waiting_room_enabled !== null) {
    return isSetFlag(fields.waiting_room_enabled)
  }
  const settings = fieldsOf(fields.webinar_settings as EventLike)
  return [
    fields.waitingRoomEnabled,
    fields.waitingRoom,
    settings.waiting_room_enabled,
    settings.waitingRoom,
  ].some(isSetFlag)
}

export function waitingRoomPath(webinar: EventLike): string {
  if (!webinar) return ''
  const fields = fieldsOf(webinar)
  return withQuery(createPageUrl('WaitingRoom'), [
    ['webinar_id', firstText(fields, 'id', '_id')],
    ['room', firstText(fields, 'room_id', 'roomId', 'associatedRoomId')],
    ['type', 'webinar'],
  ])
}

/** Whether anybody may join a webinar as soon as it runs. */
const isJoinableOpenWebinar = (webinar: EventLike): boolean =>
  isOpenAccessWebinar(webinar, { allowUnsetRegistration: true, allowRoomPassword: true }) &&
  computeEventPageState(webinar).can_join

/** Where a visitor joins a webinar that runs now and is open to everybody; empty for every other one. */
export function liveJoinPath(webinar: EventLike): string {
  if (!isEventLive(webinar) || !isJoinableOpenWebinar(webinar)) return ''
  return isWaitingRoomEnabled(webinar) ? waitingRoomPath(webinar) : liveViewerPath(webinar)
}
