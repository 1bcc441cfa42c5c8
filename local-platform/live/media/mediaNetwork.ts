import { MEDIA_NAMESPACE, type PutOutReason } from '@protocol/mediaSignalling'
import { isScreenShareUid, type MediaUid } from '@protocol/mediaUids'
import { createSignal } from '@/lib/live/Live'
import type { Platform } from '../../platform'
import { MediaChannel } from './MediaChannel'
import type { MediaRights, MediaVerdict } from './MediaRights'
import { createMediaSwitches, type MediaSwitches } from './mediaSwitches'
import type { MediaSockets, Seat } from './Seat'
import type { MediaTokenContent } from './tokens'
import { watchToken } from './watchToken'

/** The channels in which pages hear and see each other, as other families use them. */
export class MediaNetwork {
  readonly platform: Platform
  readonly sockets: MediaSockets
  readonly switches: MediaSwitches
  readonly #channels = new Map<string, MediaChannel>()
  /** Somebody's connection broke and did not come back in time. */
  readonly lost = createSignal<[Seat]>()
  /** The one place that says who may send and receive what. The live room sets it; without it nobody gets in. */
  judge: (token: MediaTokenContent) => MediaVerdict = () => 'out'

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
    const channel = new MediaChannel(name, ({ uid }, media) =>
      this.switches.isHeldBack({ channel: name, uid, media }),
    )
    this.#channels.set(name, channel)
    return channel
  }

  /** Looks anew at what everybody in a room's channels may do: whatever is no longer allowed ends at once. */
  review(isMeant: (channel: string) => boolean) {
    for (const channel of this.#channels.values()) {
      if (!isMeant(channel.name)) continue
      for (const seat of channel.seats.values()) this.#settle(channel, seat, this.judge(seat.token))
    }
  }

  /** Puts one client out of a channel. What it may do after that is up to `judge`. */
  putOut(channel: string, uid: MediaUid) {
    const seat = this.#channels.get(channel)?.seatOf(uid)
    if (seat) this.removeSeat(channel, seat, 'UID_BANNED')
  }

  /** Puts the client out once its token has ended. */
  watchToken(channel: string, seat: Seat, expiresAt: number) {
    watchToken(this.platform.clock, seat, expiresAt, () => this.removeSeat(channel, seat, 'TOKEN_EXPIRE'))
  }

  removeSeat(channel: string, seat: Seat, reason: PutOutReason) {
    seat.socket?.emit('put-out', reason)
    seat.socket = null
    this.#channels.get(channel)?.remove(seat, 'Quit')
  }

  /** Sends a message to everybody in the channel who is there and meant, as the service with that uid. */
  say(channel: string, uid: MediaUid, message: Uint8Array, isMeant = (_listener: MediaRights) => true) {
    for (const { socket, rights } of this.#channels.get(channel)?.seats.values() ?? []) {
      if (!rights || !isMeant(rights)) continue
      // Pages expect a buffer of its own, not a view into a larger one.
      socket?.emit('stream-message', uid, new Uint8Array(message).buffer)
    }
  }

  /** Whether somebody's microphone or camera is on, whichever of their clients sends it. */
  isOnAir(roomId: string, participantId: string, media: 'audio' | 'video'): boolean {
    const isTheirs = ({ uid, token: { holder } }: Seat) =>
      holder.is === 'person' &&
      holder.roomId === roomId &&
      holder.participantId === participantId &&
      !isScreenShareUid(uid)
    return [...this.#channels.values()].some(({ seats }) =>
      [...seats.values()].some((seat) => isTheirs(seat) && seat.sent[media] === 'on'),
    )
  }

  forgetIfEmpty(channel: MediaChannel) {
    if (channel.seats.size === 0) this.#channels.delete(channel.name)
  }

  clear() {
    for (const { name, seats } of this.#channels.values())
      for (const seat of seats.values()) this.removeSeat(name, seat, 'UID_BANNED')
    this.#channels.clear()
  }

  #settle(channel: MediaChannel, seat: Seat, verdict: MediaVerdict) {
    if (verdict === 'out') this.removeSeat(channel.name, seat, 'UID_BANNED')
    else channel.setRights(seat, verdict === 'waiting' ? null : verdict)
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
