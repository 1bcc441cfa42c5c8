import { isRetryableLookupStatus } from '@/entry/links/refusals/refusalScreens'
import { telehealthRefusalTitle } from '@/entry/links/refusals/telehealthRefusals'
import { wait } from '@/lib/async/wait'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { fetchRtcToken } from '@/realtime/room/credentials/tokens/fetchRtcToken'
import type {
  MediaToken,
  MediaTokenRefusal,
  MediaTokenResult,
} from '@/realtime/room/credentials/tokens/MediaTokenResult'
import { isRoomDoorFinishing } from '@/realtime/room/credentials/tokens/roomDoor'
import { forgetPrejoin } from '../../gate/prejoinMemory'
import { refusalExitUrl } from '../../session/routing/exitAddresses'
import type { PassRefusal } from '../../state/MediaAccess'
import type { Studio } from '../../state/Studio'
import { routeRefusal, type RefusalRoute } from './routeRefusal'
import { tokenOptionsOf } from './tokenRequests'

const ATTEMPT_DELAYS_MS = [0, 800, 1_800, 3_000]
const ORDINARY_ATTEMPTS = 3
const DEADLINE_MS = 45_000
/** What a request takes beyond this does not count towards the deadline. */
const SLOW_ATTEMPT_MS = 15_000
/** A request would otherwise repeat itself without end while the API is down. */
const ATTEMPT_LIMIT_MS = 45_000
/** The rest before a running call, which still has a pass, asks for its new one again. */
const LATER_MS = 15_000

async function askOnce(studio: Studio, channel: string, signal: AbortSignal): Promise<MediaTokenResult> {
  const { room, mediaUid, isExplicit, returnsAfterHostEnd } = studio.entry.get()
  const { hasBeenInside } = studio.session.get()
  const isMainRoom = channel === room.key
  const freshRoomEntry = isExplicit && !hasBeenInside && isMainRoom
  const attempt = new AbortController()
  const limit = setInterval(() => isRoomDoorFinishing(channel) || attempt.abort(), ATTEMPT_LIMIT_MS)
  signal.addEventListener('abort', () => attempt.abort(), { signal: attempt.signal })
  const answer = await fetchRtcToken(channel, mediaUid, {
    ...tokenOptionsOf(studio, channel),
    freshRoomEntry,
    reuseRetiredAdmission: freshRoomEntry && returnsAfterHostEnd,
    preserveEndedAdmission: returnsAfterHostEnd && hasBeenInside && isMainRoom,
    signal: attempt.signal,
  })
  clearInterval(limit)
  attempt.abort()
  return answer
}

function accept(studio: Studio, requestedChannel: string, answer: MediaToken): void {
  const { token, appId, mediaChannel, admissionSessionId } = answer
  const uid = Number(answer.uid)
  if (uid !== studio.entry.get().mediaUid) return studio.gate.adoptMediaUid(uid)
  if (admissionSessionId) studio.room.get().confirmRtcEntry(admissionSessionId)
  studio.session.patch({ hasBeenInside: true })
  studio.mediaAccess.set({ at: 'granted', pass: { requestedChannel, channel: mediaChannel, token, appId } })
}

function showRefusal(studio: Studio, refusal: PassRefusal): void {
  studio.mediaAccess.set({ at: 'refused', refusal })
  if (!refusal.isClinicWall) return
  logger.warn('[Agora] Telehealth wall refused this room:', refusal.code)
  const title = translate(telehealthRefusalTitle(refusal.code) ?? text('You do not have access to this room'))
  toast.error(title, { description: translate(refusal.message) })
}

function follow(studio: Studio, route: RefusalRoute): void {
  const { gate } = studio
  if (route.to === 'screen') showRefusal(studio, route.refusal)
  else if (route.to === 'ended') studio.session.patch({ isEnded: true })
  else if (route.to === 'waiting-room') gate.onWaitingRoomRequired()
  else if (route.to === 'password') gate.onRoomPasswordRequired()
  else if (route.to === 'deleted') gate.onRoomDeleted()
  else if (route.to === 'new-identity') {
    logger.warn('[Agora] Guest identity collision — re-minting with a fresh participant identity')
    gate.renewIdentity()
  } else if (route.to === 'exit') {
    logger.warn('[Agora] The room refused this join:', route.reason)
    forgetPrejoin()
    void gate.navigate(refusalExitUrl(studio, route.reason))
  }
}

