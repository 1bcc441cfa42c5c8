/*
 * Shows one remote user with switches for listening, watching and the small stream. What the
 * person sends comes from `hasAudio` and `hasVideo`; whether this page receives it shows in the
 * presence of a track. The two can differ, so a person who sends can still be switched off here.
 */
import { useCallback } from 'react'
import { type RemoteUser, VIDEO_STREAM } from '../MediaClient'
import { formatKilobits } from './formatKilobits'
import { LabSwitch } from './LabSwitch'
import { LabTile } from './LabTile'
import type { MediaLab } from './MediaLab'

/** Somebody else, and what this page receives of them. */
export function PersonTile({ lab, user }: { lab: MediaLab; user: RemoteUser }) {
  const { uid, hasAudio, hasVideo, audioTrack, videoTrack } = user
  const readFigures = useCallback(() => {
    // The statistics are keyed by the uid as a string, hence the conversion.
    const video = lab.client?.getRemoteVideoStats()[String(uid)]
    const audio = lab.client?.getRemoteAudioStats()[String(uid)]
    if (!video && !audio) return ''
    // Either half may be missing. With sound alone at 32000 bits the line reads `0 × 0, 0 fps, 0
    // kbit/s, sound 32 kbit/s`.
    const { receiveResolutionWidth = 0, receiveResolutionHeight = 0, receiveFrameRate = 0 } = video ?? {}
    const picture = `${receiveResolutionWidth} × ${receiveResolutionHeight}, ${receiveFrameRate} fps, ${formatKilobits(video?.receiveBitrate)}`
    return `${picture}, sound ${formatKilobits(audio?.receiveBitrate)}`
  }, [lab, uid])
  const isSmall = lab.isSmall(uid)
  return (
    <LabTile
      name={String(uid)}
      picture={videoTrack}
      sound={audioTrack}
      sends={{ sound: hasAudio, picture: hasVideo }}
      readFigures={readFigures}
    >
      <LabSwitch
        label="Listen"
        isOn={audioTrack !== undefined}
        isPossible={hasAudio}
        onChange={() => lab.run(() => lab.receive(user, 'audio'))}
      />
      <LabSwitch
        label="Watch"
        isOn={videoTrack !== undefined}
        isPossible={hasVideo}
        onChange={() => lab.run(() => lab.receive(user, 'video'))}
      />
      <LabSwitch
        label="Small stream"
        isOn={isSmall}
        isPossible={hasVideo}
        onChange={() => lab.run(() => lab.chooseStream(uid, isSmall ? VIDEO_STREAM.HIGH : VIDEO_STREAM.LOW))}
      />
    </LabTile>
  )
}
