import { parseEmbeddedVideoUrl } from '@/lib/links/embeddedVideo'
import { createLiveRecord } from '@/lib/live/Live'
import { isSameContent } from '@/realtime/room/records/fields'
import {
  canDrivePlaybackSync,
  isDiscreteSeek,
  isRecentPlaybackIntent,
  needsPlaybackSeek,
  playbackDriftTolerance,
  type PlaybackIntent,
} from '@/realtime/room/records/playbackSync'
import {
  isBackgroundVideo,
  isLoopingVideo,
  type VideoPayload,
  type VideoRuntime,
} from '../../records/media/video'
import { CROSSING_MS, OwnReports } from '../playback/OwnReports'
import { pickAudibleVolume, type PlayerReport, type StagePlayer } from './players/StagePlayer'

/** How often the authority reports its position to the room. */
const REPORT_EVERY_MS = 500
/** A browser that pauses an unseen video again this soon will not let it play. */
const PAUSES_AGAIN_MS = 100
/** A jump shorter than this would only make the picture stutter. */
const SMALLEST_JUMP_SECONDS = 0.05

export interface SharedVideoInputs {
  video: VideoPayload
  runtime: VideoRuntime | null
  isHost?: boolean
  isBroadcastAuthority?: boolean
  canControlPlayback?: boolean
  onPlaybackUpdate?: (update: VideoRuntime) => void
  onVideoEnd?: () => void
}

type Playback = Required<Pick<VideoRuntime, 'isPlaying' | 'currentTime' | 'volume' | 'isMuted'>>

/** What the controls show of this page's copy. */
interface VideoView extends Playback {
  duration: number
  isLoaded: boolean
  isBuffering: boolean
  error: string | null
  /** The browser did not let it start. */
  isAutoplayRefused: boolean
  /** Who sets the sound of this copy: the room, this person, or a browser that needs a gesture. */
  sound: 'shared' | 'own' | 'refused'
}

/** How a video begins in a room that has not played it yet. */
export function openingPlayback(video: VideoPayload): Playback {
  const { autoplay, start_at, volume, audio_mode } = video.playback
  const isEmbedded = !!parseEmbeddedVideoUrl(video.file_url)
  return {
    // A background video has no controls that could start it.
    isPlaying: autoplay || isBackgroundVideo(video),
    currentTime: start_at,
    volume: audio_mode === 'background' ? volume / 2 : volume,
    isMuted: audio_mode === 'muted' || isBackgroundVideo(video) || (isEmbedded && autoplay),
  }
}

/**
 * One page's copy of a video that a room watches together. One page is the authority and reports
 * the position. All copies follow the others' updates, and people with control send presses. Each
 * update is complete, for those who join late.
 */
export class SharedVideo {
  readonly view
  #inputs: SharedVideoInputs
  #player: StagePlayer | null = null
  /** What the room plays, as far as this copy knows; its own updates count at once. */
  #shared: Playback
  #intent: PlaybackIntent | null = null
  #hasEnded = false
  #resumedUnseenAt = Number.NEGATIVE_INFINITY
  #nextReport: ReturnType<typeof setTimeout> | undefined
  readonly #ownReports: OwnReports

  constructor(inputs: SharedVideoInputs) {
    this.#inputs = inputs
    this.#ownReports = new OwnReports(inputs.runtime)
    this.#shared = this.#over(openingPlayback(inputs.video), inputs.runtime)
    this.view = createLiveRecord<VideoView>({
      ...this.#shared,
      isPlaying: false,
      duration: 0,
      isLoaded: false,
      isBuffering: false,
      error: null,
      isAutoplayRefused: false,
      sound: 'shared',
    })
  }

  /** Sets the player that draws this copy. Returns the function that detaches it. */
  attach(player: StagePlayer): () => void {
    this.#player = player
    return () => {
      this.#player = null
      this.#cancelReport()
      this.view.patch({ isLoaded: false })
    }
  }

