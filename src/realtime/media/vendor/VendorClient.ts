/*
 * Wraps one client of the Agora SDK behind the `MediaClient` boundary. Calls go straight to the
 * SDK, with casts where the types of the two sides differ, while events pass through a listener
 * list of its own. The constructor hooks the SDK's events once; `on`, `off` and
 * `removeAllListeners` touch only the own list, so these hooks last until `release` drops both.
 * Users and tracks cross in both directions as the same objects, so they can be compared by
 * identity.
 */
import type { IAgoraRTCClient, IAgoraRTCRemoteUser, ILocalTrack, LowStreamParameter } from 'agora-rtc-sdk-ng'
import type { MediaUid } from '@protocol/mediaUids'
import { Listeners } from '../Listeners'
import type {
  ClientRole,
  ConnectionState,
  MediaClient,
  MediaClientEvents,
  MediaClientListener,
  RemoteUser,
  StreamFallback,
  VideoStreamType,
} from '../MediaClient'
import type { LocalTrack, MediaType } from '../tracks'

/** Events that the SDK tells just as the boundary does. */
const SAME_EVENTS = [
  'connection-state-change',
  'user-joined',
  'user-left',
  'user-info-updated',
  'volume-indicator',
  'network-quality',
  'stream-fallback',
  'media-reconnect-start',
  'media-reconnect-end',
  'token-privilege-will-expire',
  'token-privilege-did-expire',
  'exception',
  'stream-message',
] as const satisfies readonly (keyof MediaClientEvents)[]

/**
 * Kept apart from SAME_EVENTS because the SDK also sends these for 'datachannel', which
 * `MediaType` does not know and the constructor drops.
 */
const PUBLISHING_EVENTS = ['user-published', 'user-unpublished'] as const

// All tracks and users come from this SDK, because a page has only one media network.
const ownTracks = (tracks: LocalTrack | LocalTrack[]) => [tracks].flat() as unknown as ILocalTrack[]
const ownUser = (user: RemoteUser) => user as IAgoraRTCRemoteUser

/** A client of the vendor's SDK. Users and tracks are the SDK's own objects. */
export class VendorClient implements MediaClient {
  readonly #client: IAgoraRTCClient
  readonly #events = new Listeners<MediaClientEvents>()

