/*
 * Adds two controls to the studio for the phone app, each of which hides itself where it has no
 * use. The audio control shows where sound goes and switches it; the camera control opens a dialog
 * for those who may publish.
 */
import { Aperture, Ear, Headphones, Speaker } from 'lucide-react'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioControl } from '../controls/StudioControl'
import { useStudio, useStudioRole } from '../state/useStudio'
import { audioOutputOf, switchAudioOutput } from './switchAudioOutput'

/**
 * An output that is neither the speaker nor the earpiece is shown as a headset.
 */
function lookOf(output: string, t: Translate) {
  if (output === 'speaker') return { icon: Speaker, caption: t('Loudspeaker') }
  if (output === 'earpiece') return { icon: Ear, caption: t('Earpiece') }
  return { icon: Headphones, caption: t('Headset') }
}

function AudioOutputControl() {
  const t = useTranslation()
  const studio = useStudio()
  const { isSpeakerOn, isSwitching, hasSession } = useLive(audioOutputOf(studio))
  const { nativeVoiceMode, route } = useLive(studio.media, (session) => ({
    nativeVoiceMode: session.nativeVoiceMode,
    route: session.nativeAudioRoute?.kind,
  }))
  // Without the native voice mode or an audio session there is nothing to switch.
  if (!nativeVoiceMode && !hasSession) return null
  // The route reported by the phone wins over the stored choice: with a headset route, isSpeakerOn
  // no longer matters.
  const output = route ?? (isSpeakerOn ? 'speaker' : 'earpiece')
  return (
    <StudioControl
      {...lookOf(output, t)}
      isBusy={isSwitching}
      onClick={() => void switchAudioOutput(studio)}
    />
  )
}

function CameraSheetControl() {
  const t = useTranslation()
  const { media, panels } = useStudio()
  const { canPublish } = useStudioRole()
  // Undefined before a client exists, so the control stays hidden until then.
  const isNative = useLive(media, ({ rtcClient }) => rtcClient?.isNativeEngineClient)
  if (!isNative || !canPublish) return null
  return (
    <StudioControl
      icon={Aperture}
      caption={t('Your camera')}
      onClick={() => panels.openDialog('phoneCamera', {})}
    />
  )
}

/** Controls that only the phone app has: for the loudspeaker and for the camera's lens. */
export default function PhoneAppControls() {
  return (
    <>
      <AudioOutputControl />
      <CameraSheetControl />
    </>
  )
}
