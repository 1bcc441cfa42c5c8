import { recordOf } from '@protocol/fields'
import type { ShareAnswer } from '@protocol/room/events'
import { logger } from '@/lib/logging/logger'
import type { ScreenShareType } from '@/lib/platform/desktopScreenShare'
import { stopTracks } from '@/realtime/local-media/devices/enumerateDevices'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { Studio } from '../../state/Studio'
import type { ShareRejection } from './shareNotices'

const PUBLISH_FAILED = 'Agora screen share publish failed:'

export type GoLiveOutcome =
  | { at: 'live' | 'ended' | 'not-published' }
  | { at: 'rejected'; rejection: ShareRejection }

/** One capture on its way into the room: the slot is reserved, the capture is published, the room confirms. */
export class RoomShare {
  readonly type: ScreenShareType
  readonly capture: MediaStream
  readonly #studio: Studio
  readonly #life = new AbortController()
  #grant: Partial<ShareAnswer> | null = null

  constructor(studio: Studio, type: ScreenShareType, capture: MediaStream) {
    this.#studio = studio
    this.type = type
    this.capture = capture
  }

  get audioOnly(): boolean {
    return this.type === 'computer-audio'
  }

  /** Aborts when the share ends. */
  get signal(): AbortSignal {
    return this.#life.signal
  }

  /**
   * Unless this returns "live", the caller must end the share: the room may have reserved a place
   * in the meantime.
   */
  async goLive({
    takeOver,
    audioQuality,
  }: {
    takeOver: boolean
    audioQuality: string
  }): Promise<GoLiveOutcome> {
    const { entry, room, media } = this.#studio
    const { audioOnly, signal } = this
    const presenter = { presenterId: entry.get().participantId, presenterName: entry.get().name, audioOnly }
    const grant = (this.#grant = await room.get().emitScreenShareStart({ ...presenter, takeOver }))
    if (signal.aborted) return { at: 'ended' }
    if (!grant.allowed) return { at: 'rejected', rejection: grant }

    let uid: number | undefined
    try {
      uid = await media.get().startScreenShare(this.capture, { audioQuality, audioOnly })
      if (uid === undefined && this.#isCaptured && !signal.aborted)
        throw new Error('Screen share did not start publishing. Please try again.')
    } catch (error) {
      logger.error(PUBLISH_FAILED, errorMessageOf(error))
      const { shareRejection } = recordOf(error)
      if (shareRejection) return { at: 'rejected', rejection: shareRejection }
    }
    if (signal.aborted) return { at: 'ended' }
    if (uid === undefined) return { at: this.#isCaptured ? 'not-published' : 'ended' }

    const { reservationId, stageScope, sessionId, screenShare } = grant
    const confirmation = await room.get().emitScreenShareStart({
      ...presenter,
      reservationId,
      stageScope,
      sessionId,
      screenShareAgoraUid: uid,
      expectedStartedAt: screenShare?.startedAt,
      isCurrent: () => !signal.aborted,
    })
    if (signal.aborted) return { at: 'ended' }
    if (!confirmation.allowed) {
      logger.error(PUBLISH_FAILED, 'The meeting could not confirm your published share.')
      return { at: 'rejected', rejection: confirmation }
    }
    this.#grant = { ...confirmation, reservationId: undefined }
    return { at: 'live' }
  }

  /** Lets go of the capture at once, then of the channel and the slot. May be called again; never rejects. */
  async end(): Promise<void> {
    const isFirst = !this.signal.aborted
    this.#life.abort()
    const unpublishing = isFirst && this.#studio.media.get().stopScreenShare()
    stopTracks(this.capture)
    await Promise.allSettled([unpublishing, this.#releaseShareGrant()])
  }

  get #isCaptured(): boolean {
    return this.capture.getTracks().some(({ readyState }) => readyState === 'live')
  }

  /** A reservation goes back by its id, a live share by the time it started: somebody else's is never stopped. */
  async #releaseShareGrant() {
    const grant = this.#grant
    this.#grant = null
    if (!grant?.allowed && !grant?.reservationId) return
    const { reservationId, sessionId, stageScope, allowed, screenShare } = grant
    const expectedStartedAt = allowed ? screenShare?.startedAt : null
    await this.#studio.room
      .get()
      .emitScreenShareStop({ reservationId, sessionId, stageScope, expectedStartedAt })
  }
}
