import { isServiceUid } from '@protocol/mediaUids'
import { canPresentRole } from '@protocol/roles'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { webinarViewersOf } from '../../panels/people/webinarViewers'
import type { Studio } from '../../state/Studio'

/** Whether a webinar runs for its audience right now. */
export const isWebinarRunning = ({ snapshot }: Pick<MeetingStateValue, 'snapshot'>): boolean =>
  !!snapshot?.webinarLaunchedAt && (snapshot.webinarEndedAt ?? 0) < snapshot.webinarLaunchedAt

/**
 * Asks the host before an end. The question keeps the people and the launch of the webinar that the
 * host sees now. Speakers are no attendees of a webinar.
 */
export function askToEnd(studio: Studio, kind: 'all' | 'webinar'): void {
  const { room, entry, panels } = studio
  const { snapshot } = room.get()
  const others = Object.entries(snapshot?.participants ?? {}).filter(
    ([uid, { participantId, role }]) =>
      !isServiceUid(uid) &&
      participantId !== entry.get().participantId &&
      (kind === 'all' || !canPresentRole(role)),
  )
  panels.openDialog('endSession', {
    kind,
    liveAttendeeCount: others.length + webinarViewersOf(studio).get().length,
    launchShown: snapshot?.webinarLaunchedAt ?? null,
  })
}
