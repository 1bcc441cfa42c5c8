/*
 * Turns a snapshot of the room into the sound and pictures to receive, without touching a client
 * or a clock: even the time comes in with the facts. One `Planning` object makes one plan. Its
 * tiers write into a shared map, where a later tier may add a picture to an entry but not take one
 * away; then the map is cut to the ceiling, and full size is chosen among what is left. State
 * between plans travels through `memory`, which the caller has to pass back, or the rotation of
 * voices starts anew.
 */
import { AUDIO_ROTATION_PERIOD_MS, RECENTLY_VISIBLE_WARM_MS, SPEAKER_SERVE_STALE_MS } from '../timings'
import type { SubscriptionBudget } from './budget'
import { pickAudioSubscriptions, pickBaselineUids } from './picks'

/**
 * Away from phones, 14 cameras all come in full size; from 15 on, pictures may come small.
 */
export const LOW_STREAM_MIN_CAMERAS = 15
const PHONE_LOW_STREAM_MIN_CAMERAS = 3
const AUDIO_ONLY_FALLBACK_MIN_CAMERAS = 25
const AUDIO_ONLY_FALLBACK_MIN_VIDEO_SUBSCRIPTIONS = 25
const ACTIVE_SPEAKER_WINDOW_MS = 3_000
/** Of the places left at the ceiling, half and at most this many go to the rotation, so that everybody gets a turn. */
const BASELINE_QUOTA_MAX = 8

export interface Media {
  audio: boolean
  video: boolean
}

/** What the stage shows. */
export interface ShownStage {
  /** Null until the stage has told: everybody counts as visible then. */
  visible: ReadonlySet<string> | null
  /**
   * If null, the visible uids that send a picture are counted instead.
   */
  visibleCameraCount: number | null
  pinned: ReadonlySet<string>
  warm: ReadonlySet<string>
  totalCameraParticipants: number
}

/** What one plan leaves for the next. */
export interface PlanMemory {
  /**
   * The choice before eviction, so it can name people who are not in the plan.
   */
  rotation: { uids: readonly string[]; rotatedAt: number }
  /**
   * Stamped only while more people send sound than fit.
   */
  servedAt: ReadonlyMap<string, number>
  /** On a phone only one speaker comes in full size. */
  highSpeaker: string | null
}

export interface PlanFacts {
  now: number
  /** What each remote sends. Whoever this page may not receive is not in it. */
  published: ReadonlyMap<string, Media>
  stage: ShownStage
  lastVisibleAt: ReadonlyMap<string, number>
  speakers: ReadonlyMap<string, { score: number; lastActiveAt: number }>
  memory: PlanMemory
  /** Screens and other clients that are not people; they are always received. */
  isSpecial: (uid: string) => boolean
  translationVoices: number
  baselineBudget: SubscriptionBudget
  galleryBudget: SubscriptionBudget
  videoEnabled: boolean
  audioHeld: boolean
  device: { isRecorder: boolean; isPhone: boolean; isReduced: boolean }
}

/**
 * A uid missing from `desired` is to lose both media; an entry has at least one of them. The keys
 * keep the order in which the tiers entered them.
 */
export interface SubscriptionPlan {
  desired: ReadonlyMap<string, Media>
  /** Whose picture comes in full size. */
  hiSet: ReadonlySet<string>
  lowStreamAllowed: boolean
  audioOnlyFallbackAllowed: boolean
  activeSpeakerCount: number
  visibleCount: number
  evictions: number
  galleryBudget: SubscriptionBudget
  memory: PlanMemory
}

/** Decides whose sound and picture are received, tier by tier, within the device's budget. */
export const planRemoteSubscriptions = (facts: PlanFacts): SubscriptionPlan => new Planning(facts).plan()

class Planning {
  readonly #facts: PlanFacts
  readonly #desired = new Map<string, Media>()
  readonly #visible: ReadonlySet<string>
  /** Loudest first. */
  readonly #speakers: string[]
  readonly #budget: SubscriptionBudget
  /** The places that translation voices leave. */
  readonly #ceiling: number

  constructor(facts: PlanFacts) {
    const { stage, published, baselineBudget, now } = facts
    this.#facts = facts
    this.#visible = stage.visible ?? new Set(published.keys())
    this.#speakers = [...facts.speakers]
      .filter(([, { lastActiveAt }]) => now - lastActiveAt <= ACTIVE_SPEAKER_WINDOW_MS)
      .toSorted(([, one], [, other]) => other.score - one.score)
      .map(([uid]) => uid)
    const cameras =
      stage.visibleCameraCount ?? [...(stage.visible ?? [])].filter((uid) => published.get(uid)?.video).length
    // With the desktop baseline, 36 visible cameras keep it and 37 switch to the gallery budget.
    // Until the stage has told, the count is 0 unless it is given, so the baseline stays.
    this.#budget = cameras > baselineBudget.VISIBLE_VIDEO_MAX ? facts.galleryBudget : baselineBudget
    this.#ceiling = Math.max(0, this.#budget.HARD_CEILING - facts.translationVoices)
  }

