import { type ChannelMember, NO_WISH, type SentMedia, type Wish } from '@protocol/mediaSignalling'
import { isSameUid, type MediaUid } from '@protocol/mediaUids'
import type { Seat } from './Seat'

export interface ChannelRules {
  maySend: (seat: Seat) => boolean
  mayReceive: (receiver: Seat, sender: Seat) => boolean
  /** A test holds this medium back, while everybody believes that it flows. */
  isHeldBack: (sender: Seat, media: 'audio' | 'video') => boolean
}

type LeaveReason = 'Quit' | 'ServerTimeOut' | 'BecomeAudience'

const NOTHING_SENT: Pick<SentMedia, 'audio' | 'video'> = { audio: 'off', video: 'off' }

/** Who sits in a channel, and what each of them is told about the others. */
export class MediaChannel {
  readonly name: string
  readonly seats = new Map<string, Seat>()
  readonly #rules: ChannelRules

  constructor(name: string, rules: ChannelRules) {
    this.name = name
    this.#rules = rules
  }

  seatOf = (uid: MediaUid) => [...this.seats.values()].find((seat) => isSameUid(seat.uid, uid))

  /** Everybody whom this client may know of. */
  membersFor(viewer: Seat): ChannelMember[] {
    return this.#othersOf(viewer)
      .filter(isOnStage)
      .map((seat) => this.#memberFor(viewer, seat))
  }

  remove(seat: Seat, reason: LeaveReason) {
    if (!this.seats.delete(seat.stay)) return
    seat.dropLostSeat?.()
    seat.dropTokenDates?.()
    for (const other of this.seats.values()) {
      other.wishes.delete(seat.stay)
      if (isOnStage(seat)) other.socket?.emit('left', seat.stay, reason)
      if (seat.wishes.has(other.stay)) other.socket?.emit('wanted', seat.stay, null)
    }
  }

  /** Tells the others how this client stands now, and the client what is still wanted of it. */
  tellAbout(seat: Seat) {
    for (const viewer of this.#othersOf(seat)) {
      const member = this.#memberFor(viewer, seat)
      this.#dropVainWishes(viewer, member)
      if (isOnStage(seat)) viewer.socket?.emit('member', member)
      this.tellWanted(viewer, seat)
    }
  }

  /** To the others, somebody who joins the audience is gone. */
  setRole(seat: Seat, role: Seat['role']) {
    const wasOnStage = isOnStage(seat)
    seat.role = role
    if (isOnStage(seat)) return this.tellAbout(seat)
    if (!wasOnStage) return
    for (const other of this.#othersOf(seat)) {
      other.socket?.emit('left', seat.stay, 'BecomeAudience')
      if (other.wishes.has(seat.stay)) other.wishes.set(seat.stay, NO_WISH)
      this.tellWanted(other, seat)
    }
  }

  /** Tells a sender what one of the others gets from it, once they have asked for anything. */
  tellWanted(viewer: Seat, sender: Seat) {
    const wish = viewer.wishes.get(sender.stay)
    if (wish) sender.socket?.emit('wanted', viewer.stay, viewer.socket && this.#deliveryOf(wish, sender))
  }

  /** The connection of a client broke or came back: all that flowed from and to it starts anew. */
  tellConnection(seat: Seat) {
    this.tellAbout(seat)
    for (const other of this.#othersOf(seat)) this.tellWanted(seat, other)
  }

  /** Who may hear whom has changed. */
  refresh() {
    for (const seat of this.seats.values()) this.tellAbout(seat)
  }

  /** Whether one of the two receives from the other: nobody else needs to connect. */
  areLinked = (one: Seat, other: Seat) => one.wishes.has(other.stay) || other.wishes.has(one.stay)

  canReceive(viewer: Seat, sender: Seat, media: 'audio' | 'video'): boolean {
    return isOnStage(sender) && this.#memberFor(viewer, sender)[media] === 'on'
  }

  maySend = (seat: Seat) => this.#rules.maySend(seat)

  #othersOf = (seat: Seat) => [...this.seats.values()].filter((other) => other !== seat)

  #memberFor(viewer: Seat, seat: Seat): ChannelMember {
    const isHeard = this.#rules.maySend(seat) && this.#rules.mayReceive(viewer, seat)
    const sent = isHeard ? seat.sent : { ...seat.sent, ...NOTHING_SENT }
    return { stay: seat.stay, uid: seat.uid, isLost: seat.socket === null, ...sent }
  }

  /** A subscription ends with what it was for. */
  #dropVainWishes(viewer: Seat, { stay, audio, video }: ChannelMember) {
    const wish = viewer.wishes.get(stay)
    if (!wish) return
    viewer.wishes.set(stay, {
      audio: wish.audio && audio === 'on',
      video: video === 'on' ? wish.video : 'off',
    })
  }

  #deliveryOf(wish: Wish, sender: Seat): Wish {
    return {
      audio: wish.audio && !this.#rules.isHeldBack(sender, 'audio'),
      video: this.#rules.isHeldBack(sender, 'video') ? 'off' : wish.video,
    }
  }
}

/** The audience of a live channel is not seen by anybody. */
export const isOnStage = (seat: Seat) => seat.mode === 'rtc' || seat.role === 'host'
