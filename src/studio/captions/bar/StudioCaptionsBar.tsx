/*
 * Connects the studio's caption state to the bar: it picks the lines that are still recent, turns
 * failure and health into one message, and passes the buttons' clicks on. The bar's measured
 * height goes the other way, into the shared caption state.
 */
import { useEffect, useLayoutEffect, useState } from 'react'
import { shownFrames } from '@/contracts/live/frame/framePlace'
import { isAnsweredKind } from '@/elements/layer/isAnsweredKind'
import { useLive } from '@/lib/live/useLive'
import { useElementSize } from '@/lib/look/useElementSize'
import { captionHealthLabel } from '@/realtime/speech/captionText'
import { useStudio } from '../../state/useStudio'
import { captionLanguage, captionTextSize } from '../captionPreferences'
import { captionsOf, toggleCaptionsPanel } from '../captionsOf'
import type { CaptionSegment } from '../lines/captionLines'
import { stopStudioCaptions } from '../service/switchCaptions'
import { speechTranslationOf } from '../translation/SpeechTranslationState'
import { LiveCaptionsBar } from './LiveCaptionsBar'

/**
 * One shared array, so that effects depending on the lines don't run again at each render.
 */
const NO_LINES: readonly CaptionSegment[] = []
/** Long enough to read the longest sentence once more. */
const READ_AFTER_MS = 60_000

/** What was said last leaves the bar after a minute of silence: it would take room from the stage for good. */
function useFreshLines(lines: readonly CaptionSegment[]): readonly CaptionSegment[] {
  // The array whose minute has run out. Arrays are compared by identity, so a new one is fresh at
  // once.
  const [old, setOld] = useState(NO_LINES)
  useEffect(() => {
    const timer = setTimeout(() => setOld(lines), READ_AFTER_MS)
    return () => clearTimeout(timer)
  }, [lines])
  return old === lines ? NO_LINES : lines
}

export default function StudioCaptionsBar() {
  const studio = useStudio()
  const captions = captionsOf(studio)
  const { lines, failure, health } = useLive(captions)
  const isRecovering = useLive(speechTranslationOf(studio), (state) => state?.captionStatus === 'recovering')
  const isAsked = useLive(studio.room, ({ activeElements }) =>
    activeElements.some(({ type }) => isAnsweredKind(type) || type === 'auction'),
  )
  const hasContract = useLive(shownFrames, (count) => count > 0)
  const [{ height: barHeight }, measure] = useElementSize()
  const freshLines = useFreshLines(lines)
  useLayoutEffect(() => captions.patch({ barHeight }), [captions, barHeight])
  // Kept apart from the effect above, so that 0 is written when the bar goes and not between two
  // heights.
  useLayoutEffect(() => () => captions.patch({ barHeight: 0 }), [captions])
  // A failure takes the place of the health message, and a recovering translation that of the
  // room's own health. The bar counts as silent only without either, so a problem doesn't pass for
  // a pause.
  return (
    <LiveCaptionsBar
      measure={measure}
      leavesRoom={isAsked || hasContract}
      isSilent={freshLines.length === 0 && !failure && !isRecovering && health === 'waiting'}
      captions={freshLines}
      statusMessage={failure ?? captionHealthLabel(isRecovering ? 'recovering' : health)}
      captionLanguage={useLive(captionLanguage)}
      captionTextSize={useLive(captionTextSize)}
      onOpenSettings={() => toggleCaptionsPanel(studio)}
      onClose={() => stopStudioCaptions(studio)}
    />
  )
}
