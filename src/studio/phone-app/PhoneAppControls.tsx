import { Aperture, Ear, Headphones, Speaker } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioControl } from '../controls/StudioControl'
import { useStudio, useStudioRole } from '../state/useStudio'
import { audioOutputOf, switchAudioOutput } from './switchAudioOutput'

function AudioOutputControl() {
  const t = useTranslation()
  const studio = useStudio()
  const { isSpeakerOn, isSwitching, hasSession } = useLive(audioOutputOf(studio))
  const { nativeVoiceMode, route } = useLive(studio.media, (session) => ({
    nativeVoiceMode: session.nativeVoiceMode,
    route: session.nativeAudioRoute?.kind,
  }))
  if (!nativeVoiceMode && !hasSession) return null
  const kind = route ?? (isSpeakerOn ? 'speaker' : 'earpiece')
  const [icon, caption] =
    kind === 'speaker'
      ? [Speaker, t('Loudspeaker')]
      : kind === 'earpiece'
        ? [Ear, t('Earpiece')]
        : [Headphones, t('Headset')]
  return (
    <StudioControl
      icon={icon}
      caption={caption}
      isBusy={isSwitching}
      onClick={() => void switchAudioOutput(studio)}
    />
  )
}

function CameraSheetControl() {
  const t = useTranslation()
  const { media, panels } = useStudio()
  const { canPublish } = useStudioRole()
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
