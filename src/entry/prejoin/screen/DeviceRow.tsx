/*
 * Lays out the device selects in one of two ways, depending on whether the platform has the person
 * choose an audio route. Microphone and camera choices go to the preview, whose live state comes
 * back as the selected ids and the status dots. The speaker is kept apart from the preview, in its
 * own live value.
 */
import { Mic, Video, Volume2, type LucideIcon } from 'lucide-react'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { AudioRoutePicker } from '@/realtime/local-media/devices/controls/AudioRoutePicker'
import { DeviceSelect } from '@/realtime/local-media/devices/controls/DeviceSelect'
import { chooseSpeaker, chosenSpeaker } from '@/realtime/local-media/devices/memory/speaker'
import { choosesAudioRoute } from '@/realtime/local-media/devices/microphoneChoice'
import type { PrejoinPreview } from '../preview/PrejoinPreview'
import { resolveDeviceState, type PrejoinDeviceState, type PreviewDevice } from '../preview/previewState'
import { SpeakerTestButton } from './SpeakerTestButton'

/**
 * The Record type makes the compiler ask for a colour whenever a device state is added. A device
 * still opening and one that failed without a refusal share the warning colour.
 */
const DOT_COLORS: Record<PrejoinDeviceState, string> = {
  granted: 'bg-success',
  off: 'bg-stage-muted',
  pending: 'bg-warning',
  unavailable: 'bg-warning',
  denied: 'bg-destructive',
}

/**
 * Without a device there is no dot, as for the speaker, which has no open track or switch to
 * report on.
 */
function DeviceIcon({ Icon, device }: { Icon: LucideIcon; device?: PreviewDevice }) {
  return (
    <span aria-hidden className="relative shrink-0">
      <Icon className="size-4 text-muted-foreground" />
      {device && (
        <span
          className={cn(
            'absolute -top-1 -right-1 size-1.5 rounded-full',
            DOT_COLORS[resolveDeviceState(device)],
          )}
        />
      )}
    </span>
  )
}

/** Which microphone, camera and speaker; on a phone, whether the phone itself or a headset. */
export default function DeviceRow({ preview, disabled }: { preview: PrejoinPreview; disabled: boolean }) {
  const { camera, microphone, cameras, microphones, speakers, isListed } = useLive(preview.state)
  // Read before the branch below, since hooks must run in the same order on each render.
  const speakerId = useLive(chosenSpeaker)
  const selectMicrophone = (id: string) => preview.select('microphone', id)
  // Built once because both layouts place it. It shows as looking until the devices are listed,
  // and again while the camera opens, such as after a switch to another one.
  const cameraSelect = (
    <DeviceSelect
      noun="Camera"
      devices={cameras}
      isLooking={!isListed || camera.isOpening}
      value={camera.deviceId}
      onChange={(id) => preview.select('camera', id)}
      icon={<DeviceIcon Icon={Video} device={camera} />}
      disabled={disabled}
    />
  )
  // Here one route picker stands in for the separate microphone and speaker selects. Its choice
  // still goes through preview.select as a microphone id, so the preview reacts as it does in the
  // other layout.
  if (choosesAudioRoute())
    return (
      <div className="flex flex-col gap-2 border-t pt-5 [grid-area:devices]">
        <AudioRoutePicker
          devices={microphones}
          selectedId={microphone.deviceId}
          connectedThisSession={preview.arrivals.connectedThisSession}
          onSelect={selectMicrophone}
          disabled={disabled}
        />
        <div className="grid grid-cols-[minmax(0,1fr)_auto] gap-2">
          {cameraSelect}
          <SpeakerTestButton />
        </div>
      </div>
    )
  // From the sm width up, the three selects share the row equally and the test button takes just
  // the width it needs; below that they stack.
  return (
    <div className="grid content-start gap-2 [grid-area:devices] max-lg:border-t max-lg:pt-5 sm:grid-cols-[repeat(3,minmax(0,1fr))_auto]">
      <DeviceSelect
        noun="Microphone"
        devices={microphones}
        isLooking={!isListed || microphone.isOpening}
        value={microphone.deviceId}
        onChange={selectMicrophone}
        icon={<DeviceIcon Icon={Mic} device={microphone} />}
        disabled={disabled}
      />
      {cameraSelect}
      <DeviceSelect
        noun="Speaker"
        devices={speakers}
        value={speakerId}
        onChange={chooseSpeaker}
        icon={<DeviceIcon Icon={Volume2} />}
        disabled={disabled}
      />
      <SpeakerTestButton />
    </div>
  )
}
