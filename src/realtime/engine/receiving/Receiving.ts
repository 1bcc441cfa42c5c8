/*
 * Turns the client's events into the state that the session shows about the others. Events update
 * the remote list, the tile marks and the speakers, and are passed on to the subscription manager
 * and, where it exists, to the direct subscriptions. Both take the stage and the inputs as they
 * are at the time and write tracks back to the same list. A reconcile reads the client's users
 * afresh and so repairs what the events left out. Unbinding a client drops tracks and marks but
 * keeps the people, while the end of the session empties the list too.
 */
import { toUidKey, type MediaUid } from '@protocol/mediaUids'
import { createLiveRecord } from '@/lib/live/Live'
import { isRecorderMode } from '@/lib/live/recorderMode'
import { logger } from '@/lib/logging/logger'
import { logMediaTrace } from '@/realtime/local-media/surfaces/mediaTrace'
import { readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { RemoteUser, UserInfoUpdate } from '@/realtime/media/MediaClient'
import type { MediaType } from '@/realtime/media/tracks'
import type { ClientBinding, Engine } from '../core/Engine'
import { createNetworkQualityQueue } from '../health/createNetworkQualityQueue'
import { findRemoteUser } from '../queue/subscriptionQueue'
import type { TileMarks } from '../session/participantTiles'
import type { VideoWishes } from '../session/RealtimeSession'
import { setSubscriptionThermalLevel } from '../subscriptions/budget'
import { isSubscriptionDiagnosticsEnabled } from '../subscriptions/diagnostics'
import { SubscriptionManager, UNKNOWN_STAGE } from '../subscriptions/SubscriptionManager'
import { findHiddenUids } from './backstage'
import { DirectSubscriptions } from './DirectSubscriptions'
import { RecorderDeadVideo } from './RecorderDeadVideo'
import { mediaOf, RemoteUserList } from './RemoteUserList'
import { Speakers } from './Speakers'

/** Reconciles that run by the clock are not logged. */
const ROUTINE_REASONS = ['interval', 'post-join']
/**
 * These sets are shared by every reset and must not be changed in place, which is why #mark edits
 * a copy.
 */
const NO_MARKS: TileMarks = { videoFallback: new Set(), videoNotArriving: new Set(), linkBroken: new Set() }

/**
 * A missing list gives an empty set, and uids whose key comes out empty are left out.
 */
const toKeySet = (uids: Iterable<MediaUid> | null | undefined) =>
  new Set([...(uids ?? [])].map(toUidKey).filter(Boolean))

/** Everything that comes from the others: who is there, what they send, what of it is received, and who speaks. */
export class Receiving {
  readonly speakers: Speakers
  readonly manager: SubscriptionManager
  /** Null while the manager is in charge. */
  readonly direct: DirectSubscriptions | null
  readonly marks = createLiveRecord(NO_MARKS)
  readonly #engine: Engine
  readonly #list: RemoteUserList
  readonly #deadVideo = new RecorderDeadVideo()
  /**
   * Lays the new reports over the known ones in a fresh map, so that whoever has no report this
   * time keeps the last one.
   */
  readonly #qualities = createNetworkQualityQueue((reports) => {
    const { state } = this.#engine
    state.patch({ networkQualities: new Map([...state.get().networkQualities, ...reports]) })
  })

  constructor(engine: Engine) {
    this.#engine = engine
    // The method is handed over unbound, which works because it is an arrow function held in a
    // field.
    this.#list = new RemoteUserList(engine, this.#deadVideo.isHidden)
    this.speakers = new Speakers(engine)
    this.manager = new SubscriptionManager({
      // Evaluated at each call, so the manager sees the inputs and hidden uids of that moment and
      // not those of construction.
      wishes: () => ({
        ...engine.inputs.get(),
        audioHeld: engine.isAudioHeld(),
        hiddenUids: findHiddenUids(engine.inputs.get()),
      }),
      onTrack: (uid, media) => this.#list.upsertRemoteUser(uid, media),
      onBudget: (subscriptionBudget) => engine.state.patch({ subscriptionBudget }),
    })
    // The manager is built in either case, since it also holds the stage that the direct
    // subscriptions read.
    this.direct = isSubscriptionDiagnosticsEnabled()
      ? null
      : new DirectSubscriptions(engine, this.#list, () => this.manager.stage)
    engine.events.clientBound.subscribe((binding) => this.#bind(binding))
    engine.events.sessionEnded.subscribe(() => this.#forgetChannel())
    engine.thermalLevel.subscribe(() => {
      if (setSubscriptionThermalLevel(engine.thermalLevel.get())) void this.manager.reconcileNow()
    })
    this.#followWishes()
  }

  setDesiredVideoUids = (uids: Iterable<MediaUid> | null, wishes: VideoWishes = {}) => {
    // The default of NaN fails the isFinite test below, so a missing count becomes null, while a
    // count of -1 becomes 0.
    const { visibleCameraCount = Number.NaN, totalCameraParticipants = 0 } = wishes
    // Null uids lead to the unknown stage. An empty list is different: it is a known stage that
    // shows nobody.
    const stage = uids && {
      visible: toKeySet(uids),
      pinned: toKeySet(wishes.highUids),
      warm: toKeySet(wishes.warmUids),
      visibleCameraCount: Number.isFinite(visibleCameraCount) ? Math.max(0, visibleCameraCount) : null,
      totalCameraParticipants,
    }
    this.manager.setStage(stage ?? UNKNOWN_STAGE)
    void this.direct?.reconcile()
  }

  showNativeLevels = (levels: ReadonlyMap<string, number>) => {
    this.speakers.show(levels)
    this.manager.reportVolumes(levels)
  }

  /** Reads the client's users again, in case an event was missed. */
  reconcileRemoteUsers = async (reason: string): Promise<void> => {
    const { client, life } = this.#engine
    if (client?.connectionState !== 'CONNECTED' || life.isLeaving) return
    const users = this.#list.present()
    if (!ROUTINE_REASONS.includes(reason))
      logger.warn(
        '[Agora] reconcile:',
        reason,
        users.map(({ uid }) => uid),
      )
    if (isRecorderMode()) {
      const statistics = readSafely(() => client.getRemoteVideoStats()) ?? {}
      // Has to come before the upserts below, because they ask this watcher whether a picture is
      // to be hidden.
      this.#deadVideo.check(users, statistics, this.marks.get().videoFallback)
    }
    for (const user of users) {
      if (user.hasAudio) this.manager.notifyPublished(user.uid, 'audio')
      if (user.hasVideo || client.canReceiveVideo?.(user.uid)) this.manager.notifyPublished(user.uid, 'video')
      this.#list.upsertRemoteUser(user.uid, mediaOf(user))
    }
    // People who left unnoticed are removed before the subscriptions are gone over.
    this.#prune()
    await Promise.all([this.manager.reconcileNow(), this.direct?.reconcile()])
  }

  #followWishes() {
    const { inputs } = this.#engine
    // Inputs change for many reasons, and only these values affect what is received. They are
    // joined to one string for comparison: video on, sound not held and one hidden uid 2000000
    // give "true,false,2000000".
    const describe = () => {
      const { videoEnabled, audioHeld } = inputs.get()
      return [videoEnabled, audioHeld, ...findHiddenUids(inputs.get())].join()
    }
    let known = describe()
    inputs.subscribe(() => {
      if (describe() === known) return
      known = describe()
      this.manager.schedule()
      void this.direct?.reconcile()
    })
  }

  #bind(binding: ClientBinding) {
    const { manager } = this
    const { on, onUnbind } = binding
    manager.setClient(binding.client)
    this.speakers.bind(binding, (levels) => manager.reportVolumes(levels))
    on('user-joined', (user) => this.#onJoined(user))
    on('native-video-selection-change', () => manager.schedule())
    on('user-left', (user, reason) => this.#onLeft(user, reason))
    on('user-published', (user, type) => this.#onPublished(user.uid, type))
    on('user-unpublished', (user, type) => this.#onUnpublished(user.uid, type))
    on('user-info-updated', (uid, update) => this.#onUserInfo(uid, update))
    on('stream-fallback', (uid, change) => this.#onFallback(uid, change))
    on('media-reconnect-start', (uid) => this.#mark('linkBroken', uid, true))
    on('media-reconnect-end', (uid) => this.#mark('linkBroken', uid, false))
    on('network-quality', (quality) => this.#qualities.enqueue(this.#engine.localUid() ?? 'local', quality))
    on('remote-network-quality', (quality) => this.#qualities.enqueue(quality.uid, quality))
    on('connection-state-change', (state) => {
      // Only a full disconnect gives up the tracks. The marks for broken links are cleared at
      // every change of state, and the manager hears of the state last, after the reset.
      if (state === 'DISCONNECTED') this.#forgetSubscriptions()
      this.marks.patch({ linkBroken: NO_MARKS.linkBroken })
      manager.notifyConnection(state === 'CONNECTED')
    })
    onUnbind((isSwap) => {
      this.#forgetSubscriptions()
      this.#qualities.clear()
      manager.setClient(null)
      // During a swap the thermal level is kept for the client that follows.
      if (!isSwap) this.#engine.thermalLevel.set(0)
    })
  }

  #onJoined(user: RemoteUser) {
    this.#list.upsertRemoteUser(user.uid, mediaOf(user))
    // A join by itself only lists the user. Subscribing starts here only if the client says that
    // it can receive the picture already.
    if (!this.#engine.client?.canReceiveVideo?.(user.uid)) return
    this.manager.notifyPublished(user.uid, 'video')
    void this.direct?.reconcile()
  }

  #onPublished(uid: MediaUid, type: MediaType) {
    const user = findRemoteUser(this.#engine.client, uid)
    if (!user || !this.#list.isListed(uid)) return
    logMediaTrace('agora-user-published', { uid, mediaType: type })
    if (type === 'video') this.#mark('videoFallback', uid, false)
    this.manager.notifyPublished(uid, type)
    // The flag from the event comes last, so it wins even if the user object still says false.
    this.#list.upsertRemoteUser(uid, { ...mediaOf(user), [type === 'audio' ? 'hasAudio' : 'hasVideo']: true })
    void this.direct?.reconcile()
  }

  #onUnpublished(uid: MediaUid, type: MediaType) {
    if (!findRemoteUser(this.#engine.client, uid)) return
    this.#mark('linkBroken', uid, false)
    this.manager.notifyUnpublished(uid, type)
    // The direct subscriptions keep notes about pictures only, so an ended sound leaves nothing to
    // forget there.
    if (type === 'video') this.direct?.forget(toUidKey(uid))
    const gone =
      type === 'audio' ? { hasAudio: false, audioTrack: null } : { hasVideo: false, videoTrack: null }
    this.#list.upsertRemoteUser(uid, gone)
  }

  /** A mute is shown at once, before the network ends the publication. */
  #onUserInfo(uid: MediaUid, update: UserInfoUpdate) {
    const user = findRemoteUser(this.#engine.client, uid)
    if (!user) return
    if (update === 'camera-announced') this.#list.upsertRemoteUser(uid, mediaOf(user))
    else if (update === 'mute-audio') this.#onUnpublished(uid, 'audio')
    else if (update === 'unmute-audio') this.#onPublished(uid, 'audio')
    else if (update === 'unmute-video' || update === 'enable-local-video')
      this.#list.upsertRemoteUser(uid, { ...mediaOf(user), hasVideo: true })
    else {
      // Whatever update is left ends the picture. Only the flag falls: the listed track stays,
      // whereas #onUnpublished sets it to null.
      this.#mark('videoFallback', uid, false)
      this.#list.upsertRemoteUser(uid, { hasVideo: false })
    }
  }

  #onFallback(uid: MediaUid, change: 'fallback' | 'recover') {
    // Set before the user is looked up, so the mark also changes for a uid that the client does
    // not know.
    this.#mark('videoFallback', uid, change === 'fallback')
    const user = findRemoteUser(this.#engine.client, uid)
    if (change === 'fallback' || !user) return
    this.#list.upsertRemoteUser(uid, { ...mediaOf(user), hasVideo: true })
    this.manager.notifyRecovered(uid)
    // Has to be noted before the reconcile, which would otherwise pass over a remote that still
    // has its old track.
    this.direct?.noteRecovered(toUidKey(uid))
    void this.direct?.reconcile()
  }

  #onLeft({ uid }: RemoteUser, reason: string) {
    if (!this.#list.isListed(uid)) return
    if (!this.#engine.life.isLeaving) logger.warn('[Agora] user-left:', uid, 'reason:', reason)
    // The uid is handed on because the client's own list may still contain the user at this
    // moment.
    this.#prune(toUidKey(uid))
  }

  #mark(name: keyof TileMarks, uid: MediaUid | undefined, isSet: boolean) {
    const uids = new Set(this.marks.get()[name])
    // Returns before the patch when the mark already stands as wanted, so repeated events cause no
    // new sets.
    if (uids.has(toUidKey(uid)) === isSet) return
    if (isSet) uids.add(toUidKey(uid))
    else uids.delete(toUidKey(uid))
    this.marks.patch({ [name]: uids })
  }

  /** Forgets whoever is no longer in the channel. */
  #prune(departed?: string) {
    const present = toKeySet(this.#list.present().map(({ uid }) => uid))
    if (departed) present.delete(departed)
    // Goes over the listed users, since the departed are no longer among those present. It has to
    // run before the retain below, which takes them out of this list.
    for (const { uid } of this.#engine.state.get().remoteUsers) {
      if (present.has(toUidKey(uid))) continue
      this.manager.notifyLeft(uid)
      this.direct?.forget(toUidKey(uid))
      this.#mark('linkBroken', uid, false)
      this.#mark('videoFallback', uid, false)
    }
    this.#list.retain((uid) => present.has(uid))
    // The own uid joins the set only after the list of remotes is cut, so that the page's own
    // level and network quality survive.
    this.#retainMeasures(present.add(toUidKey(this.#engine.localUid())))
  }

  #retainMeasures(uids: ReadonlySet<string>) {
    const { state } = this.#engine
    this.speakers.retain(uids)
    this.#qualities.retain(uids)
    const kept = [...state.get().networkQualities].filter(([uid]) => uids.has(uid))
    if (kept.length < state.get().networkQualities.size) state.patch({ networkQualities: new Map(kept) })
  }

  /** The tracks end with the connection. The people stay listed, so that a rejoin does not shuffle the stage. */
  #forgetSubscriptions() {
    this.manager.reset()
    this.direct?.reset()
    this.marks.set(NO_MARKS)
    // Each upsert puts a new array into the state, so the loop keeps walking the one it started
    // with.
    for (const { uid } of this.#engine.state.get().remoteUsers)
      this.#list.upsertRemoteUser(uid, { audioTrack: null, videoTrack: null })
  }

  #forgetChannel() {
    // Emptying the list first leaves #forgetSubscriptions no records to patch one by one.
    this.#list.retain(() => false)
    this.#forgetSubscriptions()
    this.#qualities.clear()
    // With an empty set even the page's own level and quality go.
    this.#retainMeasures(new Set())
  }
}
