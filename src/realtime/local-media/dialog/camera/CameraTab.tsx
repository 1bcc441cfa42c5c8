/*
 * Shows the camera preview above the camera's settings and effects. `CameraPreview` prefers what
 * the session's camera puts out and opens its own capture only when the session has no track and
 * the camera isn't off. Just that own capture is run through the background and touch-up here; the
 * session's output is shown as it comes. `CameraTab` reads devices from the picker and the rest
 * from `camera`, leaving out what the platform or the session doesn't offer.
 */
import { Sparkles, Video, VideoOff } from 'lucide-react'
import { RoomBackgroundPicker } from '@/components/backgrounds/RoomBackgroundPicker'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isMobileRuntime } from '@/lib/platform/device'
import { CameraPicture } from '../../devices/controls/CameraPicture'
import { DeviceSelect } from '../../devices/controls/DeviceSelect'
import type { DevicePicker } from '../../devices/picker/DevicePicker'
import { touchUpStrength, useCameraTouchUp } from '../../effects/touchUp'
import { TouchUpControl } from '../../effects/TouchUpControl'
import { useBackgroundPreview } from '../../effects/useBackgroundPreview'
import { describeDeviceError } from '../../publishing/deviceErrors'
import type { CameraFacts } from '../dialogProps'
import { SettingSelect, SettingsRow, SettingsSection, SettingSwitch, SettingsSwitchRow } from '../SettingsRow'
import { useAppReturns } from '../useAppReturns'
import { useLiveOutput, useOwnCamera } from './useCameraPreview'

/**
 * One shared object, so a camera without background facts passes the same value on each render.
 */
const NO_BACKGROUND = { choice: null, ready: true, supported: false, revision: 0 }

/** The session's camera when it runs, as a phone opens a camera only once; else a capture of the dialog's own. */
function CameraPreview({ camera, cameraId }: { camera: CameraFacts; cameraId: string }) {
  const t = useTranslation()
  // An undefined `isOn` means there is no on/off state to show, and doesn't count as off.
  const isOff = camera.isOn === false
  const live = useLiveOutput(camera.track)
  // Giving up the own capture as soon as `camera.track` exists keeps the two from holding the
  // camera together.
  const own = useOwnCamera(cameraId, !isOff && !camera.track)
  const strength = touchUpStrength(useCameraTouchUp())
  const processed = useBackgroundPreview(own.track, camera.background ?? NO_BACKGROUND, { strength })
  // The user may have granted access or freed the camera while away, so a failed capture is tried
  // again on return; a working one is left alone.
  useAppReturns(() => own.error && own.retry())
  // Off wins over both sources. With a session track that isn't live yet, `live` is null and there
  // is no own capture, so the spinner shows until output arrives. An error replaces the spinner
  // with its message and a retry button.
  const track = isOff ? null : (live ?? processed.track)
  return (
    <div className="dark relative mx-auto flex aspect-video w-full max-w-sm shrink-0 flex-col items-center justify-center gap-3 overflow-hidden rounded-xl bg-stage-tile p-6 text-center text-sm text-white/80 ring-1 ring-white/10">
      {track && <CameraPicture track={track} label={t('Your camera preview')} />}
      {isOff && <VideoOff aria-hidden className="size-7 text-white/50" />}
      {isOff && t('Your camera is off')}
      {!isOff && !track && !own.error && <Spinner className="size-6" />}
      {!!own.error && (
        <>
          <p role="alert">{describeDeviceError(own.error).description}</p>
          <Button variant="outline" size="sm" onClick={own.retry}>
            {t('Try again')}
          </Button>
        </>
      )}
    </div>
  )
}

/**
 * The preview and the device list are left out for a native camera, while resolution and HD video
 * depend on `isMobileRuntime` alone. The effects section also shows for a background that is
 * `unavailable`, not just for a supported one.
 */
export function CameraTab({ camera, picker }: { camera: CameraFacts; picker: DevicePicker }) {
  const t = useTranslation()
  const { cameras, isListed, cameraId } = useLive(picker.state)
  // `isOn` decides whether the camera switch is there at all, and `onToggle` whether it can be
  // moved. The switch's new value is dropped, so the owner of `onToggle` must flip its own state.
  const { background, backgroundStatus, isOn, onToggle } = camera
  return (
    <>
      {/* Stays in view while backgrounds are tried further down. */}
      {!camera.isNative && (
        <div className="-top-6 z-10 bg-popover md:sticky md:-mx-6 md:-mt-6 md:-mb-4 md:py-4">
          <CameraPreview camera={camera} cameraId={cameraId} />
        </div>
      )}
      <SettingsSection icon={Video} title={t('Camera')}>
        {isOn !== undefined && (
          <SettingsSwitchRow
            label={t('Camera on')}
            checked={isOn}
            onChange={onToggle && (() => onToggle())}
          />
        )}
        {!camera.isNative && (
          <SettingsRow label={t('Device')}>
            <DeviceSelect
              noun="Camera"
              devices={cameras}
              isLooking={!isListed}
              value={cameraId}
              onChange={picker.selectCamera}
            />
          </SettingsRow>
        )}
        {/* Phones send one size, which keeps them cool. */}
        {!isMobileRuntime() && (
          <>
            <SettingSelect
              name="cameraResolution"
              label={t('Resolution')}
              names={{ '480p': '480p', '720p': '720p (HD)', '1080p': '1080p (Full HD)' }}
            />
            <SettingSwitch name="hdVideo" label={t('HD video')} help={t('When off, at most 720p is sent.')} />
          </>
        )}
        <SettingSwitch name="mirrorVideo" label={t('Mirror my video')} help={t('Only in your own view.')} />
      </SettingsSection>
      {background && (background.supported || background.unavailable) && (
        <SettingsSection icon={Sparkles} title={t('Effects')}>
          <RoomBackgroundPicker
            background={background}
            canUpload={camera.canUploadBackground}
            {...backgroundStatus}
          />
          {background.touchUp && <TouchUpControl />}
        </SettingsSection>
      )}
    </>
  )
}
