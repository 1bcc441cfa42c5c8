import { type ChannelMember, NO_WISH, type Wish } from '@protocol/mediaSignalling'
import { isSameUid, type MediaUid } from '@protocol/mediaUids'
import { GuestTraffic } from '../rooms/GuestTraffic'
import { hearsMore, isSameRights, limitTo, type MediaRights, mayReceive } from './MediaRights'
import type { Seat } from './Seat'

/** A test holds this medium back, while everybody believes that it flows. */
type IsHeldBack = (sender: Seat, media: 'audio' | 'video') => boolean

type LeaveReason = 'Quit' | 'ServerTimeOut' | 'BecomeAudience'

/** Who sits in a channel, and what each of them is told about the others. */
export class MediaChannel {
  /** Empty for a channel of tests, which has no room around it. */
  readonly roomId: string
  readonly name: string
  readonly seats = new Map<string, Seat>()
  /** How often its people begin to send something. */
  readonly beginnings: GuestTraffic
  readonly #isHeldBack: IsHeldBack
  readonly #now: () => number

  constructor(roomId: string, name: string, now: () => number, isHeldBack: IsHeldBack) {
    this.roomId = roomId
    this.name = name
    this.#now = now
    this.beginnings = new GuestTraffic(now)
    this.#isHeldBack = isHeldBack
  }

  seatOf = (uid: MediaUid) => [...this.seats.values()].find((seat) => isSameUid(seat.uid, uid))

  /** Sends a message to everybody who is there and meant, as the service with that uid. */
  say(
    uid: MediaUid,
    message: Uint8Array,
    isMeant = (_listener: Pick<Seat, 'hearsSince'> & { rights: MediaRights }) => true,
  ) {
    for (const { socket, rights, hearsSince } of this.seats.values()) {
      if (!rights || !isMeant({ rights, hearsSince })) continue
      // Pages expect a buffer of its own, not a view into a larger one.
      socket?.emit('stream-message', uid, new Uint8Array(message).buffer)
    }
  }

  /** Everybody whom this client may know of. */
  membersFor(viewer: Seat): ChannelMember[] {
    return this.#othersOf(viewer).flatMap((seat) => (isOnStage(seat) && this.#memberFor(viewer, seat)) || [])
  }

  remove(seat: Seat, reason: LeaveReason) {
    if (!this.seats.delete(seat.stay)) return
    seat.dropLostSeat?.()
    seat.dropTokenDates?.()
    for (const other of this.seats.values()) if (seat.rights && other.rights) this.#part(other, seat, reason)
  }

  /** Tells the others how this client stands now, and the client what is still wanted of it. */
  tellAbout(seat: Seat) {
    for (const viewer of this.#othersOf(seat)) this.#tell(viewer, seat)
  }

  /** What a client may do has changed, or whether its person is in the room. */
  setRights(seat: Seat, rights: MediaRights | null) {
    if (isSameRights(seat.rights, rights)) return
    const wasThere = seat.rights !== null
    const wasOnStage = isOnStage(seat)
    if (hearsMore(seat.rights, rights)) seat.hearsSince = this.#now()
    seat.rights = rights
    if (rights && wasThere && wasOnStage && !isOnStage(seat)) this.#leaveStage(seat)
    for (const other of this.#othersOf(seat)) {
      if (rights) {
        this.#tell(other, seat)
        this.#tell(seat, other)
      } else if (wasThere && other.rights) {
        this.#part(other, seat, 'Quit')
        this.#part(seat, other, 'Quit')
      }
    }
  }

  /** To the others, somebody who joins the audience is gone. */
  setRole(seat: Seat, role: Seat['role']) {
    const wasOnStage = isOnStage(seat)
    seat.role = role
    if (isOnStage(seat)) return this.tellAbout(seat)
    if (wasOnStage) this.#leaveStage(seat)
  }

  #leaveStage(seat: Seat) {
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

  /** Whether one of the two receives from the other: nobody else needs to connect. */
  areLinked = (one: Seat, other: Seat) => one.wishes.has(other.stay) || other.wishes.has(one.stay)

  /** Takes what a client wants of another one, as far as it may have it; false when it cannot know of that one. */
  setWish(viewer: Seat, from: string, { audio, video }: Wish): boolean {
    const sender = this.seats.get(from)
    const member = sender && this.#memberFor(viewer, sender)
    if (!sender || !member) return false
    // A medium may have stopped while the wish was on its way; the rest of the wish still counts.
    const isSent = (media: 'audio' | 'video') => isOnStage(sender) && member[media] === 'on'
    viewer.wishes.set(from, { audio: audio && isSent('audio'), video: isSent('video') ? video : 'off' })
    this.tellWanted(viewer, sender)
    return true
  }

  #othersOf = (seat: Seat) => [...this.seats.values()].filter((other) => other !== seat)

  /** One client as another may know it; null when either has no place in the room. */
  #memberFor(viewer: Seat, { stay, uid, socket, sent, rights }: Seat): ChannelMember | null {
    if (!viewer.rights || !rights) return null
    const isReceived = mayReceive(viewer.rights, rights)
    return {
      stay,
      uid,
      isLost: socket === null,
      hasLowStream: sent.hasLowStream,
      audio: isReceived ? limitTo(rights.audio, sent.audio) : 'off',
      video: isReceived ? limitTo(rights.video, sent.video) : 'off',
    }
  }

  #tell(viewer: Seat, seat: Seat) {
    const member = this.#memberFor(viewer, seat)
    if (!member) return
    this.#dropVainWishes(viewer, member)
    if (isOnStage(seat)) viewer.socket?.emit('member', member)
    this.tellWanted(viewer, seat)
  }

  /** Tells one client that another is gone, and ends the connection between them. */
  #part(viewer: Seat, gone: Seat, reason: LeaveReason) {
    if (isOnStage(gone)) viewer.socket?.emit('left', gone.stay, reason)
    if (viewer.wishes.delete(gone.stay)) gone.socket?.emit('wanted', viewer.stay, null)
    if (gone.wishes.delete(viewer.stay)) viewer.socket?.emit('wanted', gone.stay, null)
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
      audio: wish.audio && !this.#isHeldBack(sender, 'audio'),
      video: this.#isHeldBack(sender, 'video') ? 'off' : wish.video,
    }
  }
}

/** The audience of a live channel is not seen by anybody. */
export const isOnStage = ({ mode, role, rights }: Seat) =>
  !rights?.isAudience && (mode === 'rtc' || role === 'host')
