import { getSdkMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { LocalTrack } from '@/realtime/media/tracks'
import type { RecordingAudioPublicationState } from '../session/RealtimeSession'

/** Whether the track is unmuted and its capture still runs. */
export function isAudioTrackLive(track: LocalTrack | null | undefined): boolean {
  const capture = track && !track.muted ? getSdkMediaStreamTrack(track) : null
  return capture !== null && capture.readyState !== 'ended'
}

/** Whether a connected client sends the track, and the track is not suspect. */
export function isTrackPublishedOnClient(facts: {
  client?: MediaClient | null | undefined
  track?: LocalTrack | null | undefined
  suspectTracks?: ReadonlySet<LocalTrack> | null | undefined
  active?: boolean
}): boolean {
  const { client, track, suspectTracks, active = true } = facts
  if (!active || !track || client?.connectionState !== 'CONNECTED') return false
  return !suspectTracks?.has(track) && client.localTracks.includes(track)
}

/** Whether a recording of the channel would hear anything. */
export function hasAudibleRecordingAudio(state: Partial<RecordingAudioPublicationState>): boolean {
  const { localMuted = true, remoteUsers = [] } = state
  if (state.localScreenAudioPublished && isAudioTrackLive(state.localScreenAudioTrack)) return true
  const sendsVoice =
    state.nativeVoicePublished || (state.localAudioPublished && isAudioTrackLive(state.localAudioTrack))
  return (!!sendsVoice && !localMuted) || remoteUsers.some((user) => user.hasAudio)
}
