/*
 * Ends a webinar or stream for its audience and tells the host how that went. A press is turned
 * down while the page is leaving, another end runs, or a start or recording is still under way.
 * Otherwise the session's `webinarChange` is set to 'ending', the API is asked, and its answer or
 * error is put into words for a toast. That shared field is also what blocks a second press until
 * the first has finished.
 */
import { ApiError } from '@/lib/api/ApiError'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { showToast, type ShowToastOptions, toast } from '@/lib/toasts/toast'
import { isLeaving, type Studio } from '../../state/Studio'
import { isWebinarRunning } from './askToEnd'
import { requestForceEnd } from './requestForceEnd'

function describeEnd(
  { alreadyEnded, completionPending }: Awaited<ReturnType<typeof requestForceEnd>>,
  isStream: boolean,
): ShowToastOptions {
  // The API may send a string or a boolean here: 'ending' means that somebody else's end is still
  // under way, and any other truthy value that it is over.
  if (alreadyEnded) {
    const [webinarTitle, streamTitle] =
      alreadyEnded === 'ending'
        ? [text('This webinar is already ending'), text('This stream is already ending')]
        : [text('This webinar had already ended'), text('This stream had already ended')]
    return {
      title: translate(isStream ? streamTitle : webinarTitle),
      description: translate('Someone else ended it first. Nothing else was stopped.'),
    }
  }
  const title = isStream ? translate('Stream ended') : translate('Webinar ended')
  // Without `completionPending` everything was saved; with it the audience is gone but the toast
  // turns red and stays for 15 seconds, because the host has something left to do.
  if (!completionPending)
    return {
      title,
      description: translate('Attendees were removed. You and your co-hosts are still in the room.'),
    }
  const description = translate(
    'Attendees have left, but some webinar details could not be saved. Ending the meeting for everyone will retry saving and close the room, including co-hosts.',
  )
  return { title, description, variant: 'destructive', duration: 15_000 }
}

function describeFailure(error: unknown): string {
  if (!(error instanceof ApiError)) return translate('Please try again.')
  // Only 401 and 403 get the advice to reload; other API errors show their own message, which may
  // be the fallback text given with the request.
  return [401, 403].includes(error.status)
    ? translate(
        'The room did not accept this as a host request. Reload the page and try again, or ask the owner to end it.',
      )
    : translate(error.message)
}

/**
 * Ends the webinar for its audience; hosts stay in the room. True: it has ended. False: it has not.
 * Undefined: another host had ended it. All requests name the same run, so that a newer one is
 * never ended.
 */
export async function endWebinar(
  studio: Studio,
  {
    launchShown = studio.room.get().snapshot?.webinarLaunchedAt ?? null,
  }: { launchShown?: number | null } = {},
): Promise<boolean | undefined> {
  const { webinarChange, isRecordingStarting } = studio.session.get()
  if (isLeaving(studio) || webinarChange === 'ending') return false
  if (isRecordingStarting || webinarChange === 'starting') {
    const title = isRecordingStarting
      ? translate('Recording is starting…')
      : translate('The webinar is still starting')
    toast(title, { description: translate('Please try End again in a moment.') })
    return false
  }
  const { isStream } = studio.role.get()
  // Nothing is awaited between the check above and this line, so two quick presses cannot both get
  // through.
  studio.session.patch({ webinarChange: 'ending' })
  const progress = showToast({
    title: isStream ? translate('Ending stream…') : translate('Ending webinar…'),
    description: studio.room.get().recording.isRecording
      ? translate('Stopping the recording and removing attendees.')
      : translate('Removing attendees.'),
    duration: 15_000,
  })
  try {
    const what = { webinarEnd: true, launchedAt: launchShown ?? undefined } as const
    const answer = await requestForceEnd(studio, what, text('Failed to end the webinar.'))
    toast(describeEnd(answer, isStream))
    return answer.alreadyEnded ? undefined : true
  } catch (error) {
    // The answer was lost, but the room has said that the webinar is over.
    if (error instanceof ApiError && error.status === 0 && !isWebinarRunning(studio.room.get())) {
      // An empty answer has neither `alreadyEnded` nor `completionPending`, so it reads as a plain
      // success. A lost answer cannot tell who ended the webinar.
      toast(describeEnd({}, isStream))
      return true
    }
    logger.warn('Failed to end webinar:', error)
    const title = isStream ? translate('Unable to end the stream') : translate('Unable to end the webinar')
    toast.error(title, { description: describeFailure(error) })
    return false
  } finally {
    progress.remove()
    // Runs after each return above as well, so End can be pressed again after a failure.
    studio.session.patch({ webinarChange: null })
  }
}
