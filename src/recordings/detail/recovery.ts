/*
 * Asks the platform to recover a part or look for its upload, and turns the answer into a toast.
 * The hook posts the request, merges the answer into the shared parts and then derives a tone and
 * a sentence from it. The sentence also decides whether the part counts as being checked, a state
 * that lasts while the part's own record still shows a pending render.
 */
import { useState } from 'react'
import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { UPLOAD_DELAYED_NOTICE } from '../record/playbackState'
import { recordingIdOf } from '../record/recording'
import { recordingDetailRequest, recordingPath } from '../record/recordingRequests'
import type { RecordingParts } from './useRecordingParts'

/** Each message of an upload check replaces the one before. */
const UPLOAD_CHECK_TOAST = 'recording-upload-check'
const QUEUED = text('Recording processing queued.')
/**
 * Serves as a marker as well as a message: useRecovery compares the verdict with this constant, so
 * both must use the same value.
 */
export const CHECKING_UPLOAD = text('Checking for uploaded video… This page will update automatically.')

/** While this is so, the platform is looking for the uploaded video: overlays are drawn onto it. */
function isOverlayRenderPending(recording: AnyRecord): boolean {
  // A queued render with a nextAttemptAt does not count as pending, nor does any render whose
  // source is ready.
  const { sourceReady, status, nextAttemptAt } = recordOf(recording.overlayRender)
  return sourceReady !== true && (status === 'rendering' || (status === 'queued' && !nextAttemptAt))
}

type Verdict = [tone: 'success' | 'message' | 'warning', sentence: string]

/** What the answer to a recovery or an upload check means for people. */
function describeRecoveryAnswer(answer: AnyRecord, isUploadCheck: boolean): Verdict {
  const isReady = answer.recovered === true || answer.status === 'ready'
  const isUnderWay = ['queued', 'rendering'].includes(textOf(answer.status))
  // A plain recovery is judged by the answer's own status; the overlay render matters just for
  // upload checks.
  if (!isUploadCheck) {
    if (isReady) return ['success', text('✅ Recording recovered successfully!')]
    if (isUnderWay) return ['message', QUEUED]
    return [
      'warning',
      text('⚠️ Recovery attempted but recording remains unavailable. The file may be permanently lost.'),
    ]
  }
  if (isReady) return ['success', text('Recording is ready to play.')]
  const recording = recordOf(answer.recording)
  const render = recordOf(recording.overlayRender)
  // Tested before isUnderWay, because once the source is found the upload is no longer being
  // looked for, even if the answer still says queued.
  if (render.sourceReady === true)
    return [
      'message',
      render.status === 'failed'
        ? text('The recording could not be assembled from the available captures.')
        : QUEUED,
    ]
  if (isUnderWay)
    return ['message', isOverlayRenderPending(recording) ? CHECKING_UPLOAD : UPLOAD_DELAYED_NOTICE]
  return [
    'message',
    text('No uploaded video was found in storage. You can check again later or report an issue.'),
  ]
}

/** Asks the platform to recover a part, or to look for its upload. A late answer is not shown. */
export function useRecovery(part: AnyRecord, { rootId, applyAnswer }: RecordingParts) {
  const t = useTranslation()
  const [awaitsUpload, setAwaitsUpload] = useState(false)
  async function ask(uploadCheck: boolean): Promise<Verdict> {
    const body = { rootId, groupKey: part.sessionGroupId, uploadCheck }
    const answer = await recordingDetailRequest(recordingPath(recordingIdOf(part), '/recover'), {
      method: 'POST',
      body,
    })
    // Not awaited, so the verdict need not wait for the parts to be read again. The recording in
    // the answer is merged into the cache at once.
    void applyAnswer(answer)
    return describeRecoveryAnswer(answer, uploadCheck)
  }
  function handleRecoveryAnswer([tone, sentence]: Verdict) {
    // Any other verdict clears the flag, so a later answer can end the checking state.
    setAwaitsUpload(sentence === CHECKING_UPLOAD)
    toast[tone](t(sentence), { id: UPLOAD_CHECK_TOAST })
  }
  const { run, isBusy } = useAction(ask, { onDone: handleRecoveryAnswer })
  // Both halves are needed: the flag says that the last answer promised a check, and the part says
  // that it still goes on. When fresh data shows the source ready, isChecking turns false although
  // the flag is still set.
  return { run, isBusy, isChecking: awaitsUpload && isOverlayRenderPending(part) }
}
