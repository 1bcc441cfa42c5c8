import { MEDIA_NAMESPACE, type PutOutReason } from '@protocol/mediaSignaling'
import { isScreenShareUid, type MediaUid } from '@protocol/mediaUids'
import { createSignal } from '@/lib/live/Live'
import { RateLimit } from '../../ground/http/rateLimit'
import type { Platform } from '../../platform'
import type { MediaSockets, ChannelClient } from './ChannelClient'
import { MediaChannel } from './MediaChannel'
import type { MediaVerdict } from './MediaRights'
import { createMediaSwitches, type MediaSwitches } from './mediaSwitches'
import { type MediaTokenContent, roomIdOf } from './tokens'
import { watchToken } from './watchToken'

const keyOf = ({ roomId, name }: Pick<MediaChannel, 'roomId' | 'name'>) => `${roomId} ${name}`

/** The channels in which pages hear and see each other, as other families use them. */
export class MediaNetwork {
  readonly platform: Platform
  readonly sockets: MediaSockets
  readonly switches: MediaSwitches
  readonly #channels = new Map<string, MediaChannel>()
  /** Somebody's connection broke and did not come back in time. */
  readonly lost = createSignal<[ChannelClient]>()
  /** How often one client describes a connection to another: at its start, and again whenever it breaks. */
  readonly descriptions: RateLimit
  /** How often it names an address under which it can be reached: a machine has some twenty. */
  readonly candidates: RateLimit
  /** How often somebody comes, or starts and stops what they send: everybody's page follows each time. */
  readonly changes: RateLimit
  /** How often a client changes what it wants of another one, whose page looks at all of its connections each time. */
  readonly wishes: RateLimit
  /** The one place that says who may send and receive what. The live room sets it; without it nobody gets in. */
  judge: (token: MediaTokenContent) => MediaVerdict = () => 'out'

  constructor(platform: Platform) {
    this.platform = platform
    this.sockets = platform.sockets.of(MEDIA_NAMESPACE)
    this.switches = createMediaSwitches(this)
    this.descriptions = new RateLimit(platform.clock.now, { allowed: 20, windowMs: 10_000 })
    this.candidates = new RateLimit(platform.clock.now, { allowed: 400, windowMs: 10_000 })
    this.changes = new RateLimit(platform.clock.now, { allowed: 100, windowMs: 10_000 })
    this.wishes = new RateLimit(platform.clock.now, { allowed: 50, windowMs: 10_000 })
  }

  get channels(): Iterable<MediaChannel> {
    return this.#channels.values()
  }

  /**
   * The channel that a token is for. The room's id belongs to it: the name is made of the room's
   * address, which another room may get later.
   */
  channelOf(token: MediaTokenContent): MediaChannel {
    const [roomId, name] = [roomIdOf(token), token.channel]
    const known = this.find(roomId, name)
    if (known) return known
    const channel = new MediaChannel(roomId, name, this.platform.clock.now, ({ uid }, media) =>
      this.switches.isHeldBack({ channel: name, uid, media }),
    )
    this.#channels.set(keyOf(channel), channel)
    return channel
  }

  /** The channel of that name in a room; none while nobody is in it. */
  find = (roomId: string, name: string): MediaChannel | undefined =>
    this.#channels.get(keyOf({ roomId, name }))

  /**
   * Looks again at what everybody in a room's channels may do: whatever is no longer allowed ends
   * at once.
   */
  review(roomId: string) {
    for (const channel of this.#channels.values()) {
      if (channel.roomId !== roomId) continue
      for (const client of channel.clients.values()) this.#settle(channel, client, this.judge(client.token))
    }
  }

  /** Puts one client out of a channel. What it may do after that is up to `judge`. */
  putOut(roomId: string, name: string, uid: MediaUid) {
    const channel = this.find(roomId, name)
    const client = channel?.clientOf(uid)
    if (channel && client) this.removeClient(channel, client, 'UID_BANNED')
  }

  /** Puts the client out once its token has ended. */
  watchToken(channel: MediaChannel, client: ChannelClient, expiresAt: number) {
    watchToken(this.platform.clock, client, expiresAt, () =>
      this.removeClient(channel, client, 'TOKEN_EXPIRE'),
    )
  }

  removeClient(channel: MediaChannel, client: ChannelClient, reason: PutOutReason) {
    client.socket?.emit('put-out', reason)
    client.socket = null
    channel.remove(client, 'Quit')
  }

  /** Whether somebody's microphone or camera is on, whichever of their clients sends it. */
  isOnAir(roomId: string, participantId: string, media: 'audio' | 'video'): boolean {
    const isTheirs = ({ uid, token: { holder } }: ChannelClient) =>
      holder.is === 'person' &&
      holder.roomId === roomId &&
      holder.participantId === participantId &&
      !isScreenShareUid(uid)
    return [...this.#channels.values()].some(({ clients }) =>
      [...clients.values()].some((client) => isTheirs(client) && client.sent[media] === 'on'),
    )
  }

  forgetIfEmpty(channel: MediaChannel) {
    if (channel.clients.size === 0) this.#channels.delete(keyOf(channel))
  }

  clear() {
    for (const channel of this.#channels.values())
      for (const client of channel.clients.values()) this.removeClient(channel, client, 'UID_BANNED')
    this.#channels.clear()
  }

  #settle(channel: MediaChannel, client: ChannelClient, verdict: MediaVerdict) {
    if (verdict === 'out') this.removeClient(channel, client, 'UID_BANNED')
    else channel.setRights(client, verdict === 'waiting' ? null : verdict)
  }
}

const networks = new WeakMap<Platform, MediaNetwork>()

/** The media network of a platform. */
export function mediaNetworkOf(platform: Platform): MediaNetwork {
  const known = networks.get(platform)
  if (known) return known
  const network = new MediaNetwork(platform)
  networks.set(platform, network)
  return network
}
