import { text } from '@/lib/language/text'
import { Refusal } from '../../../ground/refusal'
import { liveOf } from '../../../live/live'
import { issueMediaToken } from '../../../live/media/tokens'
import { sealRecorderPass } from '../../../live/people/joinAsRecorder'
import type { LiveRoom } from '../../../live/rooms/liveRoom'
import type { Platform } from '../../../platform'
import { Capture } from './Capture'
import { findBrowser, NO_BROWSER_MESSAGE } from './findBrowser'

/** In the band of services. The next capture of a room may join before the last one has left. */
const FIRST_RECORDER_UID = 990_100_000
const RECORDER_UIDS = 100_000
/** The recorder cannot renew its token. */
const TOKEN_LIFE_MS = 48 * 3_600_000
/** Each takes a processor and half a gigabyte. */
const MAX_CAPTURES = 4

/**
 * Why an account can't have another room captured, or null. `holders` are the owners of captured
 * rooms, `meeting` those of all rooms with people.
 * An account with half of the captures must leave the last free one to others, unless nobody else
 * is meeting.
 */
export function findObstacle(
  ownerId: string,
  holders: readonly string[],
  meeting: readonly string[],
): string | null {
  const free = MAX_CAPTURES - holders.length
  if (free <= 0) return text('This server already records or streams as many rooms as it can.')
  const isWanted = meeting.some((other) => other !== ownerId && !holders.includes(other))
  const hasHalf = holders.filter((holder) => holder === ownerId).length >= MAX_CAPTURES / 2
  return free === 1 && hasHalf && isWanted
    ? text(
        'You already record or stream several rooms. The last place on this server is kept for other hosts who are in a meeting now.',
      )
    : null
}

/** The program that captures rooms. Throws a refusal that says what to install if there is none. */
export function needBrowser(): string {
  const program = findBrowser()
  if (program) return program
  throw new Refusal(503, NO_BROWSER_MESSAGE, { code: 'CAPTURE_BROWSER_MISSING' })
}

/** The browsers that capture rooms: one for a room, shared by its recording and its stream. */
class Captures {
  readonly #platform: Platform
  readonly #running = new Map<string, { ownerId: string; capture: Capture }>()
  readonly #closing = new Set<Promise<void>>()
  #count = 0

  constructor(platform: Platform) {
    this.#platform = platform
  }

  find = (roomId: string): Capture | undefined => this.#running.get(roomId)?.capture

  /** The room's capture, which is started if necessary. Callers must listen to it at once. */
  open(room: LiveRoom, { mutesNotificationSounds = true } = {}): Capture {
    const running = this.find(room.id)
    if (running) return running
    const { rooms } = liveOf(this.#platform)
    const meeting = rooms.all().flatMap(({ state, ownerId }) => (state ? [ownerId] : []))
    const holders = [...this.#running.values()].map(({ ownerId }) => ownerId)
    const obstacle = findObstacle(room.ownerId, holders, meeting)
    if (obstacle) throw new Refusal(503, obstacle, { code: 'CAPTURE_CAPACITY' })
    const page = { program: needBrowser(), address: this.#addressFor(room, mutesNotificationSounds) }
    const capture = new Capture(page, (closed) => {
      this.#running.delete(room.id)
      this.#closing.add(closed)
      void closed.then(() => this.#closing.delete(closed))
    })
    this.#running.set(room.id, { ownerId: room.ownerId, capture })
    return capture
  }

  /** Settles when no browser is left. */
  async closeAll(): Promise<void> {
    for (const { capture } of this.#running.values()) capture.end()
    await Promise.all(this.#closing)
  }

  #addressFor(room: LiveRoom, mutesNotificationSounds: boolean): string {
    const uid = FIRST_RECORDER_UID + (this.#count++ % RECORDER_UIDS)
    const { token, appId } = issueMediaToken(this.#platform, {
      channel: room.key,
      uid,
      holder: { is: 'recorder', roomId: room.id, sittingId: room.sittingId },
      role: 'audience',
      lifeMs: TOKEN_LIFE_MS,
    })
    const query = new URLSearchParams({
      room: room.key,
      recorder: 'true',
      recorderUid: String(uid),
      recorderToken: token,
      recorderChannel: room.key,
      recorderAppId: appId,
      recorderReady: sealRecorderPass(this.#platform, room),
      recorderMute: String(mutesNotificationSounds),
    })
    return `${this.#platform.origin}/Studio?${query}`
  }
}

const captures = new WeakMap<Platform, Captures>()

/** The capturing browsers of a platform. */
export function capturesOf(platform: Platform): Captures {
  const known = captures.get(platform) ?? new Captures(platform)
  captures.set(platform, known)
  return known
}
