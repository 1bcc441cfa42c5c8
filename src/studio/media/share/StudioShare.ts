import { withDeadline } from '@/lib/async/withDeadline'
import { createLiveRecord } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import type { ScreenShareType } from '@/lib/platform/desktopScreenShare'
import { showToast, type ShowToastOptions, type ToastHandle } from '@/lib/toasts/toast'
import { stopTracks } from '@/realtime/local-media/devices/enumerateDevices'
import {
  buildScreenShareErrorToast,
  openScreenCapture,
} from '@/realtime/local-media/screen/openScreenCapture'
import { canCaptureScreen } from '@/realtime/local-media/screen/screenSupport'
import { watchScreenCaptureLifecycle } from '@/realtime/local-media/screen/watchScreenCaptureLifecycle'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { isLeaving, type Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { RoomShare } from './RoomShare'
import {
  busyNotice,
  denialNotice,
  liveNotice,
  notPublishedNotice,
  rejectionNotice,
  SHARE_NOTICES,
} from './shareNotices'
import { shareDenialOf } from './shareRights'
import { shareSoundSettings } from './shareSoundSettings'

const PERMISSION_WAIT_MS = 5_000

interface ShareState {
  /** A start runs, from the wait for permissions to the room's confirmation. */
  isStarting: boolean
  /** What is captured; also while it is not live yet. */
  own: RoomShare | null
  /** The room has confirmed `own`. */
  isLive: boolean
  isFrozen: boolean
  /** Starts showing a video on stage. Set if this person can do that. */
  addVideo: (() => void) | null
}

/** This person's screen share: starting, stopping and freezing it, and saying what became of it. */
class StudioShare {
  readonly state = createLiveRecord<ShareState>({
    isStarting: false,
    own: null,
    isLive: false,
    isFrozen: false,
    addVideo: null,
  })
  readonly #studio: Studio
  #pendingStop: Promise<unknown> = Promise.resolve()
  #notice: ToastHandle | null = null
  /** The page is gone. If the browser's picker still answers, nothing is shared. */
  isClosed = false

  constructor(studio: Studio) {
    this.#studio = studio
  }

  /** The share button and its hotkey. */
  readonly toggleStudioScreenShare = (): Promise<void> => {
    const { own } = this.state.get()
    return own && !own.audioOnly ? this.stop() : this.startStudioScreenShare('screen')
  }

  readonly startStudioScreenShare = async (
    type: ScreenShareType,
    { takeOver = false } = {},
  ): Promise<void> => {
    if (this.state.get().isStarting) return
    if (!canCaptureScreen(this.#studio.media.get().rtcClient))
      return this.say(SHARE_NOTICES.unsupported({ hasElements: this.state.get().addVideo !== null }))
    this.state.patch({ isStarting: true })
    try {
      // No wait comes before the picker unless it must: browsers open it only while the press is fresh.
      if (shareDenialOf(this.#studio) === 'loading' && !(await this.#waitForPermissions())) return
      if (this.#mayShare() && (takeOver || this.#isSlotFree(type))) await this.#start(type, takeOver)
    } catch (error) {
      logger.error('[Studio] Screen share start failed:', errorMessageOf(error))
      await this.stop(SHARE_NOTICES.failed())
    } finally {
      this.state.patch({ isStarting: false })
    }
  }

  /** Ends the share, or the start that has a capture already, and says why when it was not the person's wish. */
  readonly stop = async (why?: ShowToastOptions): Promise<void> => {
    const { own } = this.state.get()
    this.state.patch({ own: null, isLive: false, isFrozen: false })
    if (own) {
      this.#pendingStop = Promise.all([this.#pendingStop, own.end()])
      this.#notice?.dismiss()
    }
    if (why) this.say(why)
    await this.#pendingStop
  }

  readonly stopStudioSharedAudio = async (): Promise<void> => {
    const { own, isLive } = this.state.get()
    if (own?.audioOnly) return this.stop()
    if (!own || !isLive) return
    try {
      const hasStopped = await this.#studio.media.get().stopSharedAudio()
      if (hasStopped && !own.signal.aborted) this.say(SHARE_NOTICES.soundStopped())
    } catch (error) {
      logger.warn('Stopping shared audio failed:', errorMessageOf(error))
    }
  }

  /** Freezes the picture, or lets it move again. The page tells the room. */
  readonly toggleFreeze = async (): Promise<void> => {
    const { own, isFrozen: wasFrozen } = this.state.get()
    if (!own) return
    try {
      await this.#studio.media.get().freezeScreenShare(!wasFrozen)
    } catch (error) {
      logger.warn('[Studio] Screen share freeze failed:', errorMessageOf(error))
      if (!own.signal.aborted) this.say(wasFrozen ? SHARE_NOTICES.notResumed() : SHARE_NOTICES.notFrozen())
      return
    }
    if (!own.signal.aborted) this.state.patch({ isFrozen: !wasFrozen })
  }

  /** Each notice about the share replaces the one before it. */
  say(notice: ShowToastOptions | null): void {
    if (!notice || this.#isGone) return
    this.#notice?.dismiss()
    this.#notice = showToast(notice)
  }

  get #isGone(): boolean {
    return this.isClosed || isLeaving(this.#studio)
  }

  /**
   * Waits until the room has said what this person may do. False if the press is then too old to
   * open the picker.
   */
  async #waitForPermissions(): Promise<boolean> {
    let unsubscribe = () => {}
    const loaded = new Promise<void>((resolve) => {
      unsubscribe = this.#studio.room.subscribe(() => shareDenialOf(this.#studio) !== 'loading' && resolve())
    })
    await withDeadline(loaded, PERMISSION_WAIT_MS)
    unsubscribe()
    if (shareDenialOf(this.#studio) || navigator.userActivation?.isActive !== false) return true
    this.say(SHARE_NOTICES.ready())
    return false
  }

  #mayShare(): boolean {
    const denial = shareDenialOf(this.#studio)
    if (denial) this.say(denialNotice(denial))
    return !denial && !this.#isGone
  }

  #isSlotFree(type: ScreenShareType): boolean {
    const { room, role, entry } = this.#studio
    const { isSharing, presenterId, presenterName } = room.get().screenShareState
    if (!isSharing || presenterId === entry.get().participantId) return true
    const takeOver = () => void this.startStudioScreenShare(type, { takeOver: true })
    this.say(busyNotice(presenterName, role.get().canManage ? takeOver : undefined))
    return false
  }

  async #capture(type: ScreenShareType, wantsSound: boolean): Promise<MediaStream | null> {
    const { rtcClient } = this.#studio.media.get()
    const capture = await openScreenCapture(wantsSound, type, rtcClient).catch((error: unknown) => {
      logger.info('Screen share capture cancelled or failed:', errorMessageOf(error))
      this.say(buildScreenShareErrorToast(error))
    })
    if (!capture) return null
    for (const sound of wantsSound ? [] : capture.getAudioTracks()) {
      sound.stop()
      capture.removeTrack(sound)
    }
    // The earlier share ends only now, so that it goes on if the person closes the picker.
    const needed = type === 'computer-audio' ? capture.getAudioTracks() : capture.getVideoTracks()
    if (needed.length > 0) await this.stop()
    else if (type === 'computer-audio') this.say(SHARE_NOTICES.noSound())
    if (needed[0]?.readyState === 'live' && this.#mayShare()) return capture
    stopTracks(capture)
    return null
  }

  async #start(type: ScreenShareType, takeOver: boolean) {
    const { shareSystemAudio, shareAudioQuality: audioQuality } = shareSoundSettings.get()
    const wantsSound = shareSystemAudio || type === 'computer-audio'
    const capture = await this.#capture(type, wantsSound)
    if (!capture) return
    const own = new RoomShare(this.#studio, type, capture)
    this.state.patch({ own })
    for (const track of own.audioOnly ? capture.getTracks() : capture.getVideoTracks()) {
      own.signal.addEventListener('abort', watchScreenCaptureLifecycle(track, this.stop))
    }

    const outcome = await own.goLive({ takeOver, audioQuality })
    if (outcome.at === 'live') {
      this.state.patch({ isLive: true })
      if (own.signal.aborted) return
      return this.say(
        liveNotice({ type, capture, wantsSound, audioQuality, addVideo: this.state.get().addVideo }),
      )
    }
    const stopping = Promise.all([this.stop(), own.end()])
    if (outcome.at === 'not-published') this.say(notPublishedNotice(own.audioOnly))
    if (outcome.at === 'rejected') {
      logger.warn('[Studio] Screen share start rejected', outcome.rejection.reason ?? 'empty_response')
      this.say(rejectionNotice(outcome.rejection, own.audioOnly))
    }
    await stopping
  }
}

export const shareOf = studioPart((studio) => new StudioShare(studio))
