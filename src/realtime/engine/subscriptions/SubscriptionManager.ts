/*
 * Turns news about remote media, the stage and voices into subscriptions. Each notification
 * updates the ledger and schedules a pass; a pass makes a plan from the ledger and the current
 * wishes, and lets a SubscriptionPass carry it out. At most one pass is current, and requests that
 * arrive meanwhile mark it outdated so that another follows. Repairs work beside the passes on
 * single remotes. Since both wait for the network, they compare object identities and generations
 * afterwards to see whether their results still count.
 */
import { isServiceUid, isTranslationVoiceUid, toUidKey, type MediaUid } from '@protocol/mediaUids'
import { isRecorderMode } from '@/lib/live/recorderMode'
import { isPhoneThermalGovernorEnabled } from '@/lib/platform/device'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { MediaType } from '@/realtime/media/tracks'
import {
  findRemoteUser,
  resetSdkCallQueue,
  subscribeQueued,
  unsubscribeQueued,
} from '../queue/subscriptionQueue'
import type { RemoteRtcUser } from '../session/RealtimeSession'
import { AUDIO_ARRIVAL_GRACE_MS, RECENTLY_VISIBLE_WARM_MS, SUBSCRIPTION_PASS_MIN_DELAY_MS } from '../timings'
import { getSubscriptionBudget, isSubscriptionBudgetReduced, type SubscriptionBudget } from './budget'
import { isSubscriptionDiagnosticsEnabled, publishSubscriptionDiagnostics } from './diagnostics'
import { GalleryBudget } from './GalleryBudget'
import { Ledger, type Remote } from './Ledger'
import { planRemoteSubscriptions, type Media, type ShownStage, type SubscriptionPlan } from './planner'
import { StreamChoices } from './StreamChoices'
import { SubscriptionPass, type PassOutcome } from './SubscriptionPass'
import { sharedPlacesOf } from './translationVoices'

/**
 * Reports below this level neither raise a score nor renew the time of last activity.
 */
const ACTIVE_SPEAKER_MIN_LEVEL = 5
/**
 * Applied at each counted report, not by time. Two reports of level 40 give 40, then 40 × 0.7 + 40
 * = 68; a steady 40 approaches about 133.
 */
const SPEAKER_SCORE_DECAY = 0.7
/** The pause before a subscribe that the network refused is tried again. */
const REFUSED_RETRY_MS = 1_000

export interface SubscriptionOptions {
  /** Read at each pass. `hiddenUids` are not received at all. */
  wishes: () => { videoEnabled: boolean; audioHeld: boolean; hiddenUids: ReadonlySet<string> }
  /** A track was gained or dropped. A member that is left out stays as it is. */
  onTrack: (uid: MediaUid, media: Partial<RemoteRtcUser>) => void
  /**
   * Called in each pass with the plan's gallery budget, and with the baseline after a reset or a
   * change of connection.
   */
  onBudget: (budget: SubscriptionBudget) => void
}

export const UNKNOWN_STAGE: ShownStage = {
  visible: null,
  visibleCameraCount: null,
  pinned: new Set(),
  warm: new Set(),
  totalCameraParticipants: 0,
}

