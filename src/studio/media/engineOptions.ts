/*
 * Gathers the state of the studio into one options object for the media engine. Entry, room, media
 * access, session, engine inputs, device wishes and capture health are watched together, and a
 * change in them leads to a new reading. The token callbacks and the reader of people on stage are
 * made once and shared by all readings.
 */
import type { RealtimeSessionOptions } from '@/realtime/engine/session/RealtimeSessionOptions'
import { backstageOf } from '@/realtime/room/records/breakouts'
import type { Studio } from '../state/Studio'
import { watchAll } from '../state/watch'
import { captureHealthOf } from './access/captureHealth'
import { askForVoiceToken, renewMediaToken } from './access/tokenRequests'
import { deviceWishesOf } from './deviceWishes'
import { peopleOnStageReader } from './peopleOnStage'

/** Tells the media engine, now and after every change, where to be and what to send. */
export function followEngineOptions(
  studio: Studio,
  setOptions: (options: RealtimeSessionOptions) => void,
  signal: AbortSignal,
): void {
  const { entry, room, role, mediaAccess, session, engineInputs } = studio
  const wishes = deviceWishesOf(studio)
  const health = captureHealthOf(studio)
  // The reader remembers its last result, so it must outlive a single reading. Otherwise the
  // engine would get a new object of people each time.
  const readPeopleOnStage = peopleOnStageReader()
  const onTokenExpiring: RealtimeSessionOptions['onTokenExpiring'] = (channel, uid) =>
    renewMediaToken(studio, channel, uid)
  const nativeVoiceToken: RealtimeSessionOptions['nativeVoiceToken'] = (channel, uid) =>
    askForVoiceToken(studio, channel, uid)

  const readOptions = (): RealtimeSessionOptions => {
    const access = mediaAccess.get()
    // Without a granted pass the channel, app id and token are null and the engine is disabled,
    // while the remaining options are still filled in.
    const pass = access.at === 'granted' ? access.pass : null
    const {
      mediaUid,
      name,
      room: { key },
    } = entry.get()
    const { snapshot, confirmMediaSeat, isRoomJoinConfirmed } = room.get()
    const { canPublish, canManage, isMicrophoneBarred, isCameraBarred, isRecorder } = role.get()
    // Undefined until the snapshot lists this person. Until then, or while the listed display name
    // is empty, the name from the entry is used.
    const own = snapshot?.participants[mediaUid]
    // The engine inputs are spread last, so they win over a field of the same name above.
    return {
      enabled: pass !== null && !session.get().isEnded && health.get() !== 'off',
      channelName: pass?.channel ?? null,
      appId: pass?.appId ?? null,
      token: pass?.token ?? null,
      uid: mediaUid,
      mode: 'live',
      role: canPublish ? 'host' : 'audience',
      onTokenExpiring,
      nativeVoiceToken,
      confirmMediaSeat: isRecorder ? null : confirmMediaSeat,
      isInRoom: isRoomJoinConfirmed,
      meetingId: key,
      initialMicOn: wishes.get().isMicOn && !isMicrophoneBarred,
      initialCameraOn: wishes.get().isCameraOn && !isCameraBarred,
      microphoneAllowed: canPublish,
      participants: snapshot?.participants,
      presenceByUid: readPeopleOnStage(room.get(), pass?.requestedChannel ?? key),
      localDisplayName: own?.displayName || name,
      localAvatar: own?.avatar ?? null,
      greenRoomParticipants: backstageOf(room.get()),
      runsRoom: canManage,
      ...engineInputs.get(),
    }
  }
  watchAll([entry, room, mediaAccess, session, engineInputs, wishes, health], readOptions, setOptions, signal)
}
