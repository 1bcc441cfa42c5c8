/*
 * Routes the native engine's events by uid to the state they concern: a remote user's published
 * media, picture or sound level, the own camera, the client's statistics, or the page's own
 * events. Four groups of handlers share one session check and the client's `users` map. A join
 * fills that map and a leave empties it, and the handlers for pictures and sound look people up
 * there, so an event for somebody who is not in it has no effect on a user.
 */
import { logger } from '@/lib/logging/logger'
import type { ConnectionState, LeaveReason } from '@/realtime/media/MediaClient'
import {
  MEDIA_STATE,
  NATIVE_LOCAL_UID,
  STATE_REASON,
  type NativeEvents,
  type NativeSpeakers,
} from '../bridge/nativeEvents'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { setPictureInPictureActive, setPictureInPictureSpeaker } from '../tiles/nativeTiles'
import { NativeRemoteUser } from './NativeRemoteUser'
import type { NativeRtcClient } from './NativeRtcClient'

/** On the engine's scale of 0 to 255. */
const ACTIVE_SPEAKER_MIN_LEVEL = 30
const BANNED = 3
/**
 * A reason that is not listed, and a leave without a reason, is told as 'Quit'.
 */
const LEAVE_REASONS: Record<number, LeaveReason> = { 1: 'ServerTimeOut', 2: 'BecomeAudience' }
/**
 * States 1 and 5 both count as disconnected. A number outside this table leaves the client's state
 * as it is.
 */
const CONNECTION_STATES: Record<number, ConnectionState> = {
  1: 'DISCONNECTED',
  2: 'CONNECTING',
  3: 'CONNECTED',
  4: 'RECONNECTING',
  5: 'DISCONNECTED',
}

/**
 * Ties the handler's details to the event's name, so that a handler cannot read fields of another
 * event.
 */
type Hear = <Name extends keyof NativeEvents>(
  event: Name,
  handler: (details: NativeEvents[Name]) => void,
) => void

/** Turns the engine's events into the client's, until the signal aborts. Those of an older call change nothing. */
export function hearEngine(client: NativeRtcClient, signal: AbortSignal): void {
  // The session is compared when an event arrives and not when the handler is added, so a late
  // event is judged against the call of that moment.
  const hear: Hear = (event, handler) =>
    NativeVoiceClient.on(event, (details) => client.isOwnSession(details.session) && handler(details), signal)
  hearPeople(client, hear)
  hearSound(client, hear)
  hearPictures(client, hear)
  hearConnection(client, hear)
  // This one skips the session check. After an abort no event can switch the mode off any more, so
  // the listener below does it.
  NativeVoiceClient.on('pictureInPicture', ({ active }) => setPictureInPictureActive(active), signal)
  signal.addEventListener('abort', () => setPictureInPictureActive(false))
}

function hearPeople(client: NativeRtcClient, hear: Hear) {
  // These objects are held for as long as the handlers live. The client has to change them in
  // place; a replaced map would no longer be filled.
  const { users, events, statistics } = client
  hear('userJoined', ({ uid }) => {
    // A repeated join keeps the existing user, with its tracks and picture state.
    if (users.has(uid)) return
    const user = new NativeRemoteUser(uid, client)
    // The user is in the map before anyone is told, so a listener that looks up the uid finds it.
    users.set(uid, user)
    user.video.sync()
    events.tell('user-joined', user)
    user.translation?.apply()
    // A translated voice counts as published from its join on, without waiting for a
    // `remotePublished` event.
    if (user.translation) user.setPublished('audio', true)
  })
  hear('userLeft', ({ uid, reason = 0 }) => {
    const user = users.get(uid)
    if (!user) return
    // Both media are withdrawn while the user is still in the map, and the page hears of the leave
    // last, after the user has been closed.
    user.setPublished('video', false)
    user.setPublished('audio', false)
    users.delete(uid)
    user.close()
    statistics.remoteVideo.delete(uid)
    events.tell('user-left', user, LEAVE_REASONS[reason] ?? 'Quit')
  })
  hear('remotePublished', (event) => {
    const user = users.get(event.uid)
    // A missing flag counts as published; only an explicit false withdraws the sound.
    if (event.kind === 'audio') user?.setPublished('audio', event.published !== false)
    else user?.video.hearPublished(event)
  })
  // The payload is base64. Decoding gives one character per byte, so 'AQI=' arrives as the bytes 1
  // and 2.
  hear('streamMessage', ({ uid, payload }) =>
    events.tell(
      'stream-message',
      uid,
      Uint8Array.from(atob(payload), (character) => character.charCodeAt(0)),
    ),
  )
}

