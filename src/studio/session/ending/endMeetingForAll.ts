/*
 * Ends the meeting for everybody and then takes this page out of the room. The last transcript
 * goes out first; then the API is asked, with the room's socket as the way for specialists and as
 * the fallback after most API errors. Either way yields an `Outcome`, which is turned into a
 * toast, a departure or both. A flag kept for the studio stops a second press from running a
 * parallel end.
 */
import { ApiError } from '@/lib/api/ApiError'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { showToast, toast } from '@/lib/toasts/toast'
import { isLeaving, type Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { finishTranscript } from '../leaving/finishTranscript'
import { leaveStudio } from '../leaving/leaveStudio'
import { studioExitUrl } from '../routing/exitAddresses'
import { requestForceEnd } from './requestForceEnd'

const END_FOR_ALL_NAVIGATION_TIMEOUT_MS = 4_000
const HURRIED = { useExitUrl: true, navigationTimeoutMs: END_FOR_ALL_NAVIGATION_TIMEOUT_MS }

const endingOf = studioPart(() => ({ isRunning: false }))

/** Whether this page is ending the meeting right now. */
export const isEndingForAll = (studio: Studio): boolean => endingOf(studio).isRunning

type Outcome = { is: 'ended' | 'another-run' } | { is: 'failed'; message: string; isForbidden: boolean }

async function endOverSocket(
  studio: Studio,
  launchedAt: number | null,
  failure?: ApiError,
): Promise<Outcome> {
  // A rejected emit becomes null, so it counts as no answer and not as an exception.
  const answer = await studio.room
    .get()
    .emitMeetingEnd(launchedAt)
    .catch(() => null)
  // A page that is already leaving counts as ended whatever the socket said, so no failure toast
  // appears on the way out.
  if ((answer?.ok && answer.ended) || isLeaving(studio)) return { is: 'ended' }
  const message = answer?.error || failure?.message || text('Please try again.')
  // Only an API error can set this: a specialist comes here without `failure`, so a refusal over
  // the socket never makes them leave.
  return { is: 'failed', message, isForbidden: failure?.status === 403 }
}

async function end(studio: Studio, launchedAt: number | null): Promise<Outcome> {
  // Read before the wait for the transcript, which can take about 15 seconds (10 for the flush, 5
  // for the fence), so the request names the session that was live at the press.
  const sessionId = studio.room.get().liveSessionId || undefined
  await finishTranscript(studio, launchedAt)
  if (studio.entry.get().isSpecialist) return endOverSocket(studio, launchedAt)
  try {
    await requestForceEnd(studio, { sessionId, launchedAt }, text('Failed to end the meeting for everyone.'))
    return { is: 'ended' }
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    // The answer was lost, but the room has said that it is over.
    if (error.status === 0 && studio.session.get().isEnded) return { is: 'ended' }
    if (error.code === 'end_for_another_run') return { is: 'another-run' }
    logger.warn('Failed to end meeting for all:', error)
    return endOverSocket(studio, launchedAt, error)
  }
}

async function conclude(studio: Studio, outcome: Outcome): Promise<void> {
  if (outcome.is === 'failed') {
    const title = translate('Unable to end the meeting for everyone')
    toast.error(title, { description: translate(outcome.message) })
    // After a 403 the page leaves although the meeting was not ended for the others.
    if (outcome.isForbidden) await leaveStudio(studio, 'Error leaving after refused end-for-all:', HURRIED)
  } else if (outcome.is === 'another-run') {
    toast(translate('Nothing was ended'), {
      description: translate(
        'Another session has started in this room, so nothing was ended. Press End again if you want to end it.',
      ),
    })
  } else {
    const destination = studioExitUrl(studio, 'ended')
    await leaveStudio(studio, 'Error ending meeting for everyone:', { ...HURRIED, destination })
  }
}

/**
 * Ends the meeting for everybody. `launchShown`: when the webinar was launched that the host saw
 * when pressing End.
 */
export async function endMeetingForAll(
  studio: Studio,
  {
    launchShown = studio.room.get().snapshot?.webinarLaunchedAt ?? null,
  }: { launchShown?: number | null } = {},
): Promise<void> {
  const ending = endingOf(studio)
  if (isLeaving(studio) || ending.isRunning) return
  ending.isRunning = true
  const progress = showToast({
    title: translate('Ending meeting for everyone…'),
    description: translate('Removing all participants from the room.'),
    duration: 30_000,
  })
  try {
    // The progress toast goes as soon as `end` settles, before `conclude` shows its own toast or
    // starts to leave.
    await conclude(studio, await end(studio, launchShown).finally(progress.dismiss))
  } finally {
    ending.isRunning = false
  }
}
