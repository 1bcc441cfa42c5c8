/*
 * Brings the client's real subscriptions in line with a finished plan, one awaited queue call
 * after another. Unwanted hosts go first, which frees their places; then missing sound and
 * pictures are added, while pictures whose sound stays are dropped late. Results are noted on the
 * ledger's remotes, whose flags tell the later steps what is left to do. A reset, a deferral or a
 * newcomer ends the run early through an exception that stays inside it, and the outcome tells the
 * caller whether to go again.
 */
import { isScreenShareUid } from '@protocol/mediaUids'
import { isPhoneThermalGovernorEnabled } from '@/lib/platform/device'
import type { MediaClient, RemoteUser } from '@/realtime/media/MediaClient'
import type { MediaType } from '@/realtime/media/tracks'
import {
  findRemoteUser,
  massUnsubscribeQueued,
  subscribeQueued,
  unsubscribeQueued,
  type SdkOpReason,
  type SdkOpResult,
} from '../queue/subscriptionQueue'
import { getSubscriptionBudget } from './budget'
import type { Ledger, Remote } from './Ledger'
import type { SubscriptionPlan } from './planner'
import type { StreamChoices } from './StreamChoices'
import { sharedPlacesOf } from './translationVoices'

/** How long the next pass waits when the client was not ready. */
const DEFERRALS_MS: Partial<Record<SdkOpReason, number>> = {
  not_connected: 1_000,
  timeout: 3_000,
  client_stalled: 3_000,
}
/** How many new pictures may run ahead of the ones they replace; a phone has no decoders to spare. */
const VIDEO_LEAD = { phone: 0, computer: 16 }
const VIDEO_RECOVERY = { retries: 2, withinMs: 5_000 }
const BOTH = ['audio', 'video'] as const

export interface PassContext {
  client: MediaClient
  ledger: Ledger
  plan: SubscriptionPlan
  streams: StreamChoices
  hasPinned: boolean
  isSpecial: (uid: string) => boolean
  startsOnLowStream: boolean
  /** The manager was reset since the pass began. */
  isStale: () => boolean
  /** Tells the engine which tracks of the remote are received now. */
  showTracks: (remote: Remote) => void
}

/**
 * Filled in as the pass goes, so an early end still reports what was learnt. A complete pass can
 * ask for another one too: a refused subscribe sets `again` but does not stop the steps after it.
 */
export interface PassOutcome {
  /** False when the pass ended early. */
  isComplete: boolean
  /** What asks for another pass: something changed meanwhile, or the network refused a subscribe. */
  again: 'changed' | 'refused' | null
  /** No pass may run for this long. */
  deferMs: number
}

/**
 * Unwinds the nested steps from wherever they are; `run` turns it into a normal outcome and lets
 * other errors through.
 */
class PassEnded extends Error {}

/** Moves the client's subscriptions towards one plan: drops what is not wanted, then adds what is missing. */
export class SubscriptionPass {
  readonly #context: PassContext
  readonly #outcome: PassOutcome = { isComplete: false, again: null, deferMs: 0 }
  /**
   * Taken before the first wait and compared by identity, so that a remote who comes during the
   * pass stands out.
   */
  readonly #knownArrivals: ReadonlySet<Remote>
  /** Pictures to drop while their sound stays; dropped late, so that the stage is not empty. */
  readonly #videoDrops: Remote[] = []
  /**
   * New pictures added minus old ones dropped to make up for them.
   */
  #videoLead = 0

  constructor(context: PassContext) {
    this.#context = context
    this.#knownArrivals = new Set(this.#arrivals())
  }

  async run(): Promise<PassOutcome> {
    try {
      await this.#dropUnwanted()
      await this.#addMissing()
      await this.#dropTogether('mass video unsubscribe', this.#videoDrops, 'video')
      // `#drop` skips those whose flag the joint call has already cleared.
      for (const remote of this.#videoDrops) await this.#drop(remote, 'video')
      this.#outcome.isComplete = true
    } catch (error) {
      if (!(error instanceof PassEnded)) throw error
    }
    return this.#outcome
  }

  #arrivals = () => [...this.#context.ledger.remotes.values()].filter((remote) => remote.isArrival)
  #userOf = ({ uid }: Remote) => findRemoteUser(this.#context.client, uid)
  #wants = ({ uid }: Remote, type: MediaType) => this.#context.plan.desired.get(uid)?.[type] === true

  /** Waits for a queued call. Ends the pass when the manager was reset or the client is not ready. */
  async #call(operation: string, call: Promise<SdkOpResult>): Promise<boolean> {
    const { ok, reason } = await call
    const { ledger, isStale } = this.#context
    // After a reset not even a successful result may be noted, so this comes before `ok` is looked
    // at.
    if (isStale()) throw new PassEnded()
    if (ok) return true
    const isSubscribe = operation.startsWith('subscribe')
    const isRefused = isSubscribe && reason === 'sdk_error'
    const deferMs = DEFERRALS_MS[reason] ?? 0
    ledger.lastError = `${operation} ${deferMs || isSubscribe ? 'deferred' : 'failed'} (${reason})`
    if (isRefused) ledger.subscribeFailures += 1
    // A refusal does not hide an earlier 'changed', while any other failure replaces 'refused'.
    this.#outcome.again = isRefused ? (this.#outcome.again ?? 'refused') : 'changed'
    this.#outcome.deferMs = deferMs
    // A `timeout` gives 3,000 here and ends the pass; `sdk_error` gives 0, so the remaining
    // remotes still get their turn.
    if (deferMs) throw new PassEnded()
    return false
  }

