/*
 * Follows the media session's issue with a chosen capture device and draws a notice with a retry.
 * The result of a retry is held in the notice itself and replaces the general advice as its
 * message. The issue belongs to the session, so the notice goes only when the session no longer
 * reports one.
 */
import { MicOff, VideoOff } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { CaptureDeviceIssue, RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { StudioNotice } from '../controls/StudioNotice'
import { useStudio } from '../state/useStudio'

const FAILED = {
  microphone: text("Couldn't reconnect your microphone. Reconnect it or choose another in Device Settings."),
  camera: text("Couldn't reconnect your camera. Reconnect it or choose another in Device Settings."),
}

const ADVICE = text('Check that it is plugged in, or choose another in Device Settings.')

const TITLES = {
  microphone: {
    unavailable: text('Your microphone is not available'),
    other: text('Another microphone is in use'),
  },
  camera: { unavailable: text('Your camera is not available'), other: text('Another camera is in use') },
}

/** Tries a device again; returns what to say when it did not come back. */
async function retry(
  { retryCaptureDevice }: RealtimeSession,
  kind: CaptureDeviceIssue['kind'],
): Promise<string | null> {
  try {
    const outcome = await retryCaptureDevice(kind)
    // A camera that is still missing gets a sentence of its own. A microphone with the same
    // outcome falls through to the FAILED text below, and an outcome other than these two failures
    // gives null.
    if (outcome === 'still-missing' && kind === 'camera')
      return text(
        'Your selected camera is still not connected. Reconnect it or choose another in Device Settings.',
      )
    return outcome === 'failed' || outcome === 'still-missing' ? FAILED[kind] : null
  } catch {
    // A rejection becomes a message too, so the caller always gets past its await and the Retry
    // button is enabled again.
    return text("Couldn't retry right now. Choose another device or try again.")
  }
}

function IssueNotice({ kind, state }: CaptureDeviceIssue) {
  const t = useTranslation()
  const { media } = useStudio()
  // Empty before the first try, then isBusy while one runs, then its message. Each step replaces
  // the whole object, so a new try also clears the old message and the advice returns meanwhile.
  const [attempt, setAttempt] = useState<{ isBusy?: true; message?: string | null }>({})
  const tryAgain = async () => {
    setAttempt({ isBusy: true })
    setAttempt({ message: await retry(media.get(), kind) })
  }
  return (
    <StudioNotice
      icon={kind === 'camera' ? VideoOff : MicOff}
      severity="warning"
      title={t(TITLES[kind][state === 'unavailable' ? 'unavailable' : 'other'])}
      message={t(attempt.message ?? ADVICE)}
    >
      <Button size="sm" variant="ghost" onClick={media.get().dismissCaptureDeviceIssue}>
        {t('Dismiss')}
      </Button>
      <Button size="sm" variant="outline" disabled={attempt.isBusy} onClick={() => void tryAgain()}>
        {t('Retry')}
      </Button>
    </StudioNotice>
  )
}

/** Says that the chosen camera or microphone is not the one that runs, and offers to try it again. */
export function CaptureDeviceNotice() {
  // The notice is keyed by kind: a change from microphone to camera starts with a fresh attempt,
  // while a new state of the same device keeps the last message.
  const issue = useLive(useStudio().media, ({ captureDeviceIssue }) => captureDeviceIssue)
  return issue && <IssueNotice key={issue.kind} {...issue} />
}
