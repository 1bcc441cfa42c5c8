import { memo, useEffect, useEffectEvent, useRef } from 'react'
import type { RemoteAudioTrack } from '@/realtime/media/tracks'
import { RemoteSound } from './RemoteSound'
import { clampPlaybackVolume, listRemoteSounds, type RoomSounds } from './remoteSounds'

interface Speaker {
  /** Silences everybody, while their tracks go on playing. */
  speakerMuted?: boolean
  /** The chosen output device; empty for the system's. */
  speakerId?: string
}

interface AudioTrackPlayerProps extends Speaker {
  audioTrack: RemoteAudioTrack
  participantUid: string
  volumeScale?: number
}

/** Plays one remote track for as long as it is mounted. */
const AgoraAudioTrackPlayer = memo(function AgoraAudioTrackPlayer(props: AudioTrackPlayerProps) {
  const { audioTrack, participantUid, speakerMuted, speakerId = '', volumeScale = 1 } = props
  const volume = speakerMuted ? 0 : clampPlaybackVolume(volumeScale * 100)
  const sound = useRef<RemoteSound>(null)
  const startSound = useEffectEvent(
    (track: RemoteAudioTrack, uid: string) => new RemoteSound(track, uid, { volume, speakerId }),
  )

  useEffect(() => {
    const started = (sound.current = startSound(audioTrack, participantUid))
    return () => started.close()
  }, [audioTrack, participantUid])
  useEffect(() => sound.current?.setOutput({ volume, speakerId }), [volume, speakerId])

  return <div data-audio-uid={participantUid} data-audio-volume={volume} />
})

/** Plays everybody else's voice and computer sound. */
export function RemoteAudioPlayers({ speakerMuted, speakerId, ...sounds }: RoomSounds & Speaker) {
  return (
    <div hidden>
      {listRemoteSounds(sounds).map(({ key, ...sound }) => (
        <AgoraAudioTrackPlayer key={key} {...sound} speakerMuted={speakerMuted} speakerId={speakerId} />
      ))}
    </div>
  )
}
