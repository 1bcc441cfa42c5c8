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
  /** Who saw the webinar live gets a goodbye, not the way to its replay. */
  alreadyAdmitted?: boolean
  isRecorder?: boolean
}

/** Where somebody who comes for a webinar that is over goes instead; empty for those who stay. */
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
