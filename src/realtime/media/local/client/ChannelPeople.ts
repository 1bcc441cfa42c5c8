/*
 * Keeps the list of remote people in step with the platform's news and turns subscriptions into
 * tracks. News about members becomes events, and a change in what somebody sends can end a
 * subscription. `subscribe` records the request, tells the platform the wish and waits; the other
 * page's offer then opens a link, and `#useLink` hands its receivers out as tracks and settles
 * whoever waits. Subscriptions outlive a lost link, so a later link serves them again without a
 * new call.
 */
import type { ChannelMember, Handshake, MediaNews, SendState, Wish } from '@protocol/mediaSignaling'
import { isSameUid, type MediaUid } from '@protocol/mediaUids'
import type { Listeners } from '../../Listeners'
import type { MediaClientEvents, RemoteUser, UserInfoUpdate, VideoStreamType } from '../../MediaClient'
import { MediaError } from '../../mediaErrors'
import type { MediaType } from '../../tracks'
import { ReceivedPicture } from '../tracks/ReceivedPicture'
import { ReceivedSound } from '../tracks/ReceivedSound'
import { IncomingLink } from './IncomingLink'
import { RemotePerson } from './RemotePerson'
import { watchFirstFrame } from './watchFirstFrame'

/**
 * The ways out of this class: events for the application, wishes for the platform, and handshake
 * steps for another page, addressed by `stay`.
 */
interface ReceivingOptions {
  events: Listeners<MediaClientEvents>
  tellWish: (from: string, wish: Wish) => Promise<void>
  handshake: (to: string, step: Handshake) => void
  onAutoplayFailed: () => void
}

interface Subscription {
  person: RemotePerson
  media: MediaType
  /** Settles once the media have a track, or never will. */
  settle: (error?: MediaError) => void
}

/** How long a subscription waits for the other page. Subscriptions take turns, so those to other people wait, too. */
const ANSWERED_WITHIN_MS = 2_000

const MEDIA = ['audio', 'video'] as const
const aborted = () => new MediaError('OPERATION_ABORTED', 'The subscription was given up.')
const notAnswered = () => new MediaError('TIMEOUT', 'The page of this user does not answer.')
const notSent = (media: MediaType) =>
  new MediaError('REMOTE_USER_IS_NOT_PUBLISHED', `This user does not send ${media}.`)

/** Who else is in the channel, and what this client subscribed to. */
export class ChannelPeople {
  readonly people: RemotePerson[] = []
  readonly #options: ReceivingOptions
  /**
   * What was asked for, whether or not a track has arrived. The wish for a person is built from
   * this set.
   */
  readonly #subscribed = new Map<RemotePerson, Set<MediaType>>()
  /**
   * Calls of `subscribe` that still wait. An entry leaves when it is settled, with or without an
   * error.
   */
  readonly #waiting = new Set<Subscription>()
  /**
   * People whose loss of media was told and whose return was not, so that start and end events
   * come in pairs.
   */
  readonly #broken = new Set<RemotePerson>()
  /** Their pages have not answered in time. No subscription waits for them until they do. */
  readonly #silent = new Set<RemotePerson>()

  constructor(options: ReceivingOptions) {
    this.#options = options
  }

