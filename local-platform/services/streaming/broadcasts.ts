import { createSignal } from '@/lib/live/Live'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { Refusal } from '../../ground/refusal'
import { noSeat } from '../../live/audience/seats'
import type { PersonAtDoor } from '../../live/doors/describeEntrant'
import { stillRunsRoom } from '../../live/doors/identifyAsker'
import { isOfFormerOwner } from '../../live/doors/isGrantGood'
import { liveOf } from '../../live/live'
import { presentStandingOf } from '../../live/people/standingOfAccount'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { isOnAir } from '../../live/session/kinds'
import { setLiveStreaming } from '../../live/session/tellSession'
import type { Platform } from '../../platform'
import { capturesOf } from '../recorder/capture/captures'
import { HlsStream, MASTER_PLAYLIST } from './HlsStream'

/** After a capture has failed, the next listener does not start another at once. */
const REST_AFTER_FAILURE_MS = 30_000

/** A room's own stream. Its browser only starts when somebody wants to watch. */
interface Broadcast {
  id: string
  room: LiveRoom
  /** The people who started it, by the id in their address. */
  hosts: Map<string, PersonAtDoor>
  startedAt: number
  /** The start of the webinar that it carries, which ends it too. */
  webinarLaunchedAt: number | null
  /** Since when an audience may see the captured picture. Null during a rehearsal. */
  onAirSince: number | null
  feed: { stream: HlsStream; settled: Promise<void>; end: () => void } | null
  failedAt: number
}

/** The sealed content of an address. Players send nothing else, so only this tells them apart. */
interface Ticket {
  broadcastId: string
  /** The attendee or host to whom it was given. */
  watcherId: string
}

const TICKET = 'broadcast'

/**
 * The limit for ten seconds: what three players need, because a restarted player requests
 * everything again.
 */
const REQUESTS_OF_A_SEAT = 80

/**
 * Whether somebody is in the room's list of people, with any of their pages. Nobody may watch a
 * meeting without being seen.
 */
export const isThere = (
  { participants }: LiveRoom,
  { participantId, accountUserId }: Pick<PersonAtDoor, 'participantId' | 'accountUserId'>,
): boolean =>
  [...participants.values()].some(
    ({ person }) =>
      person.participantId === participantId ||
      (accountUserId !== null && person.accountUserId === accountUserId),
  )

/** The HLS streams of rooms. */
class Broadcasts {
  /** A room's playback address has appeared or gone. */
  readonly changed = createSignal<[LiveRoom]>()
  readonly #platform: Platform
  readonly #byRoom = new Map<string, Broadcast>()
  readonly #requests: RateLimit

