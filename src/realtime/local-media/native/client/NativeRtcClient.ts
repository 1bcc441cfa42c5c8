/*
 * Connects the calls of a media client to the phone's engine for one seat in a channel. The seat,
 * the engine's session and the map of users are the shared state: users, camera and tiles send
 * nothing on their own account while there is no live session. The expected order is join, then
 * expectEngineSession, then markEngineLive, which replays what was noted meanwhile. markEngineDown
 * suspends the session but keeps the users and their subscriptions, while leave drops both.
 * Listeners hear of all this through the shared events object.
 */
import { isScreenShareUid, type MediaUid } from '@protocol/mediaUids'
import { logger } from '@/lib/logging/logger'
import { Listeners } from '@/realtime/media/Listeners'
import {
  VIDEO_STREAM,
  type ClientRole,
  type ConnectionState,
  type MediaClient,
  type MediaClientEvents,
  type RemoteUser,
  type VideoStreamType,
} from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { LocalTrack, MediaType, RemoteAudioTrack, RemoteVideoTrack } from '@/realtime/media/tracks'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { applyNativeLooks } from '../camera/cameraLooks'
import { resetNativeTileSync, setNativeTilesLive } from '../tiles/nativeTiles'
import { ClientCamera } from './ClientCamera'
import { hearEngine } from './hearEngine'
import type { NativeRemoteUser, UserHost } from './NativeRemoteUser'
import { NativeStatistics } from './NativeStatistics'
import { NativeVideoTrack } from './nativeTracks'
import { USER_GONE } from './RemoteVideo'

/** What a client was joined with. Every join makes a new one. */
export interface NativeChannel {
  readonly appId: string
  readonly channelName: string
  readonly uid: MediaUid
  /**
   * Replaced in place by renewToken. The object itself stays the same, so markEngineLive can still
   * recognise the seat by identity.
   */
  token: string | null
}

const nothing = () => {}
const done = async () => {}
/**
 * Made for passing straight to catch: the failure becomes a log line and the promise resolves.
 */
const warnOf = (what: string) => (error: unknown) =>
  logger.warn(`[NativeClient] ${what}`, errorMessageOf(error))

/**
 * A media client over the phone's own engine. Its `join` only notes the seat: the voice engine starts the call, and
 * says under which session it runs and when it is live. Until then the client keeps what is asked of it.
 */
export class NativeRtcClient implements MediaClient, UserHost {
  readonly isNativeEngineClient = true
  readonly events = new Listeners<MediaClientEvents>()
  readonly users = new Map<number, NativeRemoteUser>()
  readonly statistics = new NativeStatistics()
  /**
   * The camera gets a function rather than a session, so it sees the session that is live at the
   * moment it asks.
   */
  readonly camera = new ClientCamera(
    () => this.#liveSession(),
    (error) => this.events.tell('camera-stopped', error),
  )
  connectionState: ConnectionState = 'DISCONNECTED'
  localTracks: readonly LocalTrack[] = []
  role: ClientRole
  channel: NativeChannel | null = null
  ownShareUid: number | null = null
  isShareFrozen = false
  /**
   * Aborted in release, not in leave, so a client that has left can join again.
   */
  readonly #life = new AbortController()
  /**
   * Null before a session is expected and after leaving. isLive is false between expecting and
   * going live, and again while the engine is down.
   */
  #engine: { session: number; isLive: boolean } | null = null