  /** The channel as it is after joining it or coming back to it. */
  meet(members: readonly ChannelMember[]) {
    const stays = new Set(members.map((member) => member.stay))
    // `filter` makes a new list, so `onLeft` can take people out of `people` during the loop
    // without one being skipped.
    for (const { stay } of this.people.filter((person) => !stays.has(person.stay)))
      this.onLeft(stay, 'ServerTimeOut')
    for (const member of members) this.onMember(member)
    // After `cut` the links are gone but the subscriptions stand, so the wishes are told once more
    // to get new offers.
    for (const person of this.#subscribed.keys()) void this.#tellWish(person).catch(() => undefined)
  }

  onMember(member: ChannelMember) {
    let person = this.people.find(({ stay }) => stay === member.stay)
    if (!person) {
      person = new RemotePerson(member)
      this.people.push(person)
      this.#options.events.tell('user-joined', person)
    }
    // Kept before the new state is stored, since the steps below compare the two.
    const before = person.network.member
    person.network.member = member
    if (member.isLost && !before.isLost) this.#tellBroken(person)
    for (const media of MEDIA) this.#changeMedia(person, media, before[media], member[media])
    if (before.hasLowStream !== member.hasLowStream) void this.#tellWish(person).catch(() => undefined)
  }

  onLeft: MediaNews['left'] = (stay, reason) => {
    const place = this.people.findIndex((person) => person.stay === stay)
    const [person] = place < 0 ? [] : this.people.splice(place, 1)
    // An unknown `stay` is ignored, so being told twice that somebody left does no harm.
    if (!person) return
    this.#forget(person)
    this.#options.events.tell('user-left', person, reason)
  }

  /** Fails if the other page does not answer soon. The request stands: after the answer, the next call succeeds. */
  async subscribe(user: RemoteUser, media: MediaType): Promise<ReceivedSound | ReceivedPicture> {
    const person = this.#find(user.uid)
    if (!person.hasMedia(media)) throw notSent(media)
    const known = person.trackOf(media)
    if (known) return known
    const wasAsked = this.#subscribed.get(person)?.has(media) === true
    // This medium was asked for before and the page is still silent, so the call fails at once and
    // does not hold up the others again.
    if (wasAsked && this.#silent.has(person)) throw notAnswered()
    // The set is copied and extended: after audio, a call for video makes a wish for both.
    this.#subscribed.set(person, new Set(this.#subscribed.get(person)).add(media))
    const arrived = new Promise<void>((resolve, reject) => {
      const subscription: Subscription = {
        person,
        media,
        settle: (error) => {
          this.#waiting.delete(subscription)
          if (error) reject(error)
          else resolve()
        },
      }
      // Registered before the platform is told, so a track that arrives during that wait still
      // settles this call.
      this.#waiting.add(subscription)
    })
    // If this fails while the platform is still being told, the error is thrown below.
    arrived.catch(() => undefined)
    try {
      await this.#tellWish(person)
      // The person may have stopped sending during the wait, so the check from the beginning is
      // repeated.
      if (!person.hasMedia(media)) throw notSent(media)
    } catch (error) {
      // Takes the request back and settles the waiting entry too, which would otherwise stay in
      // the set.
      this.#end(person, media)
      throw error
    }
    // If a link is already open, its receiver can be used now. The track then settles the call
    // before even a timer of 0 ms runs, as promise callbacks come first.
    this.#useLink(person)
    const isAway = person.network.member.isLost || this.#silent.has(person)
    const patience = setTimeout(
      () => {
        this.#silent.add(person)
        // Only the waiting call fails here. The entry in `#subscribed` stays, so a link that opens
        // late still delivers the track.
        this.#settle(person, media, notAnswered())
      },
      isAway ? 0 : ANSWERED_WITHIN_MS,
    )
    await arrived.finally(() => clearTimeout(patience))
    const track = person.trackOf(media)
    // The track can have been dropped again between settling and this point.
    if (!track) throw aborted()
    return track
  }

  async unsubscribe(user: RemoteUser, media: readonly MediaType[] = MEDIA): Promise<void> {
    const person = this.#find(user.uid)
    // The emptied set stays in the map, so `#tellWish` still sends a wish, now without these
    // media.
    for (const one of media) this.#end(person, one)
    await this.#tellWish(person)
  }

  async setStreamType(uid: MediaUid, streamType: VideoStreamType): Promise<void> {
    const person = this.#find(uid)
    if (streamType === 1 && !person.network.member.hasLowStream)
      throw new MediaError('LOW_STREAM_NOT_SUPPORTED', 'This user sends one stream only.')
    person.network.streamType = streamType
    // Without a subscription there is no wish to update; the choice stays with the person.
    if (this.#subscribed.has(person)) await this.#tellWish(person)
  }

  take(from: string, step: Handshake) {
    const person = this.people.find(({ stay }) => stay === from)
    if (!person) return
    // An offer starts a new link and replaces the old one. Other steps count only if they name the
    // current link, so late ones from a replaced link are dropped.
    if (step.description?.type === 'offer') this.#openLink(person, step.link)
    const { link } = person.network
    if (link?.id === step.link) link.take(step)
  }

  /** The connection to the platform is lost, and the media with it. Subscriptions stand. */
  cut() {
    for (const person of this.people) {
      person.network.link?.close()
      person.network.link = null
    }
    // The old links can no longer report a return. With `#silent` emptied, people get the full
    // waiting time again after the reconnection.
    this.#broken.clear()
    this.#silent.clear()
  }

  close() {
    // `splice(0)` empties the shared array in place and returns its former content for the loop.
    // No `user-left` is told here.
    for (const person of this.people.splice(0)) this.#forget(person)
  }

  #find(uid: MediaUid): RemotePerson {
    const person = this.people.find((other) => isSameUid(other.uid, uid))
    if (!person) throw new MediaError('INVALID_REMOTE_USER', 'This user is not in the channel.')
    return person
  }

  #tellWish(person: RemotePerson): Promise<void> {
    const media = this.#subscribed.get(person)
    return media ? this.#options.tellWish(person.stay, person.wishFor(media)) : Promise.resolve()
  }

  #changeMedia(person: RemotePerson, media: MediaType, before: SendState, now: SendState) {
    if (before === now) return
    const { events } = this.#options
    const info = infoFor(media, before, now)
    if (info) events.tell('user-info-updated', person.uid, info)
    const isSent = now === 'on'
    // Only a change to or from `on` counts as publishing. Audio going from `on` to `muted` tells
    // `mute-audio`, ends the subscription and tells `user-unpublished`; from `muted` to `disabled`
    // only the information is told.
    if (isSent === person.hasMedia(media)) return
    if (media === 'audio') person.hasAudio = isSent
    else person.hasVideo = isSent
    if (!isSent) this.#end(person, media)
    // Told after the flag is set, so a listener can subscribe from within the event.
    events.tell(isSent ? 'user-published' : 'user-unpublished', person, media)
  }

