import { SwitchCamera, Volume2, VolumeX } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { describeDeviceError } from '@/realtime/local-media/publishing/deviceErrors'
import { StudioControl } from '../../controls/StudioControl'
import { useStudio, useStudioRole } from '../../state/useStudio'

/** This event on the window carries the `deviceId` of the new camera. */
const CAMERA_FLIPPED_EVENT = 'halvo:camera-flipped'

function useHasSeveralCameras(): boolean {
  const [hasSeveral, setHasSeveral] = useState(false)
  useEffect(() => {
    const mounted = new AbortController()
    const devices = navigator.mediaDevices as MediaDevices | undefined
    const count = async () => {
      const listed = (await devices?.enumerateDevices().catch(() => [])) ?? []
      if (!mounted.signal.aborted)
        setHasSeveral(listed.filter(({ kind }) => kind === 'videoinput').length > 1)
    }
    void count()
    devices?.addEventListener('devicechange', () => void count(), { signal: mounted.signal })
    return () => mounted.abort()
  }, [])
  return hasSeveral
}

/** Turns a phone's camera from front to back. */
export function FlipCameraControl() {
  const t = useTranslation()
  const { media } = useStudio()
  const { areControlsLocked } = useStudioRole()
  const isCameraOn = useLive(media, (session) => session.joined && session.isCameraOn)
  const [isFlipping, setIsFlipping] = useState(false)
  const flip = async () => {
    if (isFlipping) return
    setIsFlipping(true)
    try {
      const { deviceId } = (await media.get().flipCamera()) ?? {}
      if (deviceId) window.dispatchEvent(new CustomEvent(CAMERA_FLIPPED_EVENT, { detail: { deviceId } }))
    } catch (error) {
      logger.warn('[Studio] flipCamera rejected:', error)
      toast(describeDeviceError(error, { device: 'camera', action: 'switch' }))
    } finally {
      setIsFlipping(false)
    }
  }
  // Browsers list at most one camera to a page that hasn't opened one itself. The phone's engine
  // always has both.
  const isNative = useLive(media, ({ rtcClient }) => rtcClient?.isNativeEngineClient)
  const hasAnother = useHasSeveralCameras() || isNative
  const isInUse = isCameraOn || isFlipping
  if (!hasAnother || !isInUse) return null
  return (
    <StudioControl
      icon={SwitchCamera}
      caption={t('Flip camera')}
      isBusy={isFlipping}
      unavailableReason={areControlsLocked ? t('Host locked your controls') : null}
      onClick={() => void flip()}
    />
  )
}

/** Silences everybody for this person alone. */
export function SpeakerControl() {
  const t = useTranslation()
  const { stageInputs, engineInputs } = useStudio()
  const isMuted = useLive(stageInputs, ({ speakerMuted }) => speakerMuted === true)
  const toggle = () => {
    for (const inputs of [stageInputs, engineInputs]) inputs.patch({ speakerMuted: !isMuted })
  }
  return (
    <StudioControl
      icon={isMuted ? VolumeX : Volume2}
      caption={isMuted ? t('Sound off') : t('Sound')}
      label={isMuted ? t('Turn meeting sound on') : t('Turn meeting sound off')}
      tone={isMuted ? 'off' : 'plain'}
      onClick={toggle}
    />
  )
}
