import { useLive } from '@/lib/live/useLive'
import { captionHealthLabel } from '@/realtime/speech/captionText'
import { useStudio } from '../../state/useStudio'
import { captionLanguage, captionTextSize } from '../captionPreferences'
import { captionsOf, toggleCaptionsPanel } from '../captionsOf'
import { stopStudioCaptions } from '../service/switchCaptions'
import { speechTranslationOf } from '../translation/SpeechTranslationState'
import { LiveCaptionsBar } from './LiveCaptionsBar'

export default function StudioCaptionsBar() {
  const studio = useStudio()
  const { lines, failure, health } = useLive(captionsOf(studio))
  const isRecovering = useLive(speechTranslationOf(studio), (state) => state?.captionStatus === 'recovering')
  return (
    <LiveCaptionsBar
      captions={lines}
      statusMessage={failure ?? captionHealthLabel(isRecovering ? 'recovering' : health)}
      captionLanguage={useLive(captionLanguage)}
      captionTextSize={useLive(captionTextSize)}
      onOpenSettings={() => toggleCaptionsPanel(studio)}
      onClose={() => stopStudioCaptions(studio)}
    />
  )
}
