import { createReadStream } from 'node:fs'
import { mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from '@/lib/language/text'
import { BadFile } from '../../../ground/apart/BadFile'
import { runApart } from '../../../ground/apart/runApart'
import { removeFile } from '../../../partners/ledger/systemAlerts'
import type { Platform } from '../../../platform'
import { RECORDINGS } from '../../recordings/recordingRecords'
import { type Clip, CLIPS, lengthOf, type StoredClip } from '../clipRecords'
import type { cutMedia } from './cutMedia'

const CUT_JOB = { module: new URL('cutMedia.ts', import.meta.url), name: 'cutMedia', timeLimitMs: 120_000 }

export const RECORDING_IS_GONE = text(
  'The recording of this clip has been deleted, so it cannot be cut again.',
)
const CUT_FAILED = text('The clip could not be cut from its recording.')
const CUT_ANEW_FAILED = text(
  'The clip could not be cut again from its recording. It keeps its earlier video.',
)

/** The reason of the failure, such as a busy machine, may be gone after a minute. */
const RETRY_AFTER_MS = 60_000
const MAX_TRIES = 5

type Outcome = Pick<Clip, 'status' | 'fileKey' | 'errorMessage'>

/** Deletes a clip's file, if it has one. */
export function removeClipFile(platform: Platform, { fileKey }: Pick<Clip, 'fileKey'>): void {
  const file = fileKey && platform.files.find(fileKey)
  if (file) removeFile(platform, file)
}

/**
 * Cuts the pending clips, oldest first. One at a time for each account, so that a dozen drafts leave
 * room for other people's clips, and for other work on files.
 */
export class ClipCutter {
  readonly #platform: Platform
  readonly #failures = new Map<string, number>()
  /** The accounts whose clips are being cut. */
  readonly #accounts = new Set<string | null>()
  #isClosed = false

  constructor(platform: Platform) {
    this.#platform = platform
  }

  get #clips() {
    return this.#platform.records.of(CLIPS)
  }

  /** Continues the cut that a restart has interrupted, and all waiting ones. */
  resume(): void {
    for (const { id } of this.#clips.list({ status: 'processing' }))
      this.#clips.update(id, { status: 'pending' })
    for (const clip of this.#clips.list({ status: 'pending' })) this.wake(clip)
  }

  /** A clip of this account has become pending. */
  wake({ ownerId }: Pick<StoredClip, 'ownerId'>): void {
    // Later, because the clip is only stored when its request has been handled.
    Promise.resolve()
      .then(() => this.#cutPending(ownerId))
      .catch((error) => console.error('Clips could not be cut:', error))
  }

  close(): void {
    this.#isClosed = true
  }

  async #cutPending(ownerId: string | null) {
    if (this.#accounts.has(ownerId)) return
    this.#accounts.add(ownerId)
    try {
      while (!this.#isClosed) {
        const clip = this.#clips.find({ ownerId, status: 'pending' })
        if (!clip) return
        await this.#cutNext(clip)
      }
    } finally {
      this.#accounts.delete(ownerId)
    }
  }

  async #cutNext(clip: StoredClip) {
    this.#clips.update(clip.id, { status: 'processing' })
    await this.#cut(clip).catch((error: unknown) => {
      if (this.#isClosed) return
      console.warn(`Clip ${clip.id} could not be cut:`, String(error))
      const isLastTry = error instanceof BadFile || this.#countFailure(clip) === MAX_TRIES
      const errorMessage = clip.fileKey ? CUT_ANEW_FAILED : CUT_FAILED
      if (isLastTry) this.#finish(clip, { status: 'failed', errorMessage })
      else this.#tryLater(clip)
    })
  }

  /** The outcome of an earlier cut, or for a deleted clip, is thrown away. */
  #finish({ id, version }: StoredClip, outcome: Outcome) {
    const clip = this.#clips.get(id)
    if (clip?.version !== version) return removeClipFile(this.#platform, outcome)
    this.#clips.update(id, outcome)
    if (outcome.fileKey) removeClipFile(this.#platform, clip)
  }

  #countFailure({ id, version }: StoredClip): number {
    const name = `${id} ${version}`
    const failures = (this.#failures.get(name) ?? 0) + 1
    this.#failures.set(name, failures)
    return failures
  }

  /** Until then the clip counts as being cut. After a restart it is cut at once. */
  #tryLater({ id, version }: StoredClip) {
    this.#platform.clock.after(RETRY_AFTER_MS, () => {
      if (!this.#clips.find({ id, version, status: 'processing' })) return
      this.wake(this.#clips.update(id, { status: 'pending' }))
    })
  }

  async #cut(clip: StoredClip) {
    const { records, files } = this.#platform
    const { recordingId, startTimeSeconds, endTimeSeconds, ownerId } = clip
    const source = records.of(RECORDINGS).get(recordingId)?.file
    if (!source) return this.#finish(clip, { status: 'failed', errorMessage: RECORDING_IS_GONE })
    files.needSpace((source.size * lengthOf(clip)) / source.duration)
    const folder = await mkdtemp(join(tmpdir(), 'halvo-clip-'))
    try {
      const path = join(folder, 'clip.mp4')
      await runApart<typeof cutMedia>(
        { ...CUT_JOB, account: ownerId },
        files.pathOf(source),
        path,
        startTimeSeconds,
        endTimeSeconds,
      )
      files.needSpace((await stat(path)).size)
      await files.save('clip.mp4', createReadStream(path), ownerId, { isGuarded: true }, ({ key }) =>
        this.#finish(clip, { status: 'ready', fileKey: key }),
      )
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }
}
