import { wait } from '@/lib/async/wait'
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import {
  publishQueued,
  UNPUBLISH_RESULT,
  unpublishQueued,
  waitForSdkQueueIdle,
} from '@/realtime/engine/queue/publishQueue'
import type { ConnectionState, MediaClient } from '@/realtime/media/MediaClient'
import {
  errorMessageOf,
  hasErrorName,
  isAlreadyPublishedError,
  isSameTypePublishConflict,
  MediaError,
} from '@/realtime/media/mediaErrors'
import type { LocalTrack } from '@/realtime/media/tracks'
import { isMobileCameraPolicyError } from '../camera/cameraMarks'
import { logMediaTrace } from '../surfaces/mediaTrace'
import { clearStaleTracks } from './clearStaleTracks'
import { preparePhoneCamera } from './preparePhoneCamera'

const CONNECTION_WAIT_MS = 8_000
const CONNECTION_POLL_MS = 100
const PUBLISH_CALL_TIMEOUT_MS = 15_000
const BUSY_CODE = 'AGORA_PUBLISH_SDK_BUSY'

export interface PublishOptions {
  /** Names the occasion in logs. */
  label?: string
  attempts?: number
  /** Tracks that the client may list although they are not sent. Shared with the caller and changed in place. */
  suspectSet?: Set<LocalTrack>
  /** A track that is no longer wanted is dropped without an error. */
  isStillWanted?: (track: LocalTrack) => boolean
  /** Tracks that the session relies on; they are never evicted to make room. */
  isAuthoritativeTrack?: (track: LocalTrack) => boolean
  /** Without these the whole publish fails. */
  required?: LocalTrack | readonly LocalTrack[]
  onTrackConfirmed?: (track: LocalTrack) => void
}

/** The media network is still cleaning up; the same publish may well succeed later. */
export const isPublishBusyError = (error: unknown): boolean => hasErrorName(error, [BUSY_CODE])

/** What one step says about the rest: go on, start the next attempt, or give up because the network is busy. */
type Next = 'go-on' | 'retry' | 'busy'

/** One call of `publishWithConfirmation`. */
class Publication {
  readonly #client: MediaClient
  readonly #tracks: readonly LocalTrack[]
  readonly #options: PublishOptions
  readonly #suspects: Set<LocalTrack>
  readonly #label: string
  readonly #confirmed = new Set<LocalTrack>()
  readonly #abandoned = new Set<LocalTrack>()
  readonly #deadline = Date.now() + CONNECTION_WAIT_MS
  /** The connection was interrupted during the publish, so its result is not trusted. */
  #hasWavered = false
  #isDisconnected = false
  #lastError: unknown

  constructor(client: MediaClient, tracks: readonly LocalTrack[], options: PublishOptions) {
    this.#client = client
    this.#tracks = tracks
    this.#options = options
    this.#suspects = options.suspectSet ?? new Set()
    this.#label = options.label ?? 'publish'
  }

