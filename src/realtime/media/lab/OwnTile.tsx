/*
 * Shows what this page sends and the switches that change it. Most switch positions are read
 * during rendering from the tracks, the lab and its effects, not from local state. They stay right
 * because each action goes through `lab.run`, which publishes a new view and so draws the tile
 * again. The figures take another path: the tile calls `readFigures` on its own timer.
 */
import { useCallback } from 'react'
import type { LocalAudioTrack, LocalVideoTrack } from '../tracks'
import { formatKilobits } from './formatKilobits'
import { LabSwitch } from './LabSwitch'
import { LabTile } from './LabTile'
import type { LabSeat, LabView, MediaLab } from './MediaLab'

/**
 * Muting and publishing are separate: a muted microphone can stay published, and one that is not
 * published can be unmuted.
 */
function MicrophoneSwitches({ lab, microphone }: { lab: MediaLab; microphone: LocalAudioTrack }) {
  const { effects } = lab
  return (
    <>
      <LabSwitch
        label="Microphone"
        isOn={!microphone.muted}
        onChange={() => lab.run(() => lab.toggleMute(microphone))}
      />
      <LabSwitch
        label="Microphone published"
        isOn={lab.isPublished(microphone)}
        onChange={() => lab.run(() => lab.togglePublished(microphone))}
      />
      <LabSwitch
        label="Noise suppression"
        isOn={effects.has('noise', microphone)}
        onChange={() => lab.run(() => effects.toggleNoiseSuppression(microphone))}
      />
    </>
  )
}

function CameraSwitches({ lab, camera }: { lab: MediaLab; camera: LocalVideoTrack }) {
  // Effects belong to a track, so each question and each toggle names the camera it is about.
  const { effects } = lab
  return (
    <>
      <LabSwitch label="Camera" isOn={!camera.muted} onChange={() => lab.run(() => lab.toggleMute(camera))} />
      <LabSwitch
        label="Camera published"
        isOn={lab.isPublished(camera)}
        onChange={() => lab.run(() => lab.togglePublished(camera))}
      />
      <LabSwitch
        label="Touch-up"
        isOn={effects.has('touchUp', camera)}
        onChange={() => lab.run(() => effects.toggleTouchUp(camera))}
      />
      <LabSwitch
        label="Background"
        isOn={effects.has('background', camera)}
        onChange={() => lab.run(() => effects.toggleBackground(camera))}
      />
    </>
  )
}

/** What this page sends. */
export function OwnTile({ lab, view, seat }: { lab: MediaLab; view: LabView; seat: LabSeat }) {
  const { microphone, camera, isSharing } = view
  // Looks up the client at each reading, so it depends on `lab` alone. The stable function keeps
  // the timer of the tile running across renders.
  const readFigures = useCallback(() => {
    // Without a published track there is nothing to measure, and the line stays empty.
    if (!lab.client || lab.client.localTracks.length === 0) return ''
    const { sendResolutionWidth, sendResolutionHeight, sendFrameRate, sendBitrate } =
      lab.client.getLocalVideoStats()
    // With 640 by 360 at 30 frames and 800000 bits this reads `640 × 360, 30 fps, 800 kbit/s`. A
    // frame rate not yet known shows as 0.
    return `${sendResolutionWidth} × ${sendResolutionHeight}, ${sendFrameRate ?? 0} fps, ${formatKilobits(sendBitrate)}`
  }, [lab])
  // All three must hold: a track exists, it is not muted, and it is published. Otherwise the tile
  // carries the sign for missing sound or picture.
  const isSent = (track: typeof microphone | typeof camera) =>
    track !== null && !track.muted && lab.isPublished(track)
  return (
    <LabTile
      name={`You, ${seat.uid}`}
      picture={camera}
      sound={microphone}
      sends={{ sound: isSent(microphone), picture: isSent(camera) }}
      readFigures={readFigures}
      isMirrored
    >
      {microphone && <MicrophoneSwitches lab={lab} microphone={microphone} />}
      {camera && <CameraSwitches lab={lab} camera={camera} />}
      <LabSwitch
        label="Shared screen"
        isOn={isSharing}
        onChange={() => lab.run(() => (isSharing ? lab.stopSharing() : lab.share()))}
      />
    </LabTile>
  )
}
