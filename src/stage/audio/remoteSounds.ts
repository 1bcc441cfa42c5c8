import { numberOrNull } from '@protocol/fields'
import { clamp } from '@/lib/numbers'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'
import type { RemoteAuxAudio } from '@/realtime/engine/session/RealtimeSession'
import { type AnyTrack, toMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import type { RemoteAudioTrack } from '@/realtime/media/tracks'

/** A volume in percent from 0 to 200; 100 for what is no number. */
export const clampPlaybackVolume = (value: unknown) => Math.round(clamp(numberOrNull(value) ?? 100, 0, 200))

/** How loud somebody is played: their own volume, lowered by a factor from 0 to 1. */
export const effectivePlaybackVolume = (
  uid: string,
  volumes?: Readonly<Record<string, unknown>>,
  factor = 1,
) => Math.round(clampPlaybackVolume(volumes?.[uid]) * clamp(numberOrNull(factor) ?? 1, 0, 1))

/** Whether one of the tracks carries the same sound. */
function isSameMediaTrack(track: AnyTrack, list: readonly AnyTrack[]): boolean {
  const id = toMediaStreamTrack(track)?.id
  return list.some((other) => other === track || (!!id && toMediaStreamTrack(other)?.id === id))
}

export interface RoomSounds {
  participants: readonly ParticipantTile[]
  auxAudio?: readonly RemoteAuxAudio[]
  participantPlaybackVolumes?: Readonly<Record<string, number>>
  /** People whose own voice is lowered to `originalSpeechVolume`, because a translation speaks for them. */
  duckedSpeakerIds?: readonly string[]
  originalSpeechVolume?: number
}

/** Every remote sound of the room once, with its volume; never an echo of an own track. */
export function listRemoteSounds(sounds: RoomSounds) {
  const { participants, auxAudio = [], duckedSpeakerIds = [] } = sounds
  const ownTracks = participants.flatMap((tile) => (tile.isLocal && tile.audioTrack) || [])
  const people = participants.flatMap((tile) => {
    const isPlayedAsAux = tile.isScreenShare && auxAudio.some(({ uid }) => uid === tile.rawUid)
    if (tile.isLocal || !tile.audioTrack || isPlayedAsAux) return []
    const isDucked = duckedSpeakerIds.some(
      (id) => id === tile.participantId || id === tile.ownerParticipantId,
    )
    const factor = isDucked ? sounds.originalSpeechVolume : 1
    const volumeScale = effectivePlaybackVolume(tile.rawUid, sounds.participantPlaybackVolumes, factor) / 100
    return {
      key: tile.id,
      participantUid: tile.rawUid,
      audioTrack: tile.audioTrack as RemoteAudioTrack,
      volumeScale,
    }
  })
  const computers = auxAudio.map(({ uid, audioTrack }) => ({
    key: `aux-${uid}`,
    participantUid: uid,
    audioTrack,
    volumeScale: 1,
  }))
  return [...people, ...computers].filter(({ audioTrack }) => !isSameMediaTrack(audioTrack, ownTracks))
}
