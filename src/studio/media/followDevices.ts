import { logger } from '@/lib/logging/logger'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { rememberCameraChoice, rememberMicOn } from '../gate/prejoinMemory'
import { isLeaving, type Studio } from '../state/Studio'
import { watch, watchAll } from '../state/watch'
import { deviceWishesOf } from './deviceWishes'

const logFailure = (error: unknown) =>
  logger.warn('[Studio] A choice from before the join was not applied:', error)

/** The engine takes the wishes when its join begins. A button pressed between then and the join is applied here. */
function applyLateWishes(studio: Studio, signal: AbortSignal): void {
  const { media, role, session } = studio
  const wishes = deviceWishesOf(studio)
  let taken = wishes.get()
  watch(
    session,
    ({ hasBeenInside }) => hasBeenInside,
    () => (taken = wishes.get()),
    signal,
  )
  watch(
    media,
    ({ joined }) => joined,
    (isJoined) => {
      const before = taken
      taken = wishes.get()
      if (!isJoined) return
      const { toggleMute, toggleCamera, forceDisableCamera, isCameraOn, cameraStarting } = media.get()
      if (taken.isMicOn && !before.isMicOn && !role.get().isMicrophoneBarred)
        toggleMute({ muted: false }).catch(logFailure)
      if (taken.isCameraOn === before.isCameraOn) return
      if (!taken.isCameraOn) forceDisableCamera().catch(logFailure)
      else if (!isCameraOn && !cameraStarting) toggleCamera().catch(logFailure)
    },
    signal,
  )
}

/** A reload begins with the devices as they were last, whoever has switched them: the person, a host or the system. */
function rememberDevices(studio: Studio, signal: AbortSignal): void {
  const { media } = studio
  // A phone's call begins muted, while its microphone is still opening.
  const isMicOn = (now: RealtimeSession) => !now.microphoneMutedByUser || now.microphonePendingOn
  let last = media.get()
  const remember = (now: RealtimeSession) => {
    const before = last
    last = now
    if (!now.joined || !before.joined || isLeaving(studio)) return
    if (isMicOn(now) !== isMicOn(before)) rememberMicOn(isMicOn(now))
    // A camera that has died doesn't count as switched off: it returns by itself.
    if (now.isCameraOn !== before.isCameraOn && !now.cameraTrackDied) rememberCameraChoice(now.isCameraOn)
  }
  watch(media, (session) => session, remember, signal)
}

const MEDIA_STATE_EVERY_MS = 10_000

/**
 * Tells the room what this page sends, for the marks on its tile and in the list of people. During
 * a recording it also tells who is speaking.
 */
function reportMediaState({ media, room }: Studio, signal: AbortSignal): void {
  const read = () => {
    const { joined, isMuted, isCameraOn, activeSpeakerId } = media.get()
    const {
      isRoomJoinConfirmed,
      recording: { isRecording },
    } = room.get()
    const speakerUid = isRecording && activeSpeakerId ? String(activeSpeakerId) : null
    return {
      isInRoom: joined && isRoomJoinConfirmed,
      isRecording,
      micMuted: isMuted,
      cameraOn: isCameraOn,
      speakerUid,
    }
  }
  const report = () => {
    const { isInRoom, isRecording, speakerUid, ...devices } = read()
    const forRecording = isRecording && {
      speakerUid,
      portrait: media.get().isPublishingPortraitVideo() ?? undefined,
    }
    if (isInRoom) room.get().emitMediaState({ ...devices, ...forRecording })
  }
  watchAll([media, room], read, report, signal)
  const timer = setInterval(() => read().isRecording && report(), MEDIA_STATE_EVERY_MS)
  signal.addEventListener('abort', () => clearInterval(timer))
}

/** Keeps the session's microphone and camera, the person's choices and the room's knowledge of them in step. */
export function followDevices(studio: Studio, signal: AbortSignal): void {
  applyLateWishes(studio, signal)
  rememberDevices(studio, signal)
  reportMediaState(studio, signal)
}
