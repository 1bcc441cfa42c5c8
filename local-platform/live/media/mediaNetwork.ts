import { MEDIA_NAMESPACE, type PutOutReason } from '@protocol/mediaSignalling'
import { isSameUid, type MediaUid } from '@protocol/mediaUids'
import type { Platform } from '../../platform'
import { MediaChannel } from './MediaChannel'
import { createMediaSwitches, type MediaSwitches } from './mediaSwitches'
import type { MediaSockets, Seat } from './Seat'
import type { MediaTokenContent } from './tokens'
import { watchToken } from './watchToken'

/** Who may be heard, and by whom. The live room knows. */
export interface MediaRules {
  mayPublish: (channel: string, uid: MediaUid) => boolean
  mayReceive: (channel: string, receiver: MediaUid, sender: MediaUid) => boolean
}

/** The channels in which pages hear and see each other, as other families use them. */
export class MediaNetwork {
  readonly platform: Platform
  readonly sockets: MediaSockets
  readonly switches: MediaSwitches
  readonly #channels = new Map<string, MediaChannel>()
  /** Tokens from before these times are void: whoever was put out does not come back with the old one. */
  readonly #voidBefore = new Map<string, number>()
  /** Set once by the live room; without it everybody hears everybody. */
  rules: MediaRules = { mayPublish: () => true, mayReceive: () => true }

  constructor(platform: Platform) {
    this.platform = platform
    this.sockets = platform.sockets.of(MEDIA_NAMESPACE)
    this.switches = createMediaSwitches(this)
  }

  get channels(): Iterable<MediaChannel> {
    return this.#channels.values()
  }

  channel(name: string): MediaChannel {
    const known = this.#channels.get(name)
    if (known) return known
    const channel = new MediaChannel(name, {
      maySend: ({ uid, tokenRole }) => tokenRole === 'host' && this.rules.mayPublish(name, uid),
      mayReceive: (receiver, sender) => this.rules.mayReceive(name, receiver.uid, sender.uid),
      isHeldBack: ({ uid }, media) => this.switches.isHeldBack({ channel: name, uid, media }),
    })
    this.#channels.set(name, channel)
    return channel
  }

  /** Call it when the green room, a role or a ban has changed: streams that are no longer allowed end at once. */
  refresh(channel: string) {
    this.#channels.get(channel)?.refresh()
  }

  /** Puts one client out of a channel, or everybody. They come back with a new token only. */
  putOut(channel: string, uid?: MediaUid) {
    this.#voidBefore.set(seatKey(channel, uid), this.platform.clock.now())
    for (const seat of this.#channels.get(channel)?.seats.values() ?? []) {
      if (uid === undefined || isSameUid(seat.uid, uid)) this.removeSeat(channel, seat, 'UID_BANNED')
    }
  }

  isVoid({ channel, uid, issuedAt }: MediaTokenContent): boolean {
    const keys = [seatKey(channel), seatKey(channel, uid)]
    return keys.some((key) => issuedAt <= (this.#voidBefore.get(key) ?? 0))
  }

  /** Puts the client out once its token has ended. */
  watchToken(channel: string, seat: Seat, expiresAt: number) {
    watchToken(this.platform.clock, seat, expiresAt, () => this.removeSeat(channel, seat, 'TOKEN_EXPIRE'))
  }

  removeSeat(channel: string, seat: Seat, reason: PutOutReason) {
    seat.socket?.emit('put-out', reason)
    this.#channels.get(channel)?.remove(seat, 'Quit')
    seat.socket = null
  }

  /** Sends a message to everybody in the channel who is meant, as the service with that uid. */
  say(channel: string, uid: MediaUid, message: Uint8Array, isMeant = (_listener: MediaUid) => true) {
    for (const { socket, uid: listener } of this.#channels.get(channel)?.seats.values() ?? []) {
      if (!isMeant(listener)) continue
      // Pages expect a buffer of its own, not a view into a larger one.
      socket?.emit('stream-message', uid, new Uint8Array(message).buffer)
    }
  }

  /** Who is in a channel now. */
  uidsIn = (channel: string): MediaUid[] =>
    [...(this.#channels.get(channel)?.seats.values() ?? [])].map((seat) => seat.uid)

  forgetIfEmpty(channel: MediaChannel) {
    if (channel.seats.size === 0) this.#channels.delete(channel.name)
  }

  clear() {
    for (const { name } of this.#channels.values()) this.putOut(name)
    this.#channels.clear()
    this.#voidBefore.clear()
  }
}

const seatKey = (channel: string, uid?: MediaUid) => `${uid ?? '*'}@${channel}`

const networks = new WeakMap<Platform, MediaNetwork>()

/** The media network of a platform. */
export function mediaNetworkOf(platform: Platform): MediaNetwork {
  const known = networks.get(platform)
  if (known) return known
  const network = new MediaNetwork(platform)
  networks.set(platform, network)
  return network
}
