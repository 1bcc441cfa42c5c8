import { type ChannelMember, NO_WISH, type Wish } from '@protocol/mediaSignaling'
import { isSameUid, type MediaUid } from '@protocol/mediaUids'
import { GuestTraffic } from '../rooms/GuestTraffic'
import type { ChannelClient } from './ChannelClient'
import { hearsMore, isSameRights, limitTo, type MediaRights, mayReceive } from './MediaRights'

/** A test holds this medium back, while everybody believes that it flows. */
type IsHeldBack = (sender: ChannelClient, media: 'audio' | 'video') => boolean

type LeaveReason = 'Quit' | 'ServerTimeOut' | 'BecomeAudience'

/** Who sits in a channel, and what each of them is told about the others. */
export class MediaChannel {
  /** Empty for a channel of tests, which has no room around it. */
  readonly roomId: string
  readonly name: string
  readonly clients = new Map<string, ChannelClient>()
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

  clientOf = (uid: MediaUid) => [...this.clients.values()].find((client) => isSameUid(client.uid, uid))

  /**
   * Sends a message to everybody who is in the room and for whom `isMeant` is true. It comes from
   * the service with that uid.
   */
  say(
    uid: MediaUid,
    message: Uint8Array,
    isMeant = (_listener: Pick<ChannelClient, 'hearsSince'> & { rights: MediaRights }) => true,
  ) {
    for (const { socket, rights, hearsSince } of this.clients.values()) {
      if (!rights || !isMeant({ rights, hearsSince })) continue
      // Pages expect a buffer of its own, not a view into a larger one.
      socket?.emit('stream-message', uid, new Uint8Array(message).buffer)
    }
  }

  /** Everybody whom this client may know of. */
  membersFor(viewer: ChannelClient): ChannelMember[] {
    return this.#othersOf(viewer).flatMap(
      (client) => (isOnStage(client) && this.#memberFor(viewer, client)) || [],
    )
  }

  remove(client: ChannelClient, reason: LeaveReason) {
    if (!this.clients.delete(client.stay)) return
    client.dropLostClient?.()
    client.dropTokenDates?.()
    for (const other of this.clients.values())
      if (client.rights && other.rights) this.#part(other, client, reason)
  }

  /** Tells the others how this client stands now, and the client what is still wanted of it. */
  tellAbout(client: ChannelClient) {
    for (const viewer of this.#othersOf(client)) this.#tell(viewer, client)
  }

  /** What a client may do has changed, or whether its person is in the room. */
  setRights(client: ChannelClient, rights: MediaRights | null) {
    if (isSameRights(client.rights, rights)) return
    const wasThere = client.rights !== null
    const wasOnStage = isOnStage(client)
    if (hearsMore(client.rights, rights)) client.hearsSince = this.#now()
    client.rights = rights
    if (rights && wasThere && wasOnStage && !isOnStage(client)) this.#leaveStage(client)
    for (const other of this.#othersOf(client)) {
      if (rights) {
        this.#tell(other, client)
        this.#tell(client, other)
      } else if (wasThere && other.rights) {
        this.#part(other, client, 'Quit')
        this.#part(client, other, 'Quit')
      }
    }
  }

  /** To the others, somebody who joins the audience is gone. */
  setRole(client: ChannelClient, role: ChannelClient['role']) {
    const wasOnStage = isOnStage(client)
    client.role = role
    if (isOnStage(client)) return this.tellAbout(client)
    if (wasOnStage) this.#leaveStage(client)
  }

  #leaveStage(client: ChannelClient) {
    for (const other of this.#othersOf(client)) {
      other.socket?.emit('left', client.stay, 'BecomeAudience')
      if (other.wishes.has(client.stay)) other.wishes.set(client.stay, NO_WISH)
      this.tellWanted(other, client)
    }
  }

  /** Tells a sender what one of the others gets from it, once they have asked for anything. */
  tellWanted(viewer: ChannelClient, sender: ChannelClient) {
    const wish = viewer.wishes.get(sender.stay)
    if (wish) sender.socket?.emit('wanted', viewer.stay, viewer.socket && this.#deliveryOf(wish, sender))
  }

  /** The connection of a client broke or came back: all that flowed from and to it starts again. */
  tellConnection(client: ChannelClient) {
    this.tellAbout(client)
    for (const other of this.#othersOf(client)) this.tellWanted(client, other)
  }

  /** Whether one of the two receives from the other: nobody else needs to connect. */
  areLinked = (one: ChannelClient, other: ChannelClient) =>
    one.wishes.has(other.stay) || other.wishes.has(one.stay)

  /** Takes what a client wants of another one, as far as it may have it; false when it cannot know of that one. */
  setWish(viewer: ChannelClient, from: string, { audio, video }: Wish): boolean {
    const sender = this.clients.get(from)
    const member = sender && this.#memberFor(viewer, sender)
    if (!sender || !member) return false
    // A medium may have stopped while the wish was on its way; the rest of the wish still counts.
    const isSent = (media: 'audio' | 'video') => isOnStage(sender) && member[media] === 'on'
    viewer.wishes.set(from, { audio: audio && isSent('audio'), video: isSent('video') ? video : 'off' })
    this.tellWanted(viewer, sender)
    return true
  }

  #othersOf = (client: ChannelClient) => [...this.clients.values()].filter((other) => other !== client)

  /** One client as another may know it; null when either has no place in the room. */
  #memberFor(
    viewer: ChannelClient,
    { stay, uid, socket, sent, rights }: ChannelClient,
  ): ChannelMember | null {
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

  #tell(viewer: ChannelClient, client: ChannelClient) {
    const member = this.#memberFor(viewer, client)
    if (!member) return
    this.#dropVainWishes(viewer, member)
    if (isOnStage(client)) viewer.socket?.emit('member', member)
    this.tellWanted(viewer, client)
  }

  /** Tells one client that another is gone, and ends the connection between them. */
  #part(viewer: ChannelClient, gone: ChannelClient, reason: LeaveReason) {
    if (isOnStage(gone)) viewer.socket?.emit('left', gone.stay, reason)
    if (viewer.wishes.delete(gone.stay)) gone.socket?.emit('wanted', viewer.stay, null)
    if (gone.wishes.delete(viewer.stay)) viewer.socket?.emit('wanted', gone.stay, null)
  }

  /** Ends a client's wishes for media that the sender has stopped. */
  #dropVainWishes(viewer: ChannelClient, { stay, audio, video }: ChannelMember) {
    const wish = viewer.wishes.get(stay)
    if (!wish) return
    viewer.wishes.set(stay, {
      audio: wish.audio && audio === 'on',
      video: video === 'on' ? wish.video : 'off',
    })
  }

  #deliveryOf(wish: Wish, sender: ChannelClient): Wish {
    return {
      audio: wish.audio && !this.#isHeldBack(sender, 'audio'),
      video: this.#isHeldBack(sender, 'video') ? 'off' : wish.video,
    }
  }
}

/** The audience of a live channel is not seen by anybody. */
export const isOnStage = ({ mode, role, rights }: ChannelClient) =>
  !rights?.isAudience && (mode === 'rtc' || role === 'host')
