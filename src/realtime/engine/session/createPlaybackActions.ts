/*
 * Builds actions that read the engine anew at each call, so their answers follow the current
 * tracks, client and inputs. The report for a recording and the repair of its sound share one test
 * for "muted", which keeps them in agreement about when the microphone has to be turned on.
 */
import { toUidKey, type MediaUid } from '@protocol/mediaUids'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { Engine } from '../core/Engine'
import { isAudioTrackLive, isTrackPublishedOnClient } from '../health/recordingAudio'
import { isMicMutedInRoom } from './participantTiles'
import type { RecordingAudioPublicationState } from './RealtimeSession'

const PLAYBACK_VOLUME_MAX = 200

/** The session's small actions for recordings and playback, which need no module of their own. */
export function createPlaybackActions(engine: Engine) {
  const { state, inputs, tracks, suspectTracks } = engine
  // A missing track alone does not count as muted, so `restoreRecordingAudio` tests for it
  // separately.
  const isLocalMuted = () =>
    !engine.microphone.isWanted() || !!tracks.audioTrack?.muted || state.get().nativeVoiceInterrupted

  return {
    setParticipantPlaybackVolume(uid: MediaUid, percent: number) {
      // 250 becomes 200 and -5 becomes 0. NaN and both infinities become 100, the normal volume.
      const volume = Number.isFinite(percent) ? Math.min(Math.max(percent, 0), PLAYBACK_VOLUME_MAX) : 100
      // Both objects are new on each call, so setting the same volume twice still produces a new
      // change record.
      state.patch({
        participantPlaybackVolumes: { ...state.get().participantPlaybackVolumes, [toUidKey(uid)]: volume },
        participantPlaybackChange: { channelName: inputs.get().channelName, uid: toUidKey(uid), volume },
      })
    },

    getRecordingAudioPublicationState(): RecordingAudioPublicationState {
      const screenSound = engine.share?.sound()
      const { participants } = inputs.get()
      const nativeVoice = state.get().nativeVoiceMode
      const nativeVoiceOnStage = nativeVoice && !!engine.native?.isOnStage()
      // The phone's engine counts as sending only on stage and unmuted; the report then needs no
      // published track on the client.
      const nativeVoicePublished = nativeVoiceOnStage && !isLocalMuted()
      return {
        localAudioTrack: tracks.audioTrack,
        localMuted: isLocalMuted(),
        localAudioPublished:
          nativeVoicePublished ||
          isTrackPublishedOnClient({
            client: engine.client,
            track: tracks.audioTrack,
            suspectTracks,
          }),
        localScreenAudioTrack: screenSound?.track ?? null,
        localScreenAudioPublished: isTrackPublishedOnClient({ ...screenSound }),
        nativeVoice,
        nativeVoicePublished,
        nativeVoiceUsesVoiceUid: nativeVoice && !engine.native?.carriesVideo,
        nativeVoiceOnStage,
        remoteUsers: state
          .get()
          .remoteUsers.filter(({ uid }) => !isMicMutedInRoom(participants, toUidKey(uid))),
      }
    },

    setNativeVoiceRoute: async (kind: string, options?: { allowExternal?: boolean }) =>
      (await engine.native?.setRoute(kind, options)) ?? false,

    async restoreRecordingAudio() {
      // The order matters: a missing or muted microphone is turned on first, a dead track is
      // reconnected, and only a live, unmuted one is merely reconciled.
      const { actions } = engine.microphone
      if (!tracks.audioTrack || isLocalMuted()) await actions.toggleMute({ muted: false })
      else if (!isAudioTrackLive(tracks.audioTrack)) await actions.reconnectMicrophone()
      else await engine.microphone.reconcile('recording-audio-restore')
    },

    isPublishingPortraitVideo() {
      const sent = readSafely(() => engine.client?.getLocalVideoStats())
      // A missing or zero size gives null. Otherwise 720 by 1280 is portrait, while 1280 by 720
      // and a square are not.
      if (!sent?.sendResolutionWidth || !sent.sendResolutionHeight) return null
      return sent.sendResolutionHeight > sent.sendResolutionWidth
    },
  }
}
