/*
 * Translates the recording facts into the strip's words, mark and buttons, without touching any
 * state. Three helpers choose the state, the message and the stop label separately, each by a
 * fixed order of precedence. The last function combines them and withholds message and buttons
 * from people who may not record.
 */
import { text } from '@/lib/language/translate'
import type { RecordingFacts } from './useRecordingFacts'

export type StripMark = 'busy' | 'warning' | 'paused' | 'live'

function stateOf(facts: RecordingFacts): { word: string; mark: StripMark } | null {
  const { isRecording, isStopping, canRetryStop, notice } = facts
  // The first match wins. With a retry on offer, stopping is passed over here, so a recording that
  // still runs shows as "REC" or paused, and "Stop not confirmed" appears only when none is
  // running.
  if (isStopping && !canRetryStop)
    return {
      mark: 'busy',
      word: notice?.kind === 'stopped' ? text('Saving recording') : text('Stopping recording'),
    }
  if (facts.isRecovering) return { mark: 'busy', word: text('Recovering recording') }
  if (facts.isStarting) return { mark: 'busy', word: text('Starting recording') }
  if (canRetryStop && !isRecording) return { mark: 'warning', word: text('Stop not confirmed') }
  if (!isRecording) return null
  return facts.isPaused
    ? { mark: 'paused', word: text('Recording paused') }
    : { mark: 'live', word: text('REC') }
}

function messageOf({ canRetryStop, isStopping, notice }: RecordingFacts): string | null {
  if (canRetryStop)
    return notice?.kind === 'retry'
      ? notice.message
      : text('Tap Retry stop to finish stopping this recording.')
  if (isStopping) return notice?.message ?? text('Stopping recording…')
  // A "retry" notice makes sense only next to the retry button, so one that is left over without
  // it is not shown.
  return notice && notice.kind !== 'retry' ? notice.message : null
}

function stopLabelOf({ canRetryStop, isStopping, notice }: RecordingFacts): string | null {
  if (canRetryStop) return text('Retry stop')
  // A notice that offers a stop is normally held back during stopping. After a rejected stop the
  // button comes back even then.
  return notice?.canStop && (!isStopping || notice.kind === 'rejected') ? text('Stop recording') : null
}

/** What the strip under the top bar says. Only a phone shows the state there: elsewhere the top bar does. */
export function describeStrip(facts: RecordingFacts, isPhone: boolean) {
  const message = facts.canRecord ? messageOf(facts) : null
  // A message can be dismissed only when no stop is in progress or waiting for a retry.
  return {
    state: isPhone ? stateOf(facts) : null,
    message,
    stopLabel: facts.canRecord ? stopLabelOf(facts) : null,
    canDismiss: message !== null && !facts.isStopping && !facts.canRetryStop,
  }
}
