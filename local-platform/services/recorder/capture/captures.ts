import { Refusal } from '../../../ground/refusal'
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
const MOST_CAPTURES = 4

/** The program that captures rooms; refuses with what to install where there is none. */
export function needBrowser(): string {
  const program = findBrowser()
  if (program) return program
  throw new Refusal(503, NO_BROWSER_MESSAGE, { code: 'CAPTURE_BROWSER_MISSING' })
}

/** The browsers that capture rooms: one for a room, shared by its recording and its stream. */
class Captures {
  readonly #platform: Platform
  readonly #running = new Map<string, Capture>()
  readonly #closing = new Set<Promise<void>>()
  #count = 0

  constructor(platform: Platform) {
    this.#platform = platform
  }

  find = (roomId: string): Capture | undefined => this.#running.get(roomId)

  /** The room's capture, started if none runs. Whoever asks listens to it at once. */
  open(room: LiveRoom, { mutesNotificationSounds = true } = {}): Capture {
    const running = this.find(room.id)
    if (running) return running
    if (this.#running.size >= MOST_CAPTURES) {
      throw new Refusal(503, 'This server already records or streams as many rooms as it can.', {
        code: 'CAPTURE_CAPACITY',
      })
    }
    const page = { program: needBrowser(), address: this.#addressFor(room, mutesNotificationSounds) }
    const capture = new Capture(page, (closed) => {
      this.#running.delete(room.id)
      this.#closing.add(closed)
      void closed.then(() => this.#closing.delete(closed))
    })
    this.#running.set(room.id, capture)
    return capture
  }

  /** Settles when no browser is left. */
  async closeAll(): Promise<void> {
    for (const capture of this.#running.values()) capture.end()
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
