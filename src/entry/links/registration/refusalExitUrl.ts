import { exitPageUrl } from '../exit/exitPageUrl'
import { rememberExitRegistrationToken } from './exitRegistrationToken'

export interface RefusalFacts {
  roomId?: string
  reason?: string
  isMeeting?: boolean
  webinarId?: string
}

/**
 * Where somebody goes whose registration does not let them in: another device has their seat, or it was refused. The
 * token of the present address is kept aside for the way back.
 */
export function buildRefusalExitUrl({
  roomId = '',
  reason = 'seat-in-use',
  isMeeting = false,
  webinarId = '',
}: RefusalFacts = {}): string {
  const { pathname, search } = window.location
  const given = new URLSearchParams(search)
  const first = (...names: string[]) => names.map((name) => given.get(name)).find(Boolean) ?? ''
  const meeting = first('meeting', 'meetingId')
  const room = first('room', 'roomId') || (meeting ? '' : roomId)
  const named = { room, meeting, type: first('type'), webinarId: first('webinarId', 'webinar_id') }
  const invite = new URLSearchParams(Object.entries(named).filter(([, value]) => value))
  const invitePath = invite.size > 0 ? `${pathname}?${invite}` : pathname
  const roomKey = roomId || room || meeting

  rememberExitRegistrationToken(roomKey, first('r', 'registrationToken'), invitePath)
  return exitPageUrl({
    reason,
    inviteUrl: invitePath,
    room: roomKey,
    session: isMeeting ? 'meeting' : '',
    webinar: (webinarId || named.webinarId).trim(),
  })
}