/** Owns the remote subscriptions: hears what is sent and what the stage shows, and runs passes that follow a plan. */
export class SubscriptionManager {
  readonly #options: SubscriptionOptions
  /**
   * The settled boost takes effect only when a pass reads the budget again.
   */
  readonly #gallery = new GalleryBudget(() => void this.reconcileNow())
  readonly #streams = new StreamChoices({
    // Looks up the ledger at the time of the error, so after a reset the message goes to the new
    // one.
    noteError: (message) => void (this.#ledger.lastError = message),
    lookAgain: () => this.schedule(),
  })
  readonly #lastVisibleAt = new Map<string, number>()
  #client: MediaClient | null = null
  #ledger = new Ledger()
  /** Survives a reset, because the stage reports only changes of its layout. */
  #stage = UNKNOWN_STAGE
  /**
   * Null while not connected; otherwise the start of the grace time in which sound does not count
   * as newly arrived.
   */
  #connectedAt: number | null = null
  #timer: ReturnType<typeof setTimeout> | undefined
  /**
   * No pass starts before this time, which the previous pass may have set.
   */
  #deferredUntil = 0
  /**
   * Its identity tells a running pass whether it is still the current one.
   */
  #pass: { isOutdated: boolean } | null = null

  constructor(options: SubscriptionOptions) {
    this.#options = options
  }

  get stage(): ShownStage {
    return this.#stage
  }

  /** Without a client the manager rests. */
  setClient(client: MediaClient | null) {
    // Must come before the client is replaced, because it resets the call queue of the old one.
    this.reset()
    if (this.#client) sharedPlacesOf(this.#client).ordinarySubscriptionCount = () => null
    this.#client = client
    if (!client || !isSubscriptionDiagnosticsEnabled()) return
    // During a pass the real count is in motion, so the whole ceiling is reported as taken.
    sharedPlacesOf(client).ordinarySubscriptionCount = () =>
      this.#pass ? getSubscriptionBudget().HARD_CEILING : this.#ledger.subscribed().length
  }

  /** Forgets every remote; a running pass and running repairs change nothing any more. */
  reset() {
    this.#stopTimer()
    resetSdkCallQueue(this.#client)
    // Replaced rather than emptied: a repair compares the ledger it started with to this field,
    // and so notices the reset.
    this.#ledger = new Ledger()
    this.#streams.clear()
    this.#lastVisibleAt.clear()
    this.#pass = null
    this.#deferredUntil = 0
    this.#dropBoost()
  }

  notifyConnection(isConnected: boolean) {
    this.#connectedAt = isConnected ? Date.now() : null
    this.#dropBoost()
    this.schedule()
  }

  notifyPublished(uid: MediaUid, type: MediaType) {
    if (isTranslationVoiceUid(uid)) return
    const remote = this.#ledger.open(toUidKey(uid))
    // A repeated notice must not end a recovery or turn a known voice into an arrival.
    const isNew = !remote.published[type]
    remote.published[type] = true
    if (type === 'video' && isNew) remote.videoRecovery = null
    // Sound that appears shortly after connecting belongs to people who were already there. Only
    // what starts after the grace time is put first.
    if (type === 'audio' && isNew && this.#connectedAt !== null)
      remote.isArrival = Date.now() - this.#connectedAt > AUDIO_ARRIVAL_GRACE_MS
    // A page that receives nothing yet gets its first picture without a pause.
    this.schedule(isNew && this.#ledger.subscribed().length === 0 ? 0 : SUBSCRIPTION_PASS_MIN_DELAY_MS)
  }

  notifyUnpublished(uid: MediaUid, type: MediaType) {
    const remote = this.#ledger.remotes.get(toUidKey(uid))
    if (!remote) return
    // The ledger keeps its flags and generation here and no pass is needed; only the stream
    // requests are dropped, since a new publication needs its own.
    if (type === 'video' && this.#client?.canReceiveVideo?.(uid)) {
      // Stays subscribed: only then does the phone's engine notice that the picture is back.
      return this.#streams.forget(remote.uid)
    }
    if (type === 'audio') remote.isArrival = false
    else {
      // Must be read before the flags are cleared below, or the leftover picture would be
      // forgotten.
      remote.isVideoHeld ||= remote.subscribed.video
      remote.videoRecovery = null
      this.#streams.forget(remote.uid)
    }
    remote.published[type] = remote.subscribed[type] = false
    // Makes guards taken before this moment fail, so a subscribe still under way cannot count for
    // the next publication.
    remote.generation[type] += 1
    this.schedule()
  }

  /** The picture is back after a fallback; it is subscribed afresh. */
  notifyRecovered(uid: MediaUid) {
    const remote = this.#ledger.open(toUidKey(uid))
    remote.published.video = true
    // With pictures on, clearing the flag lets the next pass subscribe again. With pictures off,
    // the held mark makes `#markLeftoverVideo` hand the picture to the pass for removal.
    if (this.#options.wishes().videoEnabled) {
      remote.subscribed.video = false
      remote.videoRecovery = { attempts: 0, startedAt: Date.now() }
    } else remote.isVideoHeld = true
    this.schedule()
  }

  notifyLeft(uid: MediaUid) {
    const key = toUidKey(uid)
    this.#ledger.forget(key)
    this.#streams.forget(key)
    this.#lastVisibleAt.delete(key)
    this.schedule()
  }

  setStage(stage: ShownStage) {
    const now = Date.now()
    // Stamps the outgoing layout too, so that the warm time of a tile that disappears starts now
    // and not when it was first shown.
    for (const uid of [...(this.#stage.visible ?? []), ...(stage.visible ?? [])])
      this.#lastVisibleAt.set(uid, now)
    for (const [uid, at] of this.#lastVisibleAt)
      if (now - at > RECENTLY_VISIBLE_WARM_MS) this.#lastVisibleAt.delete(uid)
    this.#stage = stage
    // While nothing is received, the first layout is served without a pause.
    this.schedule(this.#ledger.subscribed().length === 0 ? 0 : SUBSCRIPTION_PASS_MIN_DELAY_MS)
  }

  reportVolumes(levels: ReadonlyMap<string, number>) {
    const { speakers } = this.#ledger
    for (const [uid, level] of levels) {
      if (level < ACTIVE_SPEAKER_MIN_LEVEL) continue
      const score = (speakers.get(uid)?.score ?? 0) * SPEAKER_SCORE_DECAY + level
      speakers.set(uid, { score, lastActiveAt: Date.now() })
    }
    // Phones report so often that restarting the pause each time would postpone the pass forever.
    if (this.#timer === undefined) this.schedule()
  }

  isAudioSubscribed = (uid: string): boolean => this.#ledger.remotes.get(uid)?.subscribed.audio === true
  /**
   * Answers from `subscribed`, not from the record's member of the same name.
   */
  isVideoHeld = (uid: string): boolean => this.#ledger.remotes.get(uid)?.subscribed.video === true

  /** Asks for a pass after a pause; each request starts the pause anew. */
  schedule(delayMs = SUBSCRIPTION_PASS_MIN_DELAY_MS) {
    this.#stopTimer()
    if (!this.#client) return
    // A pending deferral lengthens the wait: with a delay of 0 and 300 ms of deferral left, the
    // pass comes after 300 ms.
    const waitMs = Math.max(delayMs, this.#deferredUntil - Date.now())
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      void this.reconcileNow()
    }, waitMs)
  }

  /** Runs a pass now. While one runs, it is followed by one more. */
  async reconcileNow(): Promise<void> {
    // The zero delay is stretched by `schedule` to the end of the deferral.
    if (Date.now() < this.#deferredUntil) return this.schedule(0)
    if (this.#pass) {
      this.#pass.isOutdated = true
      return
    }
    const pass = { isOutdated: false }
    this.#pass = pass
    let outcome: PassOutcome | null = null
    try {
      // Stale as soon as a reset has cleared the field or a later pass has taken it.
      outcome = await this.#runPass(() => this.#pass !== pass)
    } finally {
      // Also reached when the pass throws, so the field does not stay occupied. A pass from before
      // a reset must leave its successor's entry alone.
      if (this.#pass === pass) this.#endPass(pass.isOutdated, outcome)
    }
  }

  #stopTimer() {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }

  /** Subscribes one remote's sound anew. */
  recoverAudio(uid: string): Promise<boolean> {
    return this.#repair(uid, 'audio', async (remote, isCurrent) => {
      // The old track is withdrawn from the screens before the new subscribe, which may take a
      // while or fail.
      remote.subscribed.audio = false
      this.#showTracks(remote)
      // Wishes may have changed during the unsubscribe, so a new plan decides whether this sound
      // is still wanted.
      if (!this.#plan().desired.get(uid)?.audio) return false
      const client = this.#client
      const { ok } = await subscribeQueued(client, findRemoteUser(client, uid), 'audio')
      if (!ok) return false
      // Looked up again, because the user may have left or been replaced during the wait.
      const user = findRemoteUser(client, uid)
      if (!isCurrent() || !user?.audioTrack) {
        // The ledger does not record this subscription, so it is undone here instead of being left
        // open at the network.
        void unsubscribeQueued(client, user, 'audio')
        return false
      }
      this.#ledger.noteAudioSubscribed(remote)
      this.#showTracks(remote)
      return true
    })
  }

  /** Drops one remote's picture; the next pass subscribes it afresh. */
  recoverVideo(uid: string): Promise<boolean> {
    return this.#repair(uid, 'video', async () => {
      // The fresh subscription has to ask for its size and fallback again.
      this.#streams.forgetRequests(uid)
      this.notifyRecovered(uid)
      return true
    })
  }

  /** Unsubscribes, then goes on unless things changed meanwhile. A second request joins the first. */
  #repair(
    uid: string,
    type: MediaType,
    goOn: (remote: Remote, isCurrent: () => boolean) => Promise<boolean>,
  ) {
    const ledger = this.#ledger
    const remote = ledger.remotes.get(uid)
    // Both callers get the same promise, so the network sees one unsubscribe.
    if (remote?.repairs[type]) return remote.repairs[type]
    const user = findRemoteUser(this.#client, uid)
    if (!remote?.subscribed[type] || !user) return Promise.resolve(false)
    // Taken before the wait. It fails if the remote leaves or this publication ends meanwhile.
    const isUnchanged = ledger.guard(remote, type)
    const isCurrent = () => this.#ledger === ledger && isUnchanged()
    // A failed unsubscribe or a changed remote gives false. Either way the entry is removed and a
    // pass scheduled, which settles whatever the repair left undone.
    remote.repairs[type] = unsubscribeQueued(this.#client, user, type)
      .then(({ ok }) => ok && isCurrent() && goOn(remote, isCurrent))
      .finally(() => {
        delete remote.repairs[type]
        this.schedule()
      })
    return remote.repairs[type]
  }

  async #runPass(isStale: () => boolean): Promise<PassOutcome | null> {
    const client = this.#client
    const ledger = this.#ledger
    // Planned and stored before the first wait, so the pass works from one consistent view. The
    // memory carries over to the next plan even when nothing is carried out.
    const plan = this.#plan()
    ledger.memory = plan.memory
    ledger.evictions += plan.evictions
    this.#options.onBudget(plan.galleryBudget)
    // Without this switch or a connection the plan is only published as a dry run, and no
    // subscription changes.
    if (!isSubscriptionDiagnosticsEnabled() || client?.connectionState !== 'CONNECTED') {
      this.#publishDiagnostics(plan, true)
      return null
    }
    if (!this.#options.wishes().videoEnabled) this.#markLeftoverVideo(client)
    const outcome = await new SubscriptionPass({
      client,
      ledger,
      plan,
      streams: this.#streams,
      hasPinned: this.#stage.pinned.size > 0,
      isSpecial: isServiceUid,
      startsOnLowStream: isPhoneThermalGovernorEnabled(),
      isStale,
      // Lets the pass report tracks through the same path as repairs.
      showTracks: (remote) => this.#showTracks(remote),
    }).run()
    if (outcome.isComplete) this.#publishDiagnostics(plan, false)
    return outcome
  }

  #endPass(isOutdated: boolean, outcome: PassOutcome | null) {
    this.#pass = null
    // Must be set before scheduling, because `schedule` reads it to lengthen the wait. A change
    // takes precedence over a refusal and needs only the normal pause.
    this.#deferredUntil = Date.now() + (outcome?.deferMs ?? 0)
    if (isOutdated || outcome?.again === 'changed') this.schedule()
    else if (outcome?.again === 'refused') this.schedule(REFUSED_RETRY_MS)
  }

  #plan(): SubscriptionPlan {
    const { remotes, speakers, memory } = this.#ledger
    const { videoEnabled, audioHeld, hiddenUids } = this.#options.wishes()
    const client = this.#client
    // Translation voices use places on the same client, so the plan has to count them.
    const voices = client ? sharedPlacesOf(client).translationSubscriptions : new Set<string>()
    const senders = [...remotes.values()].filter(({ published }) => published.audio || published.video)
    const present = client?.connectionState === 'CONNECTED' ? client.remoteUsers : null
    // A set, so a uid that is both in the channel and among the voices counts once. Without a
    // connection it is null, and the gallery is then read with Infinity.
    const uids = present && new Set([...present.map(({ uid }) => toUidKey(uid)), ...voices])
    return planRemoteSubscriptions({
      now: Date.now(),
      published: new Map(
        senders.filter(({ uid }) => !hiddenUids.has(uid)).map(({ uid, published }) => [uid, published]),
      ),
      stage: this.#stage,
      lastVisibleAt: this.#lastVisibleAt,
      speakers,
      memory,
      isSpecial: isServiceUid,
      translationVoices: voices.size,
      baselineBudget: getSubscriptionBudget(),
      galleryBudget: this.#gallery.read(uids?.size ?? Infinity),
      videoEnabled,
      audioHeld,
      device: {
        isRecorder: isRecorderMode(),
        isPhone: isPhoneThermalGovernorEnabled(),
        isReduced: isSubscriptionBudgetReduced(),
      },
    })
  }

  /** With pictures switched off, whatever the network may still hold counts as subscribed, so that the pass drops it. */
  #markLeftoverVideo(client: MediaClient) {
    for (const remote of this.#ledger.remotes.values()) {
      const hasTrack = !!findRemoteUser(client, remote.uid)?.videoTrack
      // A track, a held mark or an unfinished recovery each suggest that the network may still
      // send. Setting the flag makes the ledger differ from a plan without pictures.
      if (hasTrack || remote.isVideoHeld || remote.videoRecovery) remote.subscribed.video = true
      remote.videoRecovery = null
    }
  }

  #showTracks({ uid, subscribed }: Remote) {
    const user = findRemoteUser(this.#client, uid)
    if (!user) return
    // Held sound stays subscribed and is merely shown as no track.
    const hearsAudio = subscribed.audio && !this.#options.wishes().audioHeld
    // Null withdraws the picture. Undefined, when a subscribed picture has no track yet, leaves
    // the member out below, so the receiver keeps what it had.
    const videoTrack = subscribed.video ? user.videoTrack : null
    this.#options.onTrack(user.uid, {
      hasAudio: user.hasAudio,
      hasVideo: user.hasVideo,
      audioTrack: (hearsAudio && user.audioTrack) || null,
      ...(videoTrack !== undefined && { videoTrack }),
    })
  }

  #dropBoost() {
    // The boost has to earn its settling time again, and until the next pass everybody works with
    // the baseline.
    this.#gallery.forget()
    this.#options.onBudget(getSubscriptionBudget())
  }

  /**
   * Sets what the plan wants beside what the ledger says is received. A dry run may show wanted
   * media with nothing received.
   */
  #publishDiagnostics(plan: SubscriptionPlan, dryRun: boolean) {
    const { evictions, subscribeFailures, lastError } = this.#ledger
    const desired = [...plan.desired.values()]
    const actual = this.#ledger.subscribed().map(({ subscribed }) => subscribed)
    const count = (list: Media[], type: MediaType) => list.filter((media) => media[type]).length
    publishSubscriptionDiagnostics({
      enabled: isSubscriptionDiagnosticsEnabled(),
      dryRun,
      desiredAudio: count(desired, 'audio'),
      desiredVideo: count(desired, 'video'),
      actualAudio: count(actual, 'audio'),
      actualVideo: count(actual, 'video'),
      activeSpeakers: plan.activeSpeakerCount,
      visibleCount: plan.visibleCount,
      evictions,
      subscribeFailures,
      lastError,
    })
  }
}