  async run(attempts: number): Promise<void> {
    let next: Next = 'retry'
    this.#client.on('connection-state-change', this.#onConnectionState)
    try {
      for (let attempt = 1; attempt <= attempts; attempt++) {
        next = await this.#attempt()
        const pending = this.#pending().length
        if (pending === 0 && attempt > 1)
          logMediaTrace('agora-publish-recovered', { label: this.#label, attempt })
        if (pending === 0 || next === 'busy' || this.#isDisconnected) break
        logMediaTrace('agora-publish-retry', { label: this.#label, attempt, pending, error: this.#lastError })
        if (attempt < attempts) await wait(Math.min(300 * attempt, 1_500))
      }
    } finally {
      this.#client.off('connection-state-change', this.#onConnectionState)
    }
    this.#conclude(next === 'busy', attempts)
  }

  async #attempt(): Promise<Next> {
    if (!(await waitForSdkQueueIdle(this.#client))) return 'busy'
    while (!this.#isConnected && !this.#isDisconnected && Date.now() < this.#deadline) {
      if (this.#pending().length === 0) return 'go-on'
      await wait(CONNECTION_POLL_MS)
    }
    if (!this.#isConnected || this.#isDisconnected) {
      this.#lastError = new Error(`connection ${this.#client.connectionState} (not CONNECTED)`)
      return 'retry'
    }
    for (const track of this.#pending()) {
      this.#hasWavered = false
      const next = await this.#publish(track).catch((error: unknown) => this.#handleFailure(track, error))
      if (next !== 'go-on') return next
    }
    return 'go-on'
  }

  async #publish(track: LocalTrack): Promise<Next> {
    if (this.#isListed(track) && this.#suspects.has(track) && (await this.#takeBack(track)) === 'busy')
      return 'busy'
    if (!this.#isListed(track)) await preparePhoneCamera(this.#client, track)
    const isStillEligible = () => this.#isConnected && this.#isWanted(track) && !this.#isListed(track)
    const call = await withDeadline(
      publishQueued(this.#client, track, { isStillEligible }),
      PUBLISH_CALL_TIMEOUT_MS,
    )
    if (call === TIMED_OUT) {
      this.#suspects.add(track)
      return 'busy'
    }
    if (!this.#isWanted(track)) return call.skipped ? 'go-on' : this.#takeBack(track)
    // The queue also skips a track when its wait times out, and then nothing was published.
    if (call.skipped && (!this.#isListed(track) || this.#suspects.has(track))) return 'retry'
    if (this.#isSteady) return this.#confirm(track)
    return (await this.#takeBack(track)) === 'busy' ? 'busy' : 'retry'
  }

  async #handleFailure(track: LocalTrack, error: unknown): Promise<Next> {
    this.#lastError = error
    if (this.#isSteady && isAlreadyPublishedError(error) && !this.#suspects.has(track))
      return this.#confirm(track)
    if (this.#isSteady && isSameTypePublishConflict(error)) {
      const outcome = await clearStaleTracks(this.#client, track, {
        label: this.#label,
        suspects: this.#suspects,
        isInUse: (other) => this.#isInUse(other),
      })
      if (outcome !== 'nothing-stale') return outcome === 'busy' ? 'busy' : 'retry'
      this.#suspects.add(track)
      return 'go-on'
    }
    if ((await this.#takeBack(track)) === 'busy') return 'busy'
    return this.#isSteady ? 'go-on' : 'retry'
  }

  async #takeBack(track: LocalTrack): Promise<Next> {
    if (!this.#abandoned.has(track)) this.#suspects.add(track)
    return (await unpublishQueued(this.#client, track)) === UNPUBLISH_RESULT.COMPLETED ? 'go-on' : 'busy'
  }

  #confirm(track: LocalTrack): Next {
    this.#confirmed.add(track)
    this.#suspects.delete(track)
    this.#options.onTrackConfirmed?.(track)
    return 'go-on'
  }

  #conclude(isBusy: boolean, attempts: number) {
    const pending = this.#pending()
    if (pending.length === 0) return
    const error = this.#lastError
    const subject = `[Agora] publish (${this.#label})`
    if (isMobileCameraPolicyError(error)) throw error
    if (pending.length === this.#tracks.length) {
      const reason = errorMessageOf(error) || 'operation pending'
      if (isBusy)
        throw new MediaError(BUSY_CODE, `${subject} is waiting for SDK cleanup: ${reason}`, { cause: error })
      throw error ?? new Error(`${subject} could not be confirmed after ${attempts} attempts`)
    }
    if ([this.#options.required ?? []].flat().some((track) => pending.includes(track))) {
      throw error ?? new Error(`${subject} required track(s) not confirmed after ${attempts} attempts`)
    }
    const wanted = this.#tracks.length - this.#abandoned.size
    logger.warn(
      `${subject} partially confirmed ${this.#confirmed.size}/${wanted}; remainder left for reconcile`,
    )
  }

  #pending(): LocalTrack[] {
    return this.#tracks.filter((track) => !this.#confirmed.has(track) && this.#isWanted(track))
  }

  /** Once a track was unwanted, it stays unwanted. */
  #isWanted(track: LocalTrack): boolean {
    if (this.#options.isStillWanted?.(track) === false) this.#abandoned.add(track)
    return !this.#abandoned.has(track)
  }

  #isInUse(track: LocalTrack): boolean {
    const isOurs = this.#tracks.includes(track) && !this.#abandoned.has(track)
    return isOurs || this.#options.isAuthoritativeTrack?.(track) === true
  }

  #isListed(track: LocalTrack): boolean {
    return this.#client.localTracks.includes(track)
  }

  get #isConnected(): boolean {
    return this.#client.connectionState === 'CONNECTED'
  }

  get #isSteady(): boolean {
    return this.#isConnected && !this.#hasWavered
  }

  readonly #onConnectionState = (state: ConnectionState) => {
    if (state !== 'CONNECTED') this.#hasWavered = true
    if (state === 'DISCONNECTED') this.#isDisconnected = true
  }
}

/**
 * Every track is published through this function. It retries, removes stale tracks that are in the
 * way, and fails when nothing (or no required track) could be confirmed. The engine's next
 * reconcile publishes the others.
 */
export async function publishWithConfirmation(
  client: MediaClient | null | undefined,
  given: LocalTrack | readonly (LocalTrack | null | undefined)[],
  options: PublishOptions = {},
): Promise<void> {
  const tracks = [given].flat().filter((track) => !!track)
  if (client && tracks.length > 0) await new Publication(client, tracks, options).run(options.attempts ?? 4)
}
