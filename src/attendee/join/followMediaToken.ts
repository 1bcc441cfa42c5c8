/*
 * Gets the token for the room's media channel and turns a refusal into what the session shows, or
 * into leaving the page. An accepted answer lands in the shared state as `mediaToken` and clears
 * `tokenWait` and `obstacle` in the same patch. A refusal goes through `onRefusal`, which returns
 * the pause in milliseconds before the next request, or null to stop asking. The admission token
 * is read anew for each request, so a seat taken in the meantime by `followAdmission` is used.
 * Renewal stands apart: it returns the token to its caller and leaves the state alone.
 */
import { admissionPollInterval, admissionRetryDelay } from '@/entry/event-gate/admissionPolling'
import { doorRefusalScreen, isRetryableLookupStatus } from '@/entry/links/refusals/refusalScreens'
import { askAgain } from '@/lib/async/askAgain'
import { logger } from '@/lib/logging/logger'
import { forgetRoomPasswordToken } from '@/realtime/room/credentials/roomPassword'
import { requestRtcToken } from '@/realtime/room/credentials/tokens/fetchRtcToken'
import type { MediaTokenRefusal } from '@/realtime/room/credentials/tokens/MediaTokenResult'
import { renewRtcToken } from '@/realtime/room/credentials/tokens/renewRtcToken'
import { readViewerAdmissionToken } from '../identity/viewerCredentials'
import { isBusyStatus, isSwitchedOff } from './admission'
import { seatExitUrl } from './followAdmission'
import type { Attendee, Obstacle, ViewerSession } from './ViewerSession'

const TOKEN_REFUSAL_RETRY_MS = 15_000
const PENDING_MS = admissionPollInterval({ pending: true })

const SWITCHED_OFF: [Obstacle, number] = [{ is: 'waiting', reason: 'switched-off' }, PENDING_MS]

/** Refusals that pass, and when to ask again; null waits for the person or the host to do something. */
const PASSING = new Map<unknown, [Obstacle, number | null]>([
  ['ROOM_PASSWORD_REQUIRED', [{ is: 'password' }, null]],
  ['WAITING_ROOM_REQUIRED', [{ is: 'waiting-room' }, null]],
  ['MEETING_LOCKED', [{ is: 'waiting', reason: 'locked' }, TOKEN_REFUSAL_RETRY_MS]],
  ['WEBINAR_OCCURRENCE_ACTIVE', [{ is: 'waiting', reason: 'room-busy' }, TOKEN_REFUSAL_RETRY_MS]],
  ['capacity-reached', [{ is: 'refused', screen: 'full' }, TOKEN_REFUSAL_RETRY_MS]],
  ['ROOM_NOT_STARTED', [{ is: 'waiting', reason: 'not-started' }, PENDING_MS]],
  ['WEBINAR_BROADCAST_NOT_LIVE', [{ is: 'waiting', reason: 'not-started' }, PENDING_MS]],
])

const tokenOptions = ({ roomId, webinarId, viewerSessionId, registrationToken }: Attendee) => ({
  sessionType: 'webinar',
  participantId: viewerSessionId,
  registrationToken,
  webinarId,
  viewerAdmissionToken: readViewerAdmissionToken(roomId, webinarId),
})

function onRefusal(session: ViewerSession, refusal: MediaTokenRefusal, attempt: number): number | null {
  const { code, status, retryAfterMs } = refusal
  if (code === 'REGISTRATION_SEAT_IN_USE') session.goTo(seatExitUrl(session))
  // The page slept, or had no network, when its meeting was ended.
  if (refusal.reason === 'meeting_ended') void session.leave('meeting_ended')
  // A successful `renewIdentity` ends the asking here. If it returns false, the refusal goes on
  // through the steps below like any other.
  if (session.signal.aborted || (code === 'PARTICIPANT_ID_IN_USE' && session.renewIdentity())) return null
  if (code === 'ROOM_PASSWORD_REQUIRED') forgetRoomPasswordToken(session.attendee.roomId)

  const show = (obstacle: Obstacle) => session.state.patch({ tokenWait: null, mediaToken: null, obstacle })
  // The switch is checked before the code, because a room that is off can also answer
  // `ROOM_NOT_STARTED`. With the reason `room_switched_off`, that must show 'switched-off' and not
  // 'not-started'.
  const passing = isSwitchedOff(refusal) ? SWITCHED_OFF : PASSING.get(code)
  if (passing) {
    const [obstacle, delay] = passing
    show(obstacle)
    return delay
  }
  if (isRetryableLookupStatus(refusal)) {
    const delay = admissionRetryDelay({ retryAfterMs, attempt })
    logger.warn('[Viewer][Agora] Token request will be retried:', { status, attempt: attempt + 1, delay })
    // Unlike `show`, this leaves `mediaToken` and `obstacle` as they are, since trouble with the
    // server says nothing about the person's admission.
    session.state.patch({ tokenWait: isBusyStatus(status) ? 'busy' : 'retrying' })
    return delay
  }
  logger.error('[Viewer][Agora] Token fetch failed:', { status, code })
  const screen = doorRefusalScreen(code, refusal.registrationRefusal)
  show({ is: 'refused', screen, emailsEnabled: refusal.registrationEmailsEnabled })
  return null
}

/** Asks for the token of the room's media channel until there is one, or a final refusal. */
export function followMediaToken(session: ViewerSession, signal: AbortSignal): void {
  const { attendee, state } = session
  let attempt = 0
  askAgain({
    signal,
    ask: () =>
      requestRtcToken(attendee.roomId, attendee.mediaUid, {
        ...tokenOptions(attendee),
        role: 'audience',
        freshRoomEntry: !session.wasAdmitted(),
        signal,
      }),
    onAnswer(answer) {
      // The count goes over before it grows, so the first refusal is attempt 0 and is logged as 1.
      // Passing refusals count too, and nothing resets it while this loop runs.
      if (answer.token === null) return onRefusal(session, answer, attempt++)
      state.patch({ mediaToken: answer, tokenWait: null, obstacle: null })
      return null
    },
    onFailure: () => PENDING_MS,
  })
}

/** A fresh token for the channel that the attendee is in; null when the room gives none. */
export async function renewViewerToken({ attendee, state, signal }: ViewerSession): Promise<string | null> {
  // A token is bound to a uid, so the renewal asks for the one in use and takes the attendee's own
  // only if there is no token yet.
  const uid = state.get().mediaToken?.uid ?? attendee.mediaUid
  return (await renewRtcToken(attendee.roomId, uid, { ...tokenOptions(attendee), signal })).token
}
