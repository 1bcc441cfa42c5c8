import { idText } from '@protocol/fields'
import { isManagerRole } from '@protocol/roles'
import { createPageUrl } from '@/lib/links/pageUrl'

/** The page on which a webinar's replay is watched after its end; empty without a webinar. */
export function buildPostEventReplayPath(
  webinarId: unknown,
  replayAccess?: unknown,
  shareToken: unknown = '',
): string {
  const id = idText(webinarId)
  const token = replayAccess === 'open' ? idText(shareToken) : ''
  if (!id) return ''
  const tokenPart = token && `&share_token=${encodeURIComponent(token)}`
  return `${createPageUrl('PostEventReplay')}?webinar_id=${encodeURIComponent(id)}${tokenPart}`
}

export interface ReplayRedirectFacts {
  webinarId?: unknown
  ended?: boolean
  role?: string | null
  /** People who saw the webinar live get a goodbye, and are not sent to its replay. */
  alreadyAdmitted?: boolean
  isRecorder?: boolean
}

/** Where somebody is sent who comes for a webinar that is over; empty if they stay. */
export function postEventReplayRedirect({
  webinarId,
  ended = false,
  role = null,
  alreadyAdmitted = false,
  isRecorder = false,
}: ReplayRedirectFacts = {}): string {
  const stays = isRecorder || alreadyAdmitted || !ended || isManagerRole(role)
  return stays ? '' : buildPostEventReplayPath(webinarId)
}