  constructor(client: IAgoraRTCClient) {
    this.#client = client
    for (const event of SAME_EVENTS) {
      client.on(event, (...details: MediaClientEvents[typeof event]) => this.#events.tell(event, ...details))
    }
    for (const event of PUBLISHING_EVENTS) {
      client.on(event, (user: RemoteUser, media: MediaType | 'datachannel') => {
        if (media !== 'datachannel') this.#events.tell(event, user, media)
      })
    }
    // The SDK's event reports only the own connection. It has measured the others' connections as
    // well, but has to be asked.
    client.on('network-quality', () => {
      // Object keys are strings, so uid 8 comes back as '8' and `Number(uid) || uid` makes it 8
      // again. A name such as 'anna' gives NaN and stays a string. One event goes out for each
      // person measured.
      for (const [uid, quality] of Object.entries(client.getRemoteNetworkQuality()))
        this.#events.tell('remote-network-quality', { uid: Number(uid) || uid, ...quality })
    })
  }

  get uid(): MediaUid | undefined {
    return this.#client.uid
  }

  get connectionState(): ConnectionState {
    return this.#client.connectionState
  }

  get remoteUsers(): readonly RemoteUser[] {
    return this.#client.remoteUsers
  }

  get localTracks(): readonly LocalTrack[] {
    return this.#client.localTracks
  }

  /** Private in the SDK, but needed: tracks left in this list block the next one of their kind. */
  get pendingLocalTracks(): readonly LocalTrack[] {
    // The SDK's types do not declare this field, so nothing about its shape is taken for granted:
    // without a channel object or without an array in it, the result is an empty list.
    const channel: unknown = Reflect.get(this.#client, '_p2pChannel')
    const pending = (channel as { pendingLocalTracks?: unknown } | undefined)?.pendingLocalTracks
    // This is the SDK's own array and not a copy, so it shows later changes too.
    return Array.isArray(pending) ? (pending as LocalTrack[]) : []
  }

  join(appId: string, channel: string, token: string | null, uid?: MediaUid | null): Promise<MediaUid> {
    return this.#client.join(appId, channel, token, uid)
  }

  /**
   * Arrow functions in fields keep `this`, so they can be handed on as bare callbacks, unlike
   * methods such as `publish`. They are created before the constructor sets `#client`, which works
   * because they read it only when called.
   */
  leave = () => this.#client.leave()
  renewToken = (token: string) => this.#client.renewToken(token)
  setClientRole = (role: ClientRole) => this.#client.setClientRole(role)

  /**
   * Final for this object: the SDK hooks are set only in the constructor, so a listener added
   * afterwards hears nothing. It does not leave the channel; that takes `leave`.
   */
  release() {
    this.#events.clear()
    this.#client.removeAllListeners()
  }

  publish(tracks: LocalTrack | LocalTrack[]): Promise<void> {
    return this.#client.publish(ownTracks(tracks))
  }

  async unpublish(tracks?: LocalTrack | LocalTrack[]): Promise<void> {
    // Without an argument, undefined must reach the SDK, which then unpublishes everything. Passed
    // through `ownTracks` it would become a list holding undefined.
    await this.#client.unpublish(tracks && ownTracks(tracks))
  }

  enableDualStream = () => this.#client.enableDualStream()
  disableDualStream = () => this.#client.disableDualStream()
  setLowStreamParameter = (stream: LowStreamParameter) => this.#client.setLowStreamParameter(stream)

  // The overloads of the boundary say which track belongs to which medium.
  subscribe = ((user: RemoteUser, media: MediaType) =>
    media === 'audio'
      ? this.#client.subscribe(ownUser(user), 'audio')
      : this.#client.subscribe(ownUser(user), 'video')) as MediaClient['subscribe']

  unsubscribe = (user: RemoteUser, media?: MediaType) => this.#client.unsubscribe(ownUser(user), media)

  /**
   * The rest spread keeps an absent `mediaType` absent, instead of adding the key with undefined.
   */
  massUnsubscribe = (list: { user: RemoteUser; mediaType?: MediaType }[]) =>
    this.#client.massUnsubscribe(list.map(({ user, ...rest }) => ({ user: ownUser(user), ...rest })))

  /**
   * The cast exists only for the compiler, so the boundary's values must already be the numbers
   * that the SDK expects.
   */
  setRemoteVideoStreamType = (uid: MediaUid, streamType: VideoStreamType) =>
    this.#client.setRemoteVideoStreamType(uid, streamType as number)

  setStreamFallbackOption = (uid: MediaUid, fallback: StreamFallback) =>
    this.#client.setStreamFallbackOption(uid, fallback as number)

  enableAudioVolumeIndicator = () => this.#client.enableAudioVolumeIndicator()
  getRTCStats = () => this.#client.getRTCStats()
  getLocalAudioStats = () => this.#client.getLocalAudioStats()
  getLocalVideoStats = () => this.#client.getLocalVideoStats()
  getRemoteAudioStats = () => this.#client.getRemoteAudioStats()
  getRemoteVideoStats = () => this.#client.getRemoteVideoStats()
  getNtpWallTimeInMs = () => this.#client.getNtpWallTimeInMs()

  on<Name extends keyof MediaClientEvents>(event: Name, listener: MediaClientListener<Name>) {
    this.#events.on(event, listener)
  }

  off<Name extends keyof MediaClientEvents>(event: Name, listener: MediaClientListener<Name>) {
    this.#events.off(event, listener)
  }

  /**
   * The SDK hooks stay, so listeners added later are told again.
   */
  removeAllListeners() {
    this.#events.clear()
  }
}
