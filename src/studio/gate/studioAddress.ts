import type { RecorderValues } from '../state/StudioEntry'

/** What the address of a Studio page asks for. */
export interface StudioAddress {
  search: string
  /** Empty when the person is still to pick one. */
  requestedRoom: string
  /** The room is named by its id, not by its name. */
  isRoomId: boolean
  sessionType: string
  webinarId: string
  eventName: string
  eventId: string
  registrationToken: string
  name: string
  email: string
  pick: string
  asksAsGuest: boolean
  asksAsHost: boolean
  recorder: RecorderValues | null
}

function readRecorder(first: (...names: string[]) => string): RecorderValues {
  const isOn = (name: string) => ['true', '1'].includes(first(name))
  return {
    uid: first('recorderUid'),
    token: first('recorderToken'),
    channel: first('recorderChannel'),
    appId: first('recorderAppId'),
    readyToken: first('recorderReady'),
    layout: first('recorderLayout'),
    keepsAlive: isOn('recorderKeepAlive'),
    mutesNotificationSounds: isOn('recorderMute'),
  }
}

/** Reads the query, and the room that a short room link has as its path. */
export function readStudioAddress(search: string, roomInPath = ''): StudioAddress {
  const query = new URLSearchParams(search)
  const first = (...names: string[]) => names.map((name) => query.get(name)?.trim()).find(Boolean) ?? ''
  const asksAsGuest = first('guest') === 'true' || ['true', '1'].includes(first('guestIntent'))
  return {
    search,
    requestedRoom: roomInPath || first('roomId', 'room', 'meeting'),
    isRoomId: !roomInPath && first('roomId') !== '',
    sessionType: first('type'),
    webinarId: first('webinarId', 'webinar_id', 'scheduledMeetingId'),
    eventName: first('eventName'),
    eventId: first('eventId'),
    registrationToken: first('r'),
    name: first('name'),
    email: first('email'),
    pick: first('pick'),
    asksAsGuest,
    asksAsHost: first('host') === 'true' && !asksAsGuest,
    recorder: first('recorder') === 'true' ? readRecorder(first) : null,
  }
}

/**
 * The Studio's address with only the parameters that say which room is entered, and in which role.
 */
export function buildStudioAddress(
  fallbackRoomId = '',
  { pathname, search }: { pathname: string; search: string } = window.location,
): string {
  const given = new URLSearchParams(search)
  const kept = new URLSearchParams()
  const keep = (...names: string[]) => {
    for (const name of names) if (given.get(name)) kept.set(name, given.get(name) ?? '')
  }
  keep('type', 'webinarId', 'webinar_id', 'guest', 'guestIntent', 'roomId')
  if (given.get('host') === 'true' && given.get('guest') !== 'true') keep('host')
  keep('room')
  if (!kept.has('roomId') && !kept.has('room')) keep('meeting')
  const isStudioPath = /^\/*studio\/*$/i.test(pathname)
  const namesRoom = ['roomId', 'room', 'meeting', 'webinarId'].some((name) => kept.has(name))
  if (isStudioPath && !namesRoom && fallbackRoomId) {
    kept.set('roomId', fallbackRoomId)
    kept.set('host', 'true')
  }
  return (isStudioPath ? '/Studio' : pathname) + (kept.size > 0 ? `?${kept}` : '')
}

/** Changes one parameter of the address without a navigation, so that a reload comes back to the same place. */
export function noteInAddress(name: string, value: string): void {
  const address = new URL(window.location.href)
  address.searchParams.set(name, value)
  window.history.replaceState(window.history.state, '', address)
}
