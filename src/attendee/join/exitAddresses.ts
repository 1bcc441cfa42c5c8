import { rememberExitFeedbackName } from '@/entry/links/exit/exitFeedbackName'
import { exitPageUrl } from '@/entry/links/exit/exitPageUrl'
import { keepOwnLink } from '@/entry/links/registration/keepOwnLink'
import { createPageUrl } from '@/lib/links/pageUrl'
import { postEventReplayRedirect } from '@/public/model/replay/replayPaths'
import { firstParam, handOver } from '../identity/viewerAddress'

/** Returns those of the named parameters that the current address has. */
export function carriedParams(names: readonly string[], search = window.location.search): [string, string][] {
  const given = new URLSearchParams(search)
  return names.map((name): [string, string] => [name, firstParam(given, name)]).filter(([, value]) => value)
}

interface Attending {
  roomId: string
  webinarId: string
  name: string
}

/** The waiting room of the present address. The name goes along, so that nobody is asked for it twice. */
export function webinarWaitingRoomUrl({ roomId, webinarId, name }: Attending): string {
  const query = new URLSearchParams([
    ['room', firstParam(new URLSearchParams(window.location.search), 'room') || roomId],
    ...(webinarId ? [['webinar_id', webinarId]] : []),
    ...carriedParams(['email', 'r', 'registrationToken', 'type', 'panel', 'name', 'switch']),
  ])
  return `${createPageUrl('WaitingRoom')}?${query}${handOver({ viewerName: name })}`
}

export interface EndedWebinar extends Attending {
  /** The webinar that the server says is over, for an address that names none. */
  endedWebinarId?: string
  eventName: string
  meetingId?: string
}

/** Where somebody goes who comes for a webinar that is over: to its replay, if anything names the webinar. */
export function webinarEndedUrl(facts: EndedWebinar): string {
  const { roomId, webinarId, endedWebinarId, eventName, meetingId, name } = facts
  const replay = postEventReplayRedirect({ webinarId: webinarId || endedWebinarId, ended: true })
  if (replay) return keepOwnLink(replay)
  rememberExitFeedbackName(roomId, name)
  const invite = new URLSearchParams(carriedParams(['room', 'meeting', 'type', 'roomId', 'guest']))
  if (webinarId) invite.set('webinarId', webinarId)
  return exitPageUrl({
    room: roomId,
    eventName,
    webinarId,
    meeting: webinarId || meetingId,
    reason: 'webinar_ended',
    inviteUrl: `${window.location.pathname}?${invite}`,
  })
}