  #end(person: RemotePerson, media: MediaType) {
    this.#subscribed.get(person)?.delete(media)
    person.dropTrack(media)
    this.#settle(person, media, aborted())
  }

  #settle(person: RemotePerson, media: MediaType, error?: MediaError) {
    // `settle` removes the entry during the loop, which a JavaScript `Set` allows.
    for (const waiting of this.#waiting)
      if (waiting.person === person && waiting.media === media) waiting.settle(error)
  }

  #forget(person: RemotePerson) {
    for (const media of MEDIA) this.#end(person, media)
    this.#subscribed.delete(person)
    this.#broken.delete(person)
    this.#silent.delete(person)
    person.close()
  }

  #openLink(person: RemotePerson, id: string) {
    person.network.link?.close()
    const link: IncomingLink = new IncomingLink({
      id,
      send: (step) => this.#options.handshake(person.stay, step),
      onOpen: () => this.#useLink(person),
      onState: (state) => {
        // A replaced link may still report states; they no longer concern this person.
        if (person.network.link !== link) return
        // `delete` is true only if a break was noted, so the end is never told without a start.
        if (state === 'connected' && this.#broken.delete(person))
          this.#options.events.tell('media-reconnect-end', person.uid)
        if (state === 'disconnected' || state === 'failed') this.#tellBroken(person)
      },
    })
    person.network.link = link
  }

  #tellBroken(person: RemotePerson) {
    // Both the platform's news and the link can report the same break; only the first report is
    // told.
    if (this.#broken.has(person) || !person.network.link) return
    this.#broken.add(person)
    this.#options.events.tell('media-reconnect-start', person.uid)
  }

  /** Each subscription gets its own track, so that stopping one does not break a later one. */
  #useLink(person: RemotePerson) {
    const { link, sources } = person.network
    if (!link?.isOpen) return
    this.#silent.delete(person)
    for (const media of this.#subscribed.get(person) ?? []) {
      const receiver = link.receiver(media)
      // `sources` names the link that a medium was last taken from. The same link is not used
      // twice for it, while a new link passes and supplies a new receiver.
      if (!receiver || sources[media] === link) continue
      sources[media] = link
      this.#giveTrack(person, media, receiver)
      this.#settle(person, media)
    }
  }

  #giveTrack(person: RemotePerson, media: MediaType, receiver: RTCRtpReceiver) {
    const track = receiver.track.clone()
    const known = person.trackOf(media)
    // After a reconnection the existing track object gets the new media, so whoever holds it need
    // not subscribe again.
    if (known) return known.useTrack(track)
    if (media === 'audio') {
      person.audioTrack = new ReceivedSound(person.uid, track, this.#options.onAutoplayFailed)
      return
    }
    const picture = new ReceivedPicture(person.uid, track)
    person.videoTrack = picture
    // The middle function tells whether this picture is still the person's current one.
    watchFirstFrame(
      receiver,
      () => person.videoTrack === picture,
      () => picture.tellFirstFrame(),
    )
  }
}

/**
 * Names the change for the application; the order of the checks decides. Video from `muted` to
 * `on` gives `unmute-video`, from `disabled` to `on` gives `enable-local-video`. Null means that
 * there is nothing to tell.
 */
function infoFor(media: MediaType, before: SendState, now: SendState): UserInfoUpdate | null {
  if (now === 'muted') return `mute-${media}`
  if (before === 'muted' && now === 'on') return `unmute-${media}`
  // Disabled audio is told as muted, whereas disabled video has a name of its own.
  if (media === 'audio' && now === 'disabled') return 'mute-audio'
  if (media === 'audio') return before === 'disabled' ? 'unmute-audio' : null
  if (now === 'disabled') return 'disable-local-video'
  return before === 'disabled' ? 'enable-local-video' : null
}
