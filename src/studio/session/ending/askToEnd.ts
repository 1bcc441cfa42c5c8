import { isManagerRole } from '@protocol/roles'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { Studio } from '../../state/Studio'

/** Whether a webinar runs for its audience right now. */
export const isWebinarRunning = ({ snapshot }: Pick<MeetingStateValue, 'snapshot'>): boolean =>
  !!snapshot?.webinarLaunchedAt && (snapshot.webinarEndedAt ?? 0) < snapshot.webinarLaunchedAt

/** Opens the question before an end, with the people and the run of a webinar as the host sees them now. */
export function askToEnd({ room, entry, panels }: Studio, kind: 'all' | 'webinar'): void {
  const { snapshot } = room.get()
  const leaving = Object.values(snapshot?.participants ?? {}).filter(
    ({ participantId, role }) =>
      participantId !== entry.get().participantId && (kind === 'all' || !isManagerRole(role)),
  )
  panels.openDialog('endSession', {
    kind,
    liveAttendeeCount: leaving.length,
    launchShown: snapshot?.webinarLaunchedAt ?? null,
  })
}
