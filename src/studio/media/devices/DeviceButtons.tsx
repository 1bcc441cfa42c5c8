/*
 * Draws the microphone and camera buttons of the studio, each inside its device menu. Before the
 * media session has joined they show the person's wishes, afterwards the real state of the
 * devices, and a press goes to the same toggle function in both phases. The host's lock blocks
 * only switching on. The ring around the microphone follows the voice level outside React's
 * rendering.
 */
import { Mic, MicOff, Video, VideoOff } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useReadPress } from '@/lib/time/useReadPress'
import { StudioControl } from '../../controls/StudioControl'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { deviceWishesOf } from '../deviceWishes'
import { toggleStudioCamera } from '../toggleCamera'
import { handleToggleMicPreference } from '../toggleMicrophone'
import { WithDeviceMenu } from './WithDeviceMenu'

/** The level at which the ring is fully there. */
const FULL_LEVEL = 45

/** A ring that lights up with the own voice, so that people see that they are heard. Levels bypass React. */
function VoiceRing() {
  const { media, entry } = useStudio()
  const ring = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    const { speakerLevels } = media.get()
    const uid = String(entry.get().mediaUid)
    // Writes the opacity straight to the element, so frequent level changes cause no render.
    // Returning the result of subscribe lets React end the subscription on unmount.
    return speakerLevels.subscribe(() => {
      ring.current?.style.setProperty(
        'opacity',
        String(Math.min(1, (speakerLevels.get().get(uid) ?? 0) / FULL_LEVEL)),
      )
    })
  }, [media, entry])
  return (
    <span
      ref={ring}
      aria-hidden
      className="absolute inset-0 rounded-[inherit] opacity-0 ring-2 ring-success transition-opacity duration-300 ring-inset"
    />
  )
}

export function MicrophoneButton() {
  const t = useTranslation()
  const studio = useStudio()
  // The lock leaves a way out: the button stays usable while the microphone is on or opening, so a
  // locked person can still mute.
  const { areControlsLocked } = useStudioRole()
  const wish = useLive(deviceWishesOf(studio), ({ isMicOn }) => isMicOn)
  // Before the join isMuted says nothing about what the person chose, so the wish stands in for
  // it.
  const { isOn, isOpening } = useLive(studio.media, ({ joined, isMuted, microphonePendingOn }) => ({
    isOn: joined ? !isMuted : wish,
    isOpening: microphonePendingOn,
  }))
  // An opening microphone counts as on, so a press during that time offers to mute rather than to
  // unmute a second time.
  const isMute = isOn || isOpening
  const caption = isMute ? t('Mute') : t('Unmute')
  // A host may mute this person just before the press. It must not unmute them then.
  const press = useReadPress(isMute ? 'mute' : 'unmute')
  return (
    <WithDeviceMenu kind="audio">
      <StudioControl
        data-microphone-button
        icon={isOn ? Mic : MicOff}
        caption={caption}
        tooltip={isOn ? caption : t('Unmute, or hold Space to talk')}
        tone={isOn ? 'plain' : 'off'}
        isBusy={isOpening}
        adornment={isOn && <VoiceRing />}
        unavailableReason={areControlsLocked && !isOn && !isOpening ? t('Host locked your controls') : null}
        onClick={() => press(() => handleToggleMicPreference(studio), isMute)}
      />
    </WithDeviceMenu>
  )
}

export function CameraButton() {
  const t = useTranslation()
  const studio = useStudio()
  // As with the microphone, a locked person can turn a running camera off but not on. A camera
  // that is still starting doesn't lift the lock here.
  const { areControlsLocked } = useStudioRole()
  const wish = useLive(deviceWishesOf(studio), ({ isCameraOn }) => isCameraOn)
  // The wish counts until the session has joined, then the camera's real state does.
  const { isOn, isStarting } = useLive(studio.media, ({ joined, isCameraOn, cameraStarting }) => ({
    isOn: joined ? isCameraOn : wish,
    isStarting: cameraStarting,
  }))
  const press = useReadPress(isOn ? 'off' : 'on')
  return (
    <WithDeviceMenu kind="camera">
      <StudioControl
        icon={isOn ? Video : VideoOff}
        caption={t('Camera')}
        label={isOn ? t('Turn camera off') : t('Turn camera on')}
        tone={isOn ? 'plain' : 'off'}
        isBusy={isStarting}
        unavailableReason={areControlsLocked && !isOn ? t('Host locked your controls') : null}
        onClick={() => press(() => toggleStudioCamera(studio), isOn)}
      />
    </WithDeviceMenu>
  )
}