const errorOf = ({ err }: MediaTokenRefusal): string => err || 'Unable to fetch the meeting token'

function showFailure(studio: Studio): void {
  const message = text('We could not connect you to the meeting media. Please retry the connection.')
  studio.mediaAccess.set({ at: 'refused', refusal: { message } })
  toast.error(translate('Could not connect to the meeting'), {
    description: translate('The media token request failed. Try again in a moment.'),
  })
}

/**
 * Asks until the door grants a pass or sends the page elsewhere. Returns the last failure after too
 * many of them, else null.
 */
async function standAtDoor(
  studio: Studio,
  channel: string,
  signal: AbortSignal,
): Promise<MediaTokenRefusal | null> {
  let deadline = Date.now() + DEADLINE_MS
  let failures = 0
  let lastFailure: MediaTokenRefusal | null = null
  while (await wait(ATTEMPT_DELAYS_MS[Math.min(failures, ORDINARY_ATTEMPTS)] ?? 0, signal)) {
    if (lastFailure && Date.now() > deadline) return lastFailure
    const askedAt = Date.now()
    const answer = await askOnce(studio, channel, signal)
    if (signal.aborted) return null
    if (answer.token !== null) {
      accept(studio, channel, answer)
      return null
    }
    deadline += Math.max(0, Date.now() - askedAt - SLOW_ATTEMPT_MS)

    const { room, identityEpoch } = studio.entry.get()
    const route = routeRefusal(answer, {
      isFirstEntry: channel === room.key && !studio.session.get().hasBeenInside,
      canRenewIdentity: room.standing === null && identityEpoch === 0,
    })
    if (route.to === 'wait') {
      studio.mediaAccess.set(route.shown)
      await wait(route.ms, signal)
      deadline = Date.now() + DEADLINE_MS
      failures = 0
    } else if (route.to === 'another-attempt') {
      failures += 1
      lastFailure = answer
      logger.warn('[Agora] Token fetch attempt failed:', { attempt: failures, error: errorOf(answer) })
      if (failures >= ORDINARY_ATTEMPTS && answer.code !== 'visit_presence_pending') return answer
    } else {
      follow(studio, route)
      return null
    }
  }
  return null
}

/** Whether the page has a pass for the channel, as it does when only the person's role has changed. */
export function hasPassFor({ mediaAccess }: Studio, channel: string): boolean {
  const access = mediaAccess.get()
  return access.at === 'granted' && access.pass.requestedChannel === channel
}

/**
 * Gets the page a pass for a channel, or shows why there is none. While the server fails, a running call goes on with
 * its earlier pass; a refusal ends it. An aborted run changes nothing.
 */
export async function askForMediaToken(studio: Studio, channel: string, signal: AbortSignal): Promise<void> {
  do {
    const failure = await standAtDoor(studio, channel, signal)
    if (!failure) return
    logger.error('[Agora] Token fetch failed:', errorOf(failure))
    if (!hasPassFor(studio, channel) || !isRetryableLookupStatus(failure)) return showFailure(studio)
  } while (await wait(LATER_MS, signal))
}

/**
 * Gets a new grant for the room client of somebody who is inside. It also shows whether the meeting
 * has ended or the person's seat has moved while the connection was lost.
 */
export async function askForGrant(studio: Studio, signal: AbortSignal): Promise<void> {
  const { room, mediaUid } = studio.entry.get()
  // On the way in, the refused grant may be that of an earlier meeting.
  const { hasBeenInside } = studio.session.get()
  const answer = await fetchRtcToken(room.key, mediaUid, { ...tokenOptionsOf(studio, room.key), signal })
  if (signal.aborted || !hasBeenInside || answer.token !== null) return
  follow(studio, routeRefusal(answer, { isFirstEntry: false, canRenewIdentity: false }))
}