/**
 * A level of exactly 30 is too quiet, and the own voice does not compete. With remote levels of
 * 30, 90 and 200 the last one wins; with nobody loud enough the result is undefined.
 */
const loudestOf = (speakers: NativeSpeakers) =>
  speakers
    .filter(({ uid, level }) => uid !== NATIVE_LOCAL_UID && level > ACTIVE_SPEAKER_MIN_LEVEL)
    .toSorted((one, other) => other.level - one.level)[0]

function hearSound({ users }: NativeRtcClient, hear: Hear) {
  hear('remoteAudioState', ({ uid, state, reason }) => {
    const isStopped = state === MEDIA_STATE.STOPPED
    if (!isStopped) users.get(uid)?.translation?.silenceUnlessHeard()
    // A stop caused by muting on this side says nothing about the sender, so the published flag
    // stays.
    if (isStopped && reason === STATE_REASON.LOCAL_MUTED) return
    const isBySender = reason === STATE_REASON.REMOTE_MUTED || reason === STATE_REASON.REMOTE_OFFLINE
    // Only a stop caused by the sender withdraws the sound. Other stops, and each state that is
    // not a stop, leave it published.
    users.get(uid)?.setPublished('audio', !(isStopped && isBySender))
  })
  hear('route', () => users.forEach(({ translation }) => translation?.silenceUnlessHeard()))
  hear('volumes', ({ speakers = [] }) => {
    const loudest = loudestOf(speakers)
    // In silence the small window stays with whoever spoke last.
    if (loudest) setPictureInPictureSpeaker(loudest.uid)
    for (const { uid, level } of speakers) users.get(uid)?.audioTrack?.noteLevel(level)
  })
}

function hearPictures({ users, camera, statistics }: NativeRtcClient, hear: Hear) {
  // The engine reports the own camera under a uid of its own, which leads to the camera's track
  // instead of a user.
  const handleOf = (uid: number) => (uid === NATIVE_LOCAL_UID ? camera.track : users.get(uid)?.videoHandle)
  hear('remoteVideoState', (event) => users.get(event.uid)?.video.hearState(event))
  hear('firstFrame', (frame) => {
    handleOf(frame.uid)?.noteFrame(frame)
    users.get(frame.uid)?.video.confirmPicture()
  })
  hear('videoSize', ({ uid, width, height }) => {
    // A size with a zero side is no proof of a picture, so it neither changes the track nor
    // confirms one.
    if (!(width > 0 && height > 0)) return
    handleOf(uid)?.noteSize({ width, height })
    users.get(uid)?.video.confirmPicture()
  })
  hear('localVideoStats', (stats) => (statistics.localVideo = stats))
  hear('remoteVideoStats', (stats) => {
    // Statistics can arrive after a leave. Without this check they would put back the entry that
    // the leave removed.
    if (users.has(stats.uid)) statistics.remoteVideo.set(stats.uid, stats)
    users.get(stats.uid)?.video.judgeStats(stats)
  })
  hear('cameraFailed', (failure) => {
    logger.warn('[NativeClient] camera failed', failure)
    camera.noteStopped(failure)
  })
}

function hearConnection(client: NativeRtcClient, hear: Hear) {
  const { events, statistics } = client
  hear('rtcStats', (stats) => (statistics.connection = stats))
  hear('networkQuality', ({ uid, uplink, downlink }) => {
    const quality = { uplinkNetworkQuality: uplink, downlinkNetworkQuality: downlink }
    if (uid === NATIVE_LOCAL_UID) events.tell('network-quality', quality)
    else events.tell('remote-network-quality', { ...quality, uid })
  })
  hear('connectionState', ({ state, reason }) => {
    const next = CONNECTION_STATES[state]
    if (next) client.moveTo(next, reason === BANNED ? 'UID_BANNED' : 'NATIVE')
  })
  hear('sdkError', ({ code }) => logger.warn('[NativeClient] sdk error', code))
  hear('tokenWillExpire', () => events.tell('token-privilege-will-expire'))
}