  plan(): SubscriptionPlan {
    const { published, isSpecial, stage, galleryBudget } = this.#facts
    // The order of the tiers counts: the map remembers who was entered first, `#fillGallery` takes
    // only places left over, and `#evict` must see all wishes before full size is chosen.
    for (const uid of published.keys()) if (isSpecial(uid)) this.#add(uid)
    const audio = this.#addAudioRotation()
    for (const uid of stage.pinned) this.#add(uid)
    const visibleCount = this.#addVisible()
    this.#addSpeakers()
    const warm = this.#addWarm()
    this.#fillGallery()
    const evictions = this.#evict(audio.rotation.uids, warm)
    const { highSpeaker, ...streams } = this.#chooseHighStreams()
    return {
      ...streams,
      desired: this.#desired,
      activeSpeakerCount: this.#speakers.length,
      visibleCount,
      evictions,
      galleryBudget,
      memory: { rotation: audio.rotation, servedAt: this.#serve(audio), highSpeaker },
    }
  }

  /** Returns whether the uid now has video. */
  #add(uid: string, wantsVideo = true): boolean {
    const { published, audioHeld, videoEnabled } = this.#facts
    const sent = published.get(uid)
    if (!sent) return false
    const audio = !audioHeld && sent.audio
    // A later tier may ask for sound only; a picture granted before then stays.
    const video = videoEnabled && sent.video && (wantsVideo || this.#hasVideo(uid))
    if (audio || video) this.#desired.set(uid, { audio, video })
    return video
  }

  #hasVideo = (uid: string) => this.#desired.get(uid)?.video === true
  #videoUids = () => [...this.#desired.keys()].filter(this.#hasVideo)
  #isOnStage = (uid: string) =>
    this.#facts.isSpecial(uid) || this.#visible.has(uid) || this.#facts.stage.pinned.has(uid)
  /**
   * Somebody never served counts as served infinitely long ago.
   */
  #isUnserved = (uid: string) =>
    this.#facts.now - (this.#facts.memory.servedAt.get(uid) ?? -Infinity) > SPEAKER_SERVE_STALE_MS
  /** A recording of chosen people shows nobody else. */
  #recordsPinnedOnly = () => this.#facts.device.isRecorder && this.#facts.stage.pinned.size > 0

  #addAudioRotation() {
    const { published, isSpecial, stage, memory, now } = this.#facts
    const senders = [...published].filter(([, sent]) => sent.audio).map(([uid]) => uid)
    const candidates = senders.filter((uid) => !isSpecial(uid))
    // Specials are entered already, so their places come off first: with a ceiling of 45 and 2
    // specials that send sound, 43 remain for people.
    const hardCeiling = Math.max(0, this.#ceiling - (senders.length - candidates.length))
    const before = memory.rotation
    const isOver = candidates.length > hardCeiling
    // Between rotations the earlier choice is retained, so voices do not change with each plan. A
    // room that has just become too full rotates at once, because `rotatedAt` is 0 while everybody
    // fits.
    const isDue = isOver && (before.uids.length === 0 || now - before.rotatedAt >= AUDIO_ROTATION_PERIOD_MS)
    const uids = pickAudioSubscriptions({
      candidates,
      hardCeiling,
      protectedUids: new Set([...stage.pinned, ...this.#visible]),
      lastServed: memory.servedAt,
      retainedUids: before.uids,
      rotate: !isOver || isDue,
    })
    for (const uid of uids) this.#add(uid, false)
    const lastRotatedAt = isOver ? before.rotatedAt : 0
    return { isOver, isDue, rotation: { uids, rotatedAt: isDue ? now : lastRotatedAt } }
  }

  #addVisible(): number {
    const people = [...this.#visible].filter((uid) => !this.#facts.isSpecial(uid))
    let withVideo = 0
    for (const uid of people.slice(0, this.#budget.HARD_CEILING)) {
      if (withVideo >= this.#budget.VISIBLE_VIDEO_MAX) break
      if (this.#add(uid)) withVideo += 1
    }
    return withVideo
  }

  #addSpeakers() {
    const videoMax = this.#recordsPinnedOnly() ? 0 : this.#budget.ACTIVE_SPEAKER_VIDEO_MAX
    // The sort is stable: speakers not served lately come first, and louder ones lead within each
    // group. The first `videoMax` get a picture, the others sound only.
    this.#speakers
      .filter((uid) => !this.#isOnStage(uid) && this.#facts.published.has(uid))
      .toSorted((one, other) => Number(this.#isUnserved(other)) - Number(this.#isUnserved(one)))
      .slice(0, this.#budget.ACTIVE_SPEAKER_AUDIO_MAX)
      .forEach((uid, index) => this.#add(uid, index < videoMax))
  }

  #addWarm(): string[] {
    const { stage, lastVisibleAt, published, now } = this.#facts
    const recent = [...lastVisibleAt].filter(([, at]) => now - at <= RECENTLY_VISIBLE_WARM_MS)
    const warm = [...new Set([...stage.warm, ...recent.map(([uid]) => uid)])]
      .filter((uid) => published.has(uid) && !this.#isOnStage(uid) && !this.#speakers.includes(uid))
      .slice(0, this.#budget.WARM_VIDEO_MAX)
    for (const uid of warm) this.#add(uid)
    return warm
  }

  /** When all cameras fit, all are received, so that a change of layout shows them at once. */
  #fillGallery() {
    const { published, isSpecial, device } = this.#facts
    const limit = Math.min(this.#budget.VISIBLE_VIDEO_MAX, this.#budget.HARD_CEILING)
    const cameras = [...published].filter(([, sent]) => sent.video).map(([uid]) => uid)
    // With a maximum of 36, 36 cameras are all considered, but at 37 this tier adds nothing and
    // the earlier ones decide.
    if (cameras.length > limit || this.#recordsPinnedOnly()) return
    for (const uid of cameras) {
      // New entries stop at the ceiling, so this tier cannot push out anybody chosen before it.
      const hasPlace = this.#desired.has(uid) || this.#desired.size < this.#ceiling
      if (hasPlace && !isSpecial(uid) && (!device.isReduced || this.#visible.has(uid))) this.#add(uid)
    }
  }

  #evict(rotation: readonly string[], warm: readonly string[]): number {
    const planned = [...this.#desired.keys()]
    if (planned.length <= this.#ceiling) return 0
    const kept = planned.filter(this.#isOnStage)
    // Lifts some voices of the rotation above the warm ones. With 40 places and 1 uid on stage,
    // floor(39 / 2) is 19, so the maximum of 8 applies; a stage that fills the ceiling leaves a
    // quota of 0.
    const baseline = pickBaselineUids({
      baseline: rotation,
      excludedUids: new Set([...kept, ...this.#speakers, ...warm]),
      min: Math.min(BASELINE_QUOTA_MAX, Math.floor((this.#ceiling - kept.length) / 2)),
    })
    const { isSpecial, stage } = this.#facts
    // A uid counts at its first position, so repeats do no harm. The stage outranks speakers, and
    // speakers not served lately outrank other speakers.
    const byPriority = new Set([
      ...planned.filter(isSpecial),
      ...stage.pinned,
      ...kept,
      ...this.#speakers.filter(this.#isUnserved),
      ...this.#speakers,
      ...baseline,
      ...warm,
      ...planned,
    ])
    // Pinned uids that are not in the plan must go before the cut, or they would use up places.
    const evicted = [...byPriority].filter((uid) => this.#desired.has(uid)).slice(this.#ceiling)
    for (const uid of evicted) this.#desired.delete(uid)
    return evicted.length
  }

  #serve({ isOver, isDue, rotation }: { isOver: boolean; isDue: boolean; rotation: PlanMemory['rotation'] }) {
    const { memory, now } = this.#facts
    if (!isOver) return memory.servedAt
    // Whoever was evicted gets no new stamp and so keeps an early turn in the next rotation.
    // Between rotations only first-timers are stamped, and the others keep their waiting time.
    const served = rotation.uids.filter(
      (uid) => this.#desired.get(uid)?.audio && (isDue || !memory.servedAt.has(uid)),
    )
    return new Map([...memory.servedAt, ...served.map((uid) => [uid, now] as const)])
  }

  #chooseHighStreams() {
    const { stage, device, isSpecial, memory } = this.#facts
    const videos = this.#videoUids()
    const cameras = stage.totalCameraParticipants
    // A hot phone has threshold 0, so small pictures are allowed with any number of cameras.
    const phoneThreshold = device.isReduced ? 0 : PHONE_LOW_STREAM_MIN_CAMERAS
    const lowStreamAllowed = cameras >= (device.isPhone ? phoneThreshold : LOW_STREAM_MIN_CAMERAS)
    const speakers = this.#speakers.filter((uid) => !isSpecial(uid) && this.#hasVideo(uid))
    // The earlier speaker is kept while active and with a picture, even if another gets louder, so
    // that full size on a phone does not jump about.
    const highSpeaker = speakers.find((uid) => uid === memory.highSpeaker) ?? speakers[0] ?? null
    // Everything is large when the room has too few cameras for small streams, or when few
    // pictures are planned, such as 4 with the desktop budget.
    const areAllHigh = !lowStreamAllowed || videos.length <= this.#budget.LARGE_TILE_MAX
    const isLoud = (uid: string) => (device.isPhone ? uid === highSpeaker : speakers.includes(uid))
    const isHigh = (uid: string) => isSpecial(uid) || stage.pinned.has(uid) || isLoud(uid)
    return {
      hiSet: new Set(areAllHigh ? videos : videos.filter(isHigh)),
      highSpeaker: device.isPhone ? highSpeaker : null,
      lowStreamAllowed,
      audioOnlyFallbackAllowed:
        cameras >= AUDIO_ONLY_FALLBACK_MIN_CAMERAS &&
        videos.length >= AUDIO_ONLY_FALLBACK_MIN_VIDEO_SUBSCRIPTIONS,
    }
  }
}