  constructor(platform: Platform) {
    this.#platform = platform
    this.#requests = new RateLimit(platform.clock.now, { allowed: REQUESTS_OF_A_SEAT, windowMs: 10_000 })
    platform.events.on('room.ended', ({ data }) => this.stop(String(data.roomId)))
    platform.events.on('room.event-changed', ({ data }) => this.#followWebinar(String(data.roomId)))
    // Players also get the last seconds before they start, so a stream restarts for the next guest.
    liveOf(platform).nextTalkBegins.subscribe(({ id }) => {
      const broadcast = this.#byRoom.get(id)
      if (broadcast) this.#beginAnew(broadcast)
    })
    platform.events.on('platform.reset', () => this.#byRoom.forEach(({ room }) => this.stop(room.id)))
  }

  /** Where the room's stream plays for an attendee, while they have their seat; null until it has its first segments. */
  playbackUrlOf(room: LiveRoom, watcherId: string): string | null {
    const broadcast = this.#byRoom.get(room.id)
    return broadcast?.feed?.stream.isPlayable ? this.addressOf(broadcast, watcherId) : null
  }

  /**
   * Starts the stream because somebody wants to watch. If that isn't possible, the address stays
   * null.
   */
  ask(room: LiveRoom): void {
    if (room.state && !this.#platform.faults.switched('broadcast.withheld')) void this.feed(this.open(room))
  }

  /** Always the same for one viewer, because a player restarts when it gets a new address. */
  addressOf({ id: broadcastId }: Broadcast, watcherId: string): string {
    const { origin, seals } = this.#platform
    const ticket = seals.seal(TICKET, { broadcastId, watcherId } satisfies Ticket)
    return `${origin}/api/webinar-stream/${ticket}/${MASTER_PLAYLIST}`
  }

  /** The broadcast that a ticket opens now. */
  needByTicket(sent: string): Broadcast {
    const ticket = this.#platform.seals.open<Ticket>(TICKET, sent)
    const broadcast = [...this.#byRoom.values()].find(({ id }) => id === ticket?.broadcastId)
    if (!ticket || !broadcast) throw new Refusal(410, 'This stream has ended.')
    // Answers that there is no seat, not that the stream has ended. A player with a lost connection
    // then tries again, and its page takes the seat back.
    if (!this.#isInside(broadcast, ticket.watcherId)) throw noSeat()
    return broadcast
  }

  /**
   * The same for a player's request, which is also limited: an attendee's address must not serve
   * everybody who gets it. Hosts may share theirs.
   */
  needForPlayer(sent: string): Broadcast {
    const broadcast = this.needByTicket(sent)
    const { watcherId = '' } = this.#platform.seals.open<Ticket>(TICKET, sent) ?? {}
    const host = broadcast.hosts.get(watcherId)
    if (!host) countTry(this.#requests, watcherId)
    else if (host.standing === null) this.#showLive(broadcast)
    return broadcast
  }

  /**
   * Shows that the room is live, whatever the page of its streamer says. Whoever has a host's address watches unseen,
   * and a guest who was made co-host could pass theirs on secretly.
   */
  #showLive({ room }: Broadcast) {
    const { state } = room
    if (!state || isOnAir(state)) return
    setLiveStreaming(this.#platform, room, state, true)
    room.changed()
  }

  #isInside({ room, hosts }: Broadcast, watcherId: string): boolean {
    const host = hosts.get(watcherId)
    return room.audience.isPresent(watcherId) || (host !== undefined && this.#isStillHost(room, host))
  }

  /** Checks current rights, so that a changed password or leaving the team also ends watching. */
  #isStillHost(room: LiveRoom, { standing: before, ...host }: PersonAtDoor): boolean {
    const live = liveOf(this.#platform)
    const standing = before && host.accountUserId ? presentStandingOf(live, room, host.accountUserId) : null
    return (
      isThere(room, host) &&
      !isOfFormerOwner(live, room, host) &&
      stillRunsRoom(live, room, { ...host, standing })
    )
  }

  /** The room's broadcast, which is started if there is none. */
  open(room: LiveRoom): Broadcast {
    const broadcast = this.#byRoom.get(room.id) ?? {
      id: this.#platform.records.nextId(),
      room,
      hosts: new Map(),
      startedAt: this.#platform.clock.now(),
      webinarLaunchedAt: room.state?.webinarLaunchedAt ?? null,
      onAirSince: onAirSinceOf(room),
      feed: null,
      failedAt: -Infinity,
    }
    this.#byRoom.set(room.id, broadcast)
    return broadcast
  }

  /** Has the room captured for the broadcast; settles when it plays, or has failed. */
  async feed(broadcast: Broadcast): Promise<void> {
    const isResting = this.#platform.clock.now() - broadcast.failedAt < REST_AFTER_FAILURE_MS
    try {
      if (!isResting) broadcast.feed ??= this.#startFeed(broadcast)
    } catch (error) {
      this.#fail(broadcast, error)
    }
    await broadcast.feed?.settled
  }

  /**
   * Whether a meeting's stream was started by guests alone, who were made co-host and have gone: its addresses play for
   * nobody now. A show has an audience, and goes on.
   */
  isLeftBehind(room: LiveRoom): boolean {
    const { id, state } = room
    if (state?.sessionType !== 'meeting' || !state.hasOwnStream) return false
    const hosts = [...(this.#byRoom.get(id)?.hosts.values() ?? [])]
    return !hosts.some((host) => host.standing !== null || isThere(room, host))
  }

  stop(roomId: string): void {
    const broadcast = this.#byRoom.get(roomId)
    this.#byRoom.delete(roomId)
    if (broadcast) this.#endFeed(broadcast)
  }

  #startFeed(broadcast: Broadcast): Broadcast['feed'] {
    const capture = capturesOf(this.#platform).open(broadcast.room)
    let settle = () => {}
    const settled = new Promise<void>((resolve) => (settle = resolve))
    const stream = new HlsStream({
      onPlayable: () => {
        settle()
        this.changed.emit(broadcast.room)
      },
      onFailure: (error) => broadcast.feed?.stream === stream && this.#fail(broadcast, error),
    })
    const stopListening = capture.listen({
      onPacket: (packet, format) => stream.add(packet, format),
      onLost: () => this.#fail(broadcast, 'Its capture was lost.'),
    })
    const end = () => {
      stopListening()
      settle()
    }
    return { stream, settled, end }
  }

  #fail(broadcast: Broadcast, error: unknown) {
    console.error('A room cannot be streamed:', String(error))
    broadcast.failedAt = this.#platform.clock.now()
    this.#endFeed(broadcast)
  }

  #endFeed(broadcast: Broadcast) {
    const { feed, room } = broadcast
    broadcast.feed = null
    feed?.end()
    if (feed?.stream.isPlayable) this.changed.emit(room)
  }

  #followWebinar(roomId: string) {
    const broadcast = this.#byRoom.get(roomId)
    if (!broadcast) return
    const launchedAt = broadcast.room.state?.webinarLaunchedAt ?? null
    if (broadcast.webinarLaunchedAt !== null && launchedAt === null) this.stop(roomId)
    broadcast.webinarLaunchedAt = launchedAt
    const onAirSince = onAirSinceOf(broadcast.room)
    if (onAirSince === null || onAirSince === broadcast.onAirSince) return
    broadcast.onAirSince = onAirSince
    this.#beginAnew(broadcast)
  }

  /**
   * Starts a new stream, because players begin with the latest seconds. Before the broadcast, these
   * show the hosts among themselves.
   */
  #beginAnew(broadcast: Broadcast) {
    const { feed, room } = broadcast
    if (!feed) return
    broadcast.feed = null
    void this.feed(broadcast)
    // Ended after the new one has started, so that the browser continues.
    feed.end()
    this.changed.emit(room)
  }
}

const onAirSinceOf = ({ state }: LiveRoom) => state?.webinarLaunchedAt ?? state?.onAirSince ?? null

const broadcasts = new WeakMap<Platform, Broadcasts>()

/** The streams of a platform's rooms. */
export function broadcastsOf(platform: Platform): Broadcasts {
  const known = broadcasts.get(platform) ?? new Broadcasts(platform)
  broadcasts.set(platform, known)
  return known
}
