import { useLive } from '@/lib/live/useLive'
import { captionHealthLabel } from '@/realtime/speech/captionText'
import { useStudio } from '../../state/useStudio'
import { captionLanguage, captionTextSize } from '../captionPreferences'
import { captionsOf, toggleCaptionsPanel } from '../captionsOf'
import { stopStudioCaptions } from '../service/switchCaptions'
import { LiveCaptionsBar } from './LiveCaptionsBar'

export default function StudioCaptionsBar() {
  const studio = useStudio()
  const { lines, failure, health } = useLive(captionsOf(studio))
  return (
    <LiveCaptionsBar
      captions={lines}
      statusMessage={failure ?? captionHealthLabel(health)}
      captionLanguage={useLive(captionLanguage)}
      captionTextSize={useLive(captionTextSize)}
      onOpenSettings={() => toggleCaptionsPanel(studio)}
      onClose={() => stopStudioCaptions(studio)}
    />
  )
}
