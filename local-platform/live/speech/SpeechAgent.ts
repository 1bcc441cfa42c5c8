import { randomUUID } from 'node:crypto'
import { numberOrNull, recordOf } from '@protocol/fields'
import type { CaptionHealthRecord, CaptionHealthStatus, SpokenSegment } from '@protocol/room/captions'
import { RateLimit } from '../../ground/http/rateLimit'
import type { Platform } from '../../platform'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'

/** Captions count as live for this long after the last word. */
const LIVE_FOR_MS = 10_000
/** This long after a word, pages are asked whether any caption has reached them since. */
const OBSERVE_AFTER_MS = 10_000
const ANSWER_WITHIN_MS = 2_000
/** More than a hundred people say in breakout rooms while one of them says a long sentence, or hands it in late. */
const REMEMBERED_SENTENCES = 2_000
/** More than anybody can say, also when a page hands in what it could not send for a while. */
const SENTENCES_PER_HOUR = 2_000
/** A browser tells what it has understood so far some ten times a second; everybody gets each draft. */
const DRAFTS_IN_TEN_SECONDS = 200
/** A test's switch: the agent goes on running, and sends nothing. */
const HANG = 'speech.hang'

interface Sentence {
  id: number
  startMs: number
  isFinished: boolean
  /** Stands for the people to whom it was begun. */
  circle: string
  /** Its speaker has gone to others before its end: nobody may read all of it. */
  isTorn: boolean
}

type Phase = { at: 'idle' } | { at: 'running'; id: string; isHung: boolean }

/** The transcription agent of one session, and what its pages are told about its health. */
export class SpeechAgent {
  /** What people say that they speak, by participant id. */
  readonly languages = new Map<string, string>()
  /** Counts what each person hands in for the transcript. */
  readonly transcriptLimit: RateLimit
  readonly draftLimit: RateLimit
  readonly #platform: Platform
  readonly #room: LiveRoom
  readonly #state: RoomState
  readonly #subscribers = new Map<string, { channelName: string; enabled: boolean }>()
  readonly #sentences = new Map<string, Sentence>()
  readonly #heard = new Map<string, SpokenSegment | null>()
  #phase: Phase = { at: 'idle' }
  #status: CaptionHealthStatus
  #lastSentenceId = 0
  #dropSilence: (() => void) | null = null
  #isObserving = false

  constructor(platform: Platform, room: LiveRoom, state: RoomState) {
    this.#platform = platform
    this.#room = room
    this.#state = state
    this.#status = state.isNotetakerStopped ? 'unavailable' : 'waiting'
    this.transcriptLimit = new RateLimit(platform.clock.now, {
      allowed: SENTENCES_PER_HOUR,
      windowMs: 3_600_000,
    })
    this.draftLimit = new RateLimit(platform.clock.now, {
      allowed: DRAFTS_IN_TEN_SECONDS,
      windowMs: 10_000,
    })
  }

  /** Null while it does not run. */
  get id(): string | null {
    return this.#phase.at === 'running' ? this.#phase.id : null
  }

  get isHung(): boolean {
    return this.#phase.at === 'running' && this.#phase.isHung
  }