  constructor(mode: 'live' | 'rtc') {
    this.role = mode === 'live' ? 'audience' : 'host'
    hearEngine(this, this.#life.signal)
  }

  get uid(): MediaUid | null {
    return this.channel?.uid ?? null
  }

  get remoteUsers(): NativeRemoteUser[] {
    return [...this.users.values()]
  }

  on: MediaClient['on'] = (event, listener) => this.events.on(event, listener)
  off: MediaClient['off'] = (event, listener) => this.events.off(event, listener)
  removeAllListeners = () => this.events.clear()

  // The engine chooses its streams and reports levels by itself.
  enableDualStream = done
  disableDualStream = done
  setLowStreamParameter = nothing
  enableAudioVolumeIndicator = nothing

  getRTCStats = this.statistics.getRTCStats
  getLocalVideoStats = this.statistics.getLocalVideoStats
  getRemoteVideoStats = this.statistics.getRemoteVideoStats
  getLocalAudioStats = () => ({ sendVolumeLevel: 0, sendBitrate: 0, currentPacketLossRate: 0 })
  getRemoteAudioStats = () => ({})

  async join(appId: string, channelName: string, token: string | null, uid?: MediaUid | null) {
    // A missing uid becomes 0, and that 0 is also what join returns.
    this.channel = { appId, channelName, token, uid: uid ?? 0 }
    // Tells CONNECTED although no engine session may be live yet, so callers can go on to
    // subscribe and publish, and those wishes are noted.
    this.moveTo('CONNECTED', 'JOIN')
    return this.channel.uid
  }

  async leave() {
    // Cleared before the users are closed. Closing a translated voice can start a queued write,
    // which must already find no live session.
    this.channel = this.#engine = null
    setNativeTilesLive(false)
    for (const user of this.users.values()) user.close()
    this.users.clear()
    this.statistics.remoteVideo.clear()
    this.moveTo('DISCONNECTED', 'LEAVE')
  }

  async release() {
    // Leaving comes before the listeners are removed, so they still hear DISCONNECTED.
    if (this.channel) await this.leave()
    this.#life.abort()
    this.removeAllListeners()
  }

  async setClientRole(role: ClientRole) {
    this.role = role
  }

  async renewToken(token: string) {
    // Noted even while the engine is not live; the engine itself is told only during a live
    // session.
    if (this.channel) this.channel.token = token
    if (this.isEngineLive()) await NativeVoiceClient.renewToken(token)
  }

  /** Only the camera is published this way; the microphone is the voice engine's. */
  async publish(tracks: LocalTrack | LocalTrack[]) {
    // Takes one track or a list. Tracks of other kinds are ignored, and without a native video
    // track nothing happens.
    const cameras = [tracks].flat().filter((track) => track instanceof NativeVideoTrack)
    if (cameras.length === 0) return
    this.localTracks = cameras
    await this.camera.setNativeCamera(true)
  }

  async unpublish(tracks: LocalTrack | LocalTrack[] = [...this.localTracks]) {
    // There is one camera, so naming any of the published tracks takes all of them back. Tracks
    // that were not published change nothing.
    if (![tracks].flat().some((track) => this.localTracks.includes(track))) return
    this.localTracks = []
    await this.camera.setNativeCamera(false)
  }

  subscribe(user: RemoteUser, mediaType: 'audio'): Promise<RemoteAudioTrack>
  subscribe(user: RemoteUser, mediaType: 'video'): Promise<RemoteVideoTrack>
  subscribe(user: RemoteUser, mediaType: MediaType): Promise<RemoteAudioTrack | RemoteVideoTrack>
  async subscribe({ uid }: RemoteUser, mediaType: MediaType): Promise<RemoteAudioTrack | RemoteVideoTrack> {
    // Only the uid is taken from the caller's object. The work is done on this client's own
    // record, and a user who has left makes this throw.
    const user = this.#needUser(uid)
    if (mediaType === 'audio') return user.openAudio()
    // Kept for later subscribes, so the same user hands out the same video track again.
    const handle = (user.videoHandle ??= new NativeVideoTrack(user.uid))
    // A failed write leaves the old subscription noted. The sync sends that old state again, as
    // the engine may have done part of the new one, and the caller still gets the error.
    await user.video.write({ subscribed: true }).catch((error: unknown) => {
      user.video.sync()
      throw error
    })
    return handle
  }

  async unsubscribe({ uid }: RemoteUser, mediaType?: MediaType) {
    // Leaving out the type stops the video too. Audio needs no call here, and a user who is gone
    // is passed over without an error.
    if (mediaType !== 'audio') await this.users.get(Number(uid))?.video.write({ subscribed: false })
  }

  async setRemoteVideoStreamType(uid: MediaUid, type: VideoStreamType) {
    await this.#needUser(uid).video.write({ streamType: type === VIDEO_STREAM.LOW ? 'low' : 'high' })
  }

  canReceiveVideo = (uid: MediaUid) => this.users.get(Number(uid))?.video.isEligible === true
  hasTranslationAudioFailure = () => this.remoteUsers.some(({ translation }) => translation?.hasFailed())

  retryTranslationAudio(uid?: MediaUid) {
    for (const user of this.users.values())
      if (uid === undefined || user.uid === Number(uid)) user.translation?.retry()
  }

  /** The own screen comes back from the channel like anybody's, and is never shown. */
  setOwnShareUid(uid: number) {
    // From here on isEligible is false for this uid, so the sync below tells the engine not to
    // receive it.
    this.ownShareUid = uid
    this.users.get(uid)?.video.forgetPicture()
    this.users.get(uid)?.video.sync()
    this.events.tell('native-video-selection-change')
  }

  /** While shared screens are frozen, the engine receives none of them. */
  setShareFrozen(isFrozen: boolean) {
    if (isFrozen === this.isShareFrozen) return
    // The writes started below read this flag: wanted shares turn to not received while it is set,
    // and back again once it is cleared.
    this.isShareFrozen = isFrozen
    for (const { uid, video } of this.users.values()) if (isScreenShareUid(uid)) video.sync()
  }

  expectEngineSession(session: number) {
    // Hearing of the same session twice must not reset isLive or the pictures already proven.
    if (session === this.#engine?.session) return
    // Subscriptions survive a new session, but confirmations and pictures belong to the old one,
    // so users with video are told as unpublished until it is proven again.
    this.#engine = { session, isLive: false }
    for (const { translation, video } of this.users.values()) {
      translation?.reset()
      video.forgetPicture()
    }
  }

  /** Hands the engine all that was asked meanwhile. False when the seat is no longer the client's. */
  markEngineLive(channel: NativeChannel | null): boolean {
    // Compares objects, not names. Joining the same channel again makes a new object, so a late
    // start for the earlier seat is refused.
    if (!channel || channel !== this.channel || !this.#engine) return false
    // Must precede the loop, because a translated voice reads the live session at once and would
    // send nothing.
    this.#engine.isLive = true
    for (const { translation, video } of this.users.values()) {
      video.sync()
      translation?.apply()
    }
    resetNativeTileSync()
    // Not awaited: a slow or failing camera does not hold back the tiles or the connection state.
    void this.#restoreCamera(this.#engine.session)
    setNativeTilesLive(true)
    this.moveTo('CONNECTED', 'ENGINE')
    return true
  }

  markEngineDown() {
    // The session number is kept, so the same session can be marked live again without being
    // expected anew.
    if (this.#engine) this.#engine.isLive = false
    for (const { translation } of this.users.values()) translation?.reset()
    // After leave the state stays DISCONNECTED, even if the engine reports its end later.
    if (this.connectionState !== 'DISCONNECTED') this.moveTo('RECONNECTING', 'ENGINE')
  }

  isEngineLive = () => this.#liveSession() !== null
  /**
   * Compares the record, not just the uid. A stale record whose uid now belongs to another record
   * no longer reaches the engine.
   */
  isPresent = (user: NativeRemoteUser) => this.users.get(user.uid) === user
  liveSessionOf = (user: NativeRemoteUser) => (this.isPresent(user) ? this.#liveSession() : null)

  /** Whether an event belongs to the call that this client runs on. */
  isOwnSession(session: number | undefined): boolean {
    // The number must match this client's session, and the bridge must still hold it for the
    // current one.
    return session === this.#engine?.session && NativeVoiceClient.isCurrentSession(session)
  }

  moveTo(state: ConnectionState, reason: string) {
    const before = this.connectionState
    this.connectionState = state
    // Moving to the state already held is silent, so JOIN followed by ENGINE tells CONNECTED once.
    if (state !== before) this.events.tell('connection-state-change', state, before, reason)
  }

  #liveSession(): number | null {
    return this.#engine?.isLive && this.isOwnSession(this.#engine.session) ? this.#engine.session : null
  }

  #needUser(uid: MediaUid): NativeRemoteUser {
    // The map is keyed by number, so the uid is converted before the lookup.
    const user = this.users.get(Number(uid))
    if (!user) throw new Error(USER_GONE)
    return user
  }

  async #restoreCamera(session: number) {
    // Sends off as well as on, so the engine matches the wish either way.
    await this.camera.setNativeCamera(this.camera.isWanted).catch(warnOf('camera off failed'))
    // The session may have ended or changed during the wait, and the looks belong to the one that
    // was restored.
    if (this.#liveSession() === session) await applyNativeLooks().catch(warnOf('camera look failed'))
  }
}