  async #dropUnwanted() {
    const { ledger, plan } = this.#context
    const unplanned = ledger.subscribed().filter(({ uid }) => !plan.desired.has(uid))
    await this.#dropTogether('mass unsubscribe', unplanned)
    // Read anew: hosts that the joint call dropped have no flags left, the others go one by one.
    for (const remote of ledger.subscribed()) {
      const dropsAudio = remote.subscribed.audio && !this.#wants(remote, 'audio')
      const dropsVideo = remote.subscribed.video && !this.#wants(remote, 'video')
      // With both media unwanted, undefined drops the whole host in one call instead of two.
      if (dropsAudio) await this.#drop(remote, dropsVideo ? undefined : 'audio')
      else if (dropsVideo && this.#wants(remote, 'audio')) this.#videoDrops.push(remote)
      else if (dropsVideo) await this.#drop(remote, 'video')
    }
  }

  /** Drops many in one call, if the client can. The others are dropped one by one afterwards. */
  async #dropTogether(operation: string, remotes: readonly Remote[], mediaType?: MediaType) {
    const { client, ledger } = this.#context
    const media = mediaType ? [mediaType] : BOTH
    const entries = remotes.flatMap((remote) => {
      const user = media.some((type) => remote.subscribed[type]) && this.#userOf(remote)
      // The guard is taken before the call, so that a change during the wait can be noticed
      // afterwards.
      return user ? [{ remote, user, isUnchanged: ledger.guard(remote, ...media) }] : []
    })
    if (entries.length < 2 || !client.massUnsubscribe) return
    const list = entries.map(({ user }) => ({ user, ...(mediaType && { mediaType }) }))
    if (!(await this.#call(operation, massUnsubscribeQueued(client, list)))) return
    for (const { remote, isUnchanged } of entries) {
      if (!isUnchanged()) this.#outcome.again = 'changed'
      this.#noteDropped(remote, media)
    }
  }

  async #drop(remote: Remote, mediaType?: MediaType) {
    if (mediaType && !remote.subscribed[mediaType]) return
    const user = this.#userOf(remote)
    const operation = `unsubscribe ${mediaType ?? 'host'}`
    // A remote that the client no longer knows needs no call, only its flags cleared. After a
    // failed call the flags stay, so the ledger still shows the subscription.
    if (user && !(await this.#call(operation, unsubscribeQueued(this.#context.client, user, mediaType))))
      return
    this.#noteDropped(remote, mediaType ? [mediaType] : BOTH)
  }

  #noteDropped(remote: Remote, media: readonly MediaType[]) {
    for (const type of media) remote.subscribed[type] = false
    // These belong to the picture that is gone; left in place, they would carry over to the
    // remote's next one.
    if (media.includes('video')) {
      remote.isVideoHeld = false
      remote.videoRecovery = null
      this.#context.streams.forgetRequests(remote.uid)
    }
    this.#context.showTracks(remote)
  }

  async #addMissing() {
    const { ledger, plan } = this.#context
    const lacksVideo = (remote: Remote) => Number(this.#wants(remote, 'video') && !remote.subscribed.video)
    // The sort is stable: remotes that lack a picture come first, and both groups keep the order
    // of the plan.
    const remotes = [...plan.desired.keys()]
      .flatMap((uid) => ledger.remotes.get(uid) ?? [])
      .toSorted((one, other) => lacksVideo(other) - lacksVideo(one))

    // Newcomers are heard before any picture is fetched; sound still missing for others waits for
    // the last loop.
    for (const remote of remotes) if (remote.isArrival) await this.#add(remote, 'audio')
    for (const remote of remotes) {
      this.#yieldToNewArrival()
      await this.#keepPaceWithDrops()
      await this.#add(remote, 'video')
      this.#chooseStream(remote)
    }
    for (const remote of remotes) {
      this.#yieldToNewArrival()
      await this.#add(remote, 'audio')
    }
  }

  #yieldToNewArrival() {
    // Someone who arrived meanwhile would wait behind all the pictures for their sound, so the
    // pass ends and asks for another, which can serve them first.
    if (this.#arrivals().every((remote) => this.#knownArrivals.has(remote))) return
    this.#outcome.again = 'changed'
    throw new PassEnded()
  }

  async #keepPaceWithDrops() {
    const lead = isPhoneThermalGovernorEnabled() ? VIDEO_LEAD.phone : VIDEO_LEAD.computer
    // On a phone the first new picture raises the count from 0 to 1; as 1 > 0, one old picture
    // goes before the next is added. On a computer this starts once 17 are ahead. With no drops
    // left, adding simply goes on.
    const next = this.#videoLead > lead && this.#videoDrops.shift()
    if (!next) return
    this.#videoLead -= 1
    await this.#drop(next, 'video')
  }