  /** A repeat returns the same id; null once the host has switched transcription off. */
  start(): string | null {
    if (this.#state.hostControls.transcriptionOff) this.stop()
    else if (!this.id) this.#run()
    return this.id
  }

  /** Like `start`, for somebody who has not asked anew: an agent that a host has stopped stays so. */
  resume(): string | null {
    return this.#state.isNotetakerStopped ? null : this.start()
  }

  stop(): void {
    this.#phase = { at: 'idle' }
    this.#noteStop(true)
    this.#dropSilence?.()
    this.#report('unavailable')
  }

  /** Ends until it is needed again, unless somebody reads captions. */
  rest(): void {
    if (!this.id || this.#listSubscribers().some(({ enabled }) => enabled)) return
    this.#phase = { at: 'idle' }
    this.#status = 'waiting'
    this.#dropSilence?.()
    this.#tellSubscribers()
  }

  /** A page that shows captions also brings the agent back after a restart of the platform. */
  subscribe(participantId: string, channelName: string, enabled: boolean): CaptionHealthRecord {
    if (enabled) this.resume()
    this.#subscribers.set(participantId, { channelName, enabled })
    return this.#healthIn(channelName)
  }

  /**
   * The speaker's sentence of this name, or a new one. `circle` stands for the people who hear it.
   * Ids grow with the clock, so no restart uses one twice.
   */
  sentenceOf(participantId: string, circle: string, name: string = randomUUID()): Sentence {
    const key = `${participantId}|${name}`
    const known = this.#sentences.get(key)
    if (known) {
      known.isTorn ||= known.circle !== circle
      return known
    }
    const startMs = this.#platform.clock.now()
    this.#lastSentenceId = Math.max(this.#lastSentenceId + 1, startMs)
    const sentence = { id: this.#lastSentenceId, startMs, isFinished: false, circle, isTorn: false }
    this.#sentences.set(key, sentence)
    const [oldest = ''] = this.#sentences.keys()
    if (this.#sentences.size > REMEMBERED_SENTENCES) this.#sentences.delete(oldest)
    return sentence
  }

  /**
   * Remembers what the whole meeting hears, to compare it with what pages hand in. Null stands for
   * a sentence that only some people hear.
   */
  remember(id: string, segment: SpokenSegment | null): void {
    if (segment || !this.#heard.has(id)) this.#heard.set(id, segment)
    const [oldest = ''] = this.#heard.keys()
    if (this.#heard.size > REMEMBERED_SENTENCES) this.#heard.delete(oldest)
  }

  /** A sentence as it was said; undefined when it was not heard, or too long ago. */
  recall = (segmentId: string): SpokenSegment | null | undefined => this.#heard.get(segmentId)

  /** Somebody speaks to the whole meeting. */
  noteSpeech(): void {
    const { clock, faults } = this.#platform
    if (this.#phase.at === 'running' && faults.switched(HANG)) this.#phase.isHung = true
    if (!this.#isObserving) clock.after(OBSERVE_AFTER_MS, () => void this.#observe())
    this.#isObserving = true
    if (this.isHung) return
    this.#report('live')
    this.#dropSilence?.()
    this.#dropSilence = clock.after(LIVE_FOR_MS, () => this.#report('waiting'))
  }

  #run() {
    this.#phase = { at: 'running', id: randomUUID(), isHung: false }
    this.#noteStop(false)
    this.#status = 'waiting'
    this.#tellSubscribers()
  }

  #noteStop(isStopped: boolean) {
    const { isNotetakerStopped = false } = this.#state
    if (isStopped === isNotetakerStopped) return
    this.#state.isNotetakerStopped = isStopped
    this.#room.changed()
  }

  /** When people have spoken and no page has had a caption of it, the agent is started again. */
  async #observe() {
    const readers = this.#listSubscribers().filter(
      ({ enabled, channelName }) => enabled && channelName === this.#room.key,
    )
    const answers = await Promise.allSettled(readers.map(({ participant }) => this.#askAge(participant)))
    this.#isObserving = false
    const ages = answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []))
    const isStale = (ageMs: number | null) => ageMs === null || ageMs > OBSERVE_AFTER_MS + ANSWER_WITHIN_MS
    if (!this.id || ages.length === 0 || !ages.every(isStale)) return
    this.#report('recovering')
    this.#run()
  }

  async #askAge({ socket }: Participant): Promise<number | null> {
    if (!socket) throw new Error('The page is reconnecting.')
    const question = this.#healthIn(this.#room.key)
    const answer: unknown = await socket
      .timeout(ANSWER_WITHIN_MS)
      .emitWithAck('caption-health:observe', question)
    return numberOrNull(recordOf(answer).ageMs)
  }

  #report(status: CaptionHealthStatus) {
    if (status === this.#status) return
    this.#status = status
    this.#tellSubscribers()
  }

  #tellSubscribers() {
    for (const { participant, channelName } of this.#listSubscribers())
      this.#room.tellOne(participant, 'caption-health:status', this.#healthIn(channelName))
  }

  #listSubscribers() {
    if (this.#room.state !== this.#state) return []
    return [...this.#room.participants.values()].flatMap((participant) => {
      const subscription = this.#subscribers.get(participant.person.participantId)
      return subscription ? [{ ...subscription, participant }] : []
    })
  }

  #healthIn(channelName: string): CaptionHealthRecord {
    return { channelName, sessionId: this.#state.sessionId, status: this.#status, agentId: this.id }
  }
}
