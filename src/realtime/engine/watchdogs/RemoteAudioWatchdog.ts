/*
 * On each tick, compares the received bytes, mute state and output level of the subscribed remotes
 * with what it remembers from earlier ticks, and carries out the remedy that the rules pick. The
 * counters live in one map by uid key; a look at a remote updates them in place before the remedy
 * is chosen, because the rules read them. Replays and player restarts are announced as events for
 * other code to act on. A re-subscription outlives the tick that began it, so a flag on the entry
 * keeps later ticks from beginning a second one.
 */
import { isServiceUid, isTranslationVoiceUid, toBaseUid, toUidKey } from '@protocol/mediaUids'
import { logger } from '@/lib/logging/logger'
import { getNativePlatform, isMobileRuntime, isNativeApp } from '@/lib/platform/device'
import { getSdkMediaStreamTrack, readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { RemoteUser } from '@/realtime/media/MediaClient'
import type { RemoteAudioStatistics } from '@/realtime/media/statistics'
import {
  announceAudioEvent,
  NATIVE_AUDIO_ROUTE_EVENT,
  REMOTE_AUDIO_REPLAY_EVENT,
} from '@/realtime/playback/audioEvents'
import {
  isExternalAudioInterrupted,
  resumeStageAudio,
  unlockStageAudio,
} from '@/realtime/playback/stageAudio'
import type { Engine } from '../core/Engine'
import { createRemoteMuteTracker } from '../health/createRemoteMuteTracker'
import type { Receiving } from '../receiving/Receiving'
import { isMicMutedInRoom } from '../session/participantTiles'
import { SILENT_TICK_MEMORY_MS } from '../timings'
import { FlatlineProbe } from './FlatlineProbe'
import {
  chooseAudioRemedy,
  isAudioStalled,
  NO_TROUBLE,
  RESUBSCRIBE_STEP_MS,
  trackByteStall,
  type AudioFacts,
  type AudioTrouble,
} from './remoteAudioRules'

const TAG = '[Agora] Remote-audio watchdog:'
/**
 * Time without a break in which the remedy must be 'healthy' before the count of re-subscriptions
 * is cleared.
 */
const HEALTHY_RESET_MS = 60_000
const OUTPUT_SAMPLE_GAP_MS = 30_000
/** On a scale from 0 to 100. */
const AUDIBLE_RECEIVE_LEVEL = 5

interface Watched extends AudioTrouble {
  healthySince?: number | undefined
  isStallLogged?: boolean
  lastSilentAt?: number
  lastSampleAt?: number
}

/** Finds remote sound that stalls or plays silent, and goes from a replay to a new subscription. */
export class RemoteAudioWatchdog {
  readonly #engine: Engine
  readonly #receiving: Receiving
  readonly #watched = new Map<string, Watched>()
  /**
   * The probe's callback goes straight to #resubscribe, so its attempts neither add to a remote's
   * `resubscribes` nor set `isRecovering`.
   */
  readonly #probe = new FlatlineProbe((uid) => this.#resubscribe(uid))
  readonly #mutes = createRemoteMuteTracker({
    onInterruptionStart: () => {
      if (!this.#onlyListens()) return
      logger.warn(
        '[Agora] Remote audio OS-muted (phone call / audio-focus loss) - watching for the session to return',
      )
    },
    onInterruptionEnd: () => {
      if (!this.#onlyListens()) return
      logger.warn('[Agora] OS returned remote audio (call ended) - restoring playback')
      resumeStageAudio({ retry: true })
      announceAudioEvent(REMOTE_AUDIO_REPLAY_EVENT)
    },
  })

  constructor(engine: Engine, receiving: Receiving) {
    this.#engine = engine
    this.#receiving = receiving
  }

  /** A page with a microphone notices an interruption there first. */
  #onlyListens = () => this.#engine.life.isLive && !this.#engine.tracks.audioTrack

  tick() {
    const { life, client, inputs } = this.#engine
    if (!life.isLive || client?.connectionState !== 'CONNECTED') return
    readSafely(unlockStageAudio)
    // Without statistics, the byte counters keep their values, so a failed read does not count as
    // a stall.
    const statistics = readSafely(() => client.getRemoteAudioStats()) ?? {}
    const { direct, manager } = this.#receiving
    // With the manager, a remote counts as subscribed even when its track is absent. That lets
    // `missingTrackTicks` grow for it.
    const users = client.remoteUsers.filter(({ uid, hasAudio, audioTrack }) => {
      const isSubscribed = direct ? !!audioTrack : manager.isAudioSubscribed(toUidKey(uid))
      return hasAudio && isSubscribed && !isTranslationVoiceUid(uid)
    })
    const uids = users.map(({ uid }) => toUidKey(uid))
    const isExpected = (uid: string) => !isMicMutedInRoom(inputs.get().participants, toUidKey(toBaseUid(uid)))

    // Must run before the looks below, which overwrite `lastReceiveBytes`. A remote seen for the
    // first time has no earlier count, so it is not flat.
    const flows = uids.flatMap((uid) => {
      const bytes = statistics[uid]?.receiveBytes
      const isCounted = bytes !== undefined && !isServiceUid(uid) && isExpected(uid)
      return isCounted ? [{ uid, bytes, isFlat: bytes === this.#watched.get(uid)?.lastReceiveBytes }] : []
    })
    const isFlatline = this.#probe.tick(flows)
    for (const user of users)
      if (isExpected(toUidKey(user.uid))) this.#look(user, statistics[toUidKey(user.uid)], isFlatline)
    // An entry with a running recovery stays although its remote has dropped out of the list:
    // #recover still writes to it, and a fresh entry would lose the number of attempts.
    for (const [uid, { isRecovering }] of this.#watched)
      if (!uids.includes(uid) && !isRecovering) this.#watched.delete(uid)
    this.#mutes.pruneTo(new Set(uids))
  }

  #look(user: RemoteUser, stat: RemoteAudioStatistics | undefined, isFlatline: boolean) {
    const uid = toUidKey(user.uid)
    // Copied, because the entry is changed in place and NO_TROUBLE is shared by all remotes.
    const watched = this.#watched.get(uid) ?? { ...NO_TROUBLE }
    this.#watched.set(uid, watched)
    const sound = getSdkMediaStreamTrack(user.audioTrack)
    const isGone = !sound || sound.readyState === 'ended'
    const isMuted = !isGone && sound.muted
    const facts: AudioFacts = {
      isGone,
      isRendering: !!user.audioTrack?.isPlaying,
      isAudible: (stat?.receiveLevel ?? 0) >= AUDIBLE_RECEIVE_LEVEL,
      isMobile: isMobileRuntime(),
      isFlatline,
      isInterrupted: this.#mutes.isInterrupted(),
      now: Date.now(),
    }
    // With 9000 bytes before and a count of 1, another 9000 gives 2, and 9500 gives 0. A missing
    // number leaves both values as they were.
    const bytes = trackByteStall({
      receiveBytes: stat?.receiveBytes,
      previousReceiveBytes: watched.lastReceiveBytes,
      previousByteStallTicks: watched.byteStallTicks,
    })
    watched.byteStallTicks = bytes.byteStallTicks
    watched.lastReceiveBytes = bytes.previousReceiveBytes
    watched.mutedTicks = isMuted ? watched.mutedTicks + 1 : 0
    watched.missingTrackTicks = user.audioTrack ? 0 : watched.missingTrackTicks + 1

    const localLevel = readSafely(() => user.audioTrack?.getVolumeLevel()) ?? 0
    const sample = { uid, receiveLevel: stat?.receiveLevel, localLevel }
    // Needs the `byteStallTicks` of this tick, so it comes after the update above. When the output
    // cannot be judged, the silence has to build up again from 0.
    if (!isGone && !isMuted && facts.isRendering && this.#judgesOutput())
      this.#countSilence(watched, facts, sample)
    else watched.silentTicks = 0
    if (facts.isMobile) this.#mutes.update(uid, { muted: isMuted, gone: isGone })
    this.#logStall(uid, watched, facts)
    this.#treat(watched, facts, sample)
  }

  /** Android's web view can play a stream into nothing. */
  #judgesOutput(): boolean {
    if (!isNativeApp() || getNativePlatform() !== 'android' || document.visibilityState !== 'visible')
      return false
    // In these states silence is expected and says nothing about the player.
    return (
      !this.#engine.inputs.get().speakerMuted && !isExternalAudioInterrupted() && !this.#mutes.isInterrupted()
    )
  }

  #countSilence(watched: Watched, { isAudible, now }: AudioFacts, sample: { localLevel: number }) {
    const bytesAdvancing = watched.byteStallTicks === 0
    // Without an earlier silent tick the difference is 0, so nothing is forgotten. Otherwise,
    // silent ticks too far apart do not add up.
    const isForgotten = now - (watched.lastSilentAt ?? now) > SILENT_TICK_MEMORY_MS
    if (sample.localLevel > 0 || isForgotten) watched.silentTicks = 0
    // A pause in speech adds nothing to the count and does not clear it.
    if (!isAudible) return
    // Silence counts against the player only while bytes move; without new bytes it is a stall,
    // which has its own counter.
    if (bytesAdvancing && sample.localLevel === 0) {
      watched.silentTicks += 1
      watched.lastSilentAt = now
    }
    // The -Infinity lets the first sample of a remote through at once; after that, one goes out
    // per gap at most.
    if (now - (watched.lastSampleAt ?? -Infinity) < OUTPUT_SAMPLE_GAP_MS) return
    watched.lastSampleAt = now
    this.#report('android output sample', {
      ...sample,
      bytesAdvancing,
      silentOutputTicks: watched.silentTicks,
    })
  }

  #logStall(uid: string, watched: Watched, facts: AudioFacts) {
    const isStalled = isAudioStalled(watched, facts)
    const { mutedTicks, byteStallTicks } = watched
    if (isStalled && !watched.isStallLogged)
      logger.warn(`${TAG} subscribed remote audio track stalled (no frames arriving)`, {
        uid,
        mutedTicks,
        byteStallTicks,
      })
    // Becomes false when the stall ends, so each stall is logged once and the next one is logged
    // again.
    watched.isStallLogged = isStalled
  }

  #treat(watched: Watched, facts: AudioFacts, sample: { uid: string }) {
    const { uid } = sample
    const remedy = chooseAudioRemedy(watched, facts)
    // Set before the switch, whose 'healthy' case reads it. One tick with another remedy, even
    // 'wait', starts the 60 seconds anew.
    watched.healthySince = remedy === 'healthy' ? (watched.healthySince ?? facts.now) : undefined
    switch (remedy) {
      case 'healthy':
        // Replays are forgiven at once, re-subscriptions only after the full healthy time. A
        // remote that comes back briefly and fails again thus goes on with its longer pauses.
        watched.plays = 0
        if (facts.now - (watched.healthySince ?? facts.now) >= HEALTHY_RESET_MS) watched.resubscribes = 0
        break
      case 'replay':
        watched.plays += 1
        announceAudioEvent(REMOTE_AUDIO_REPLAY_EVENT, { uid })
        logger.warn(`${TAG} requested targeted replay`, { uid, attempt: watched.plays })
        break
      case 'restart-player':
        // Shares its counter with 'replay': three attempts of either kind together, then the rules
        // move on to a new subscription.
        watched.plays += 1
        announceAudioEvent(NATIVE_AUDIO_ROUTE_EVENT, { uid, source: 'remote-audio-watchdog' })
        resumeStageAudio({ retry: true })
        this.#report(
          'audio is arriving but playing silent, restarting its player',
          { ...sample, attempt: watched.plays },
          { layer: 'audio-pipeline', metric: 'silentOutputRestart' },
        )
        break
      case 'resubscribe':
        // Not awaited, but `isRecovering` is set before the first await, so the next tick already
        // sees it.
        void this.#recover(uid, watched, facts)
        break
      case 'start-over':
        // A `nextRecoveryAt` of 0 lets the next re-subscription happen without a pause.
        watched.resubscribes = watched.nextRecoveryAt = watched.silentTicks = 0
        break
      case 'wait':
        break
    }
  }

  /**
   * The pause grows with each attempt: the first allows another after 15 seconds, the second sets
   * 30. The rules then wait 120 seconds more, so 'start-over' comes 150 seconds after the second
   * attempt at the earliest.
   */
  async #recover(uid: string, watched: Watched, { isGone, now }: AudioFacts) {
    watched.isRecovering = true
    watched.resubscribes += 1
    watched.nextRecoveryAt = now + watched.resubscribes * RESUBSCRIBE_STEP_MS
    logger.warn(`${TAG} recovering audio for silent uid`, {
      uid,
      ended: isGone,
      attempt: watched.resubscribes,
    })
    const isBack = await this.#resubscribe(uid)
    watched.isRecovering = false
    // The byte count of the old subscription must not be compared with that of the new one.
    // `resubscribes` stays, so that the attempts still add up until the sound has been healthy for
    // long enough.
    if (isBack) Object.assign(watched, { plays: 0, byteStallTicks: 0, lastReceiveBytes: undefined })
  }

  async #resubscribe(uid: string): Promise<boolean> {
    const { direct, manager } = this.#receiving
    const isBack = await (direct ?? manager).recoverAudio(uid)
    // Only the direct path asks for the replay here.
    if (isBack && direct) announceAudioEvent(REMOTE_AUDIO_REPLAY_EVENT, { uid })
    return isBack
  }

  #report(finding: string, sample: object, alert?: { layer: string; metric: string }) {
    this.#engine.events.mediaWarning.emit(`${TAG} ${finding} ${JSON.stringify(sample)}`, sample, alert)
  }
}