  setInputs(inputs: SharedVideoInputs): void {
    const { runtime: before, video: edited, isBroadcastAuthority: playedBefore } = this.#inputs
    this.#inputs = inputs
    if (inputs.runtime && !isSameContent(before, inputs.runtime)) this.#follow(inputs.runtime, before)
    if (inputs.video !== edited) this.#takeEditedSound(edited)
    // A page that was cut off first hears what the room has done since.
    if (inputs.isBroadcastAuthority && !playedBefore) setTimeout(() => this.#takeOver(), CROSSING_MS)
  }

  /** Takes a report of the player. */
  readonly hear = (report: PlayerReport): void => {
    const { ended, sample, autoplayBlocked, isUnseen, lastAudibleVolume: _, ...news } = report
    if (autoplayBlocked) return this.#answerRefusal()
    this.view.patch({ ...news, ...(news.isPlaying && { isAutoplayRefused: false }) })
    if (news.isLoaded) return this.#begin()
    if (!this.view.get().isLoaded) return undefined
    const { end_at } = this.#inputs.video.playback
    if (ended || (end_at !== null && (news.currentTime ?? 0) >= end_at)) return this.#reachEnd()
    const hasChanged = !sample && news.isPlaying !== undefined && news.isPlaying !== this.#shared.isPlaying
    // Also for a co-host, whose page may be the next to play for the room.
    if (hasChanged && isUnseen && this.#inputs.isHost && this.#resumeUnseen()) return undefined
    // If this copy fails, only this one stops: the room's video goes on.
    if (news.error || !this.#inputs.isBroadcastAuthority) return undefined
    // Only a real change of state goes to the room: a jump or a wait for data is not a pause.
    if (hasChanged) return this.#publish({ isPlaying: news.isPlaying })
    return sample && this.#shared.isPlaying ? this.#reportSoon() : undefined
  }

  readonly play = (): void => {
    const restart = this.#hasEnded && { currentTime: this.#inputs.video.playback.start_at, seek: true }
    this.#press({ isPlaying: true, ...restart })
  }

  /** With a seek, so that everybody stops at the same picture. */
  readonly pause = (): void => this.#press({ isPlaying: false, seek: true })

  readonly seekTo = (seconds: number): void => {
    const { start_at, end_at } = this.#inputs.video.playback
    const end = end_at ?? (this.view.get().duration || Infinity)
    this.#press({ currentTime: Math.max(start_at, Math.min(seconds, end)), seek: true })
  }

  readonly skip = (seconds: number): void => this.seekTo(this.#position() + seconds)

  readonly setVolume = (volume: number): void => {
    this.view.patch({ sound: 'shared' })
    this.#press({ volume, isMuted: volume === 0 })
  }

  readonly toggleMute = (): void => {
    const { isMuted, volume } = this.view.get()
    this.view.patch({ sound: 'shared' })
    this.#press(isMuted ? { isMuted: false, volume: pickAudibleVolume(volume, 0) } : { isMuted: true })
  }

  /** Mutes or unmutes only this copy. Once it equals the room's mute, it follows the room again. */
  readonly toggleOwnSound = (): void => {
    const isMuted = !this.view.get().isMuted
    this.view.patch({ sound: isMuted === this.#shared.isMuted ? 'shared' : 'own' })
    this.#setSound(pickAudibleVolume(this.#shared.volume, 0), isMuted)
  }

  /** Catches up with the room, with sound. Call it within a gesture, after the browser has refused. */
  readonly playHere = (): void => {
    this.view.patch({ sound: 'shared', isAutoplayRefused: false })
    this.#apply({ hasJumped: false })
  }

  #over(playback: Playback, update: VideoRuntime | null): Playback {
    const { isPlaying, currentTime, volume, isMuted } = { ...playback, ...update }
    return { isPlaying, currentTime, volume, isMuted: isMuted || isBackgroundVideo(this.#inputs.video) }
  }

  #position(): number {
    const { isLoaded, currentTime } = this.view.get()
    return isLoaded ? (this.#player?.position?.() ?? currentTime) : this.#shared.currentTime
  }

  /** Tells the room how the video stands here. A press or the end may not have reached it. */
  #takeOver(): void {
    if (!this.#player || !this.view.get().isLoaded) return
    if (this.#hasEnded) this.#tellEnd()
    else if (this.#inputs.isBroadcastAuthority) this.#publish({})
  }

  /** If the video's editor has set another sound, that replaces the one that was set on stage. */
  #takeEditedSound(edited: VideoPayload): void {
    const before = openingPlayback(edited)
    const { volume, isMuted } = openingPlayback(this.#inputs.video)
    if (before.volume === volume && before.isMuted === isMuted) return
    this.#shared = { ...this.#shared, volume, isMuted }
    if (this.view.get().sound === 'shared') this.#setSound(volume, isMuted)
    if (this.#inputs.isBroadcastAuthority) this.#publish({})
  }

  #begin(): void {
    this.#apply({ hasJumped: true })
    if (this.#inputs.isBroadcastAuthority) this.#publish({ currentTime: this.#shared.currentTime })
  }

  #follow(runtime: VideoRuntime, before: VideoRuntime | null): void {
    const { isPlaying, playbackActionId, seq } = runtime
    if (!this.#ownReports.isNews(runtime)) return
    if (isRecentPlaybackIntent(isPlaying, this.#intent, Date.now(), playbackActionId)) return
    if (isPlaying !== undefined && seq === undefined) this.#intent = null
    this.#shared = this.#over(this.#shared, runtime)
    this.#apply({ hasJumped: runtime.currentTime !== undefined && (isDiscreteSeek(runtime) || !before) })
    // The authority answers, since one of its reports may have crossed this press on the way.
    const needsAnswer = !!playbackActionId || runtime.runtimeSeq !== before?.runtimeSeq
    if (needsAnswer && this.#inputs.isBroadcastAuthority) {
      this.#cancelReport()
      this.#reportSoon()
    }
  }

  /** Brings the player to what the room plays. */
  #apply({ hasJumped }: { hasJumped: boolean }): void {
    const player = this.#player
    const view = this.view.get()
    if (!player || !view.isLoaded) return
    const { isPlaying, currentTime, volume, isMuted } = this.#shared
    const drift = this.#driftFrom(currentTime)
    const needsSeek = needsPlaybackSeek({
      isDiscreteSeek: hasJumped && drift > SMALLEST_JUMP_SECONDS,
      drift: player.isSteady?.() === false ? 0 : drift,
      toleranceSeconds: playbackDriftTolerance(!!this.#inputs.isBroadcastAuthority && !!player.position),
    })
    if (needsSeek) this.#jump(currentTime)
    if (view.sound === 'shared') this.#setSound(volume, isMuted)
    const isInStep = view.isPlaying && view.isMuted === isMuted
    if (!isPlaying) player.pause()
    // A copy that has ended a moment before the others must not start over.
    else if (!isInStep && !this.#hasEnded) player.play()
  }

  /** The distance in seconds. In a loop the end is next to the start. */
  #driftFrom(position: number): number {
    const { video } = this.#inputs
    const drift = Math.abs(this.#position() - position)
    const length = (video.playback.end_at ?? this.view.get().duration) - video.playback.start_at
    const isAroundTheLoop =
      isLoopingVideo(video) && drift > length / 2 && drift < length && this.#shared.isPlaying
    return isAroundTheLoop ? Math.max(length - drift, 2 * SMALLEST_JUMP_SECONDS) : drift
  }

  #jump(currentTime: number): void {
    this.#hasEnded = false
    this.#player?.seekTo(currentTime)
    this.view.patch({ currentTime })
  }

  #setSound(volume: number, isMuted: boolean): void {
    this.#player?.setVolume(volume)
    this.#player?.setMuted(isMuted || volume === 0)
    this.view.patch({ volume, isMuted: isMuted || volume === 0 })
  }

  #press({ seek = false, ...change }: Partial<Playback> & { seek?: boolean }): void {
    if (!this.#inputs.isBroadcastAuthority && !canDrivePlaybackSync(this.#inputs)) return
    if (change.isPlaying !== undefined) this.#intent = { intent: change.isPlaying, at: Date.now() }
    this.#publish({ ...change, ...(seek && { seek }), playbackActionId: crypto.randomUUID() })
    this.#apply({ hasJumped: seek })
  }

  /** The room sees the video, also while its host looks at something else. */
  #resumeUnseen(): boolean {
    const mayPlay = Date.now() - this.#resumedUnseenAt > PAUSES_AGAIN_MS
    this.#resumedUnseenAt = Date.now()
    if (mayPlay) this.#player?.play()
    return mayPlay
  }

  #reachEnd(): void {
    const { video } = this.#inputs
    if (isLoopingVideo(video)) {
      this.#jump(video.playback.start_at)
      if (this.#shared.isPlaying) this.#player?.play()
      return
    }
    if (this.#hasEnded) return
    this.#hasEnded = true
    this.#player?.pause()
    this.#tellEnd()
  }

  #tellEnd(): void {
    const { video, isBroadcastAuthority, onVideoEnd } = this.#inputs
    if (!isBroadcastAuthority) return
    const currentTime = Math.min(this.#position(), video.playback.end_at ?? Infinity)
    this.#intent = { intent: false, at: Date.now() }
    this.#publish({ isPlaying: false, currentTime, seek: true, playbackActionId: crypto.randomUUID() })
    onVideoEnd?.()
  }

  /** Browsers let a muted video start. People without a play button get that, and can unmute. */
  #answerRefusal(): void {
    const { isAutoplayRefused, sound } = this.view.get()
    if (!this.#shared.isPlaying || isAutoplayRefused) return
    this.view.patch({ isAutoplayRefused: true })
    const canControl = this.#inputs.isBroadcastAuthority || canDrivePlaybackSync(this.#inputs)
    if (canControl || sound === 'refused') return
    this.view.patch({ sound: 'refused' })
    this.#setSound(this.#shared.volume, true)
    this.#player?.play()
  }

  #publish(change: VideoRuntime): void {
    this.#cancelReport()
    this.#shared = this.#over({ ...this.#shared, currentTime: this.#position() }, change)
    const marks = this.#ownReports.mark(!!change.playbackActionId)
    this.#inputs.onPlaybackUpdate?.({ ...change, ...this.#shared, ...marks })
  }

  #reportSoon(): void {
    this.#nextReport ??= setTimeout(() => {
      this.#nextReport = undefined
      if (this.#inputs.isBroadcastAuthority) this.#publish({})
    }, REPORT_EVERY_MS)
  }

  #cancelReport(): void {
    clearTimeout(this.#nextReport)
    this.#nextReport = undefined
  }
}