  async #add(remote: Remote, type: MediaType) {
    if (!this.#wants(remote, type) || remote.subscribed[type] || remote.repairs[type]) return
    const user = this.#userOf(remote)
    // During a recovery, or when the client says it can receive the picture, the subscribe is
    // tried even if `hasVideo` is false.
    const mayHaveVideo = remote.videoRecovery !== null || this.#context.client.canReceiveVideo?.(remote.uid)
    const isSent = type === 'audio' ? user?.hasAudio : user?.hasVideo || mayHaveVideo
    if (!user || !isSent || !this.#hasPlaceFor(remote)) return
    const { client, ledger, showTracks } = this.#context
    const isUnchanged = ledger.guard(remote, type)
    const endLowStart = type === 'video' ? this.#startOnLow(remote, user) : null
    if (!(await this.#call(`subscribe ${type}`, subscribeQueued(client, user, type)))) return endLowStart?.()
    // If the remote changed during the wait, the result is not marked as subscribed and another
    // pass decides.
    if (!isUnchanged()) {
      this.#outcome.again = 'changed'
      return
    }
    if (type === 'audio') ledger.noteAudioSubscribed(remote)
    else this.#noteVideoSubscribed(remote, endLowStart)
    showTracks(remote)
  }

  /** A pass follows by itself when a place becomes free. */
  #hasPlaceFor({ subscribed }: Remote): boolean {
    const { client, ledger } = this.#context
    // The ceiling counts uids, not tracks: 43 hosts and 2 translation voices fill 45 places, so a
    // new host waits, while a host with sound may still add a picture.
    const taken = ledger.subscribed().length + sharedPlacesOf(client).translationSubscriptions.size
    if (subscribed.audio || subscribed.video || taken < getSubscriptionBudget().HARD_CEILING) return true
    ledger.lastError = 'new host deferred at hard ceiling'
    return false
  }

  #startOnLow({ uid }: Remote, user: RemoteUser) {
    const { client, streams, startsOnLowStream, isSpecial } = this.#context
    if (user.videoTrack || client.isNativeEngineClient) return null
    return startsOnLowStream || isSpecial(uid) ? streams.startOnLow(client, user.uid) : null
  }

  #noteVideoSubscribed(remote: Remote, endLowStart: (() => void) | null) {
    // Looked up again, because the user seen before the call may have had no track yet.
    const track = this.#userOf(remote)?.videoTrack
    const recovery = remote.videoRecovery
    if (recovery && !track) {
      const isInTime = Date.now() - recovery.startedAt < VIDEO_RECOVERY.withinMs
      if (isInTime && recovery.attempts < VIDEO_RECOVERY.retries) {
        // Counting from 0 and within the time limit, two results without a track ask for a retry
        // and the third gives up. The picture stays unsubscribed in the ledger each time.
        recovery.attempts += 1
        this.#outcome.again = 'changed'
      } else remote.videoRecovery = null
      return
    }
    remote.subscribed.video = true
    remote.isVideoHeld = false
    remote.videoRecovery = null
    this.#videoLead += 1
    if (endLowStart) track?.on('first-frame-decoded', endLowStart)
  }

  #chooseStream(remote: Remote) {
    const { client, plan, streams, hasPinned, isSpecial } = this.#context
    // Pictures from earlier passes are included, so a new plan can change their stream without a
    // new subscribe.
    const user = remote.subscribed.video && this.#wants(remote, 'video') && this.#userOf(remote)
    if (!user || (client.isNativeEngineClient && !user.hasVideo)) return
    streams.apply(client, user.uid, {
      isScreen: isScreenShareUid(remote.uid),
      isHighStreamUid: plan.hiSet.has(remote.uid),
      hasPinned,
      lowStreamAllowed: plan.lowStreamAllowed,
      audioOnlyAllowed: plan.audioOnlyFallbackAllowed && !isSpecial(remote.uid),
    })
  }
}
