/*
 * Connects the captions panel to the studio. It reads the live state of captions, preferences,
 * translation and breakouts, and turns the panel's callbacks into changes of that state, which
 * then come back as new props. It keeps no state of its own.
 */
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { captionHealthLabel } from '@/realtime/speech/captionText'
import { breakoutsOf } from '../../breakouts/breakoutsOf'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { captionLanguage, captionTextSize } from '../captionPreferences'
import { captionsOf } from '../captionsOf'
import { startStudioCaptions, stopStudioCaptions } from '../service/switchCaptions'
import { speechTranslationOf } from '../translation/SpeechTranslationState'
import { LiveCaptionsPanel } from './LiveCaptionsPanel'

export default function StudioCaptionsPanel() {
  const t = useTranslation()
  const studio = useStudio()
  const captions = captionsOf(studio)
  const { isHost, isWebinarLike } = useStudioRole()
  // The panel does not show the caption lines, so they are blanked out: a new line by itself then
  // changes none of the selected values.
  const { isOn, isStarting, isPanelOpen, failure, health } = useLive(captions, (state) => ({
    ...state,
    lines: null,
  }))
  // The health label is held back during the start so that the panel's own starting hint can show.
  // `failure` is translated here because the panel prints it unchanged.
  return (
    <LiveCaptionsPanel
      isOpen={isPanelOpen}
      onClose={() => captions.patch({ isPanelOpen: false })}
      captionsEnabled={isOn}
      captionsStarting={isStarting}
      captionStatusMessage={isStarting ? null : captionHealthLabel(health)}
      captionError={failure && t(failure)}
      onToggleCaptions={() => (isOn ? stopStudioCaptions(studio) : startStudioCaptions(studio))}
      onStopCaptions={() => stopStudioCaptions(studio)}
      captionLanguage={useLive(captionLanguage)}
      onCaptionChange={captionLanguage.set}
      captionTextSize={useLive(captionTextSize)}
      onCaptionTextSizeChange={captionTextSize.set}
      translation={useLive(speechTranslationOf(studio))}
      isHost={isHost}
      hasAudience={isWebinarLike}
      isInBreakout={useLive(breakoutsOf(studio).channel) !== null}
    />
  )
}
