import { randomInt } from 'node:crypto'
import type {
  LocalVoiceOrder,
  TranslationSpeakerState,
  TranslationTrack,
  TranslationVoice,
} from '@protocol/room/translation'
import { RateLimit } from '../../ground/http/rateLimit'
import type { Platform } from '../../platform'
import { mediaNetworkOf } from '../media/mediaNetwork'
import { issueMediaToken } from '../media/tokens'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { listenersOf, settingsOf } from './translationChoices'

/** A speaker's voices survive a mute that is shorter than this. */
const KEPT_UNPUBLISHED_MS = 10_000
/**
 * How often voices may start. A speaker's page opens a client for each, so somebody who tries one
 * language after the other soon gets only the last.
 */
const STARTS = { allowed: 5, windowMs: 3_000 }
const ECHO_REPORT_GAP_MS = 10_000
const ECHO_FRESH_MS = 5_000
/** A voice can only send while its speaker is in the room, so its token may outlast any meeting. */
const TOKEN_LIFE_MS = 24 * 60 * 60_000

interface Voice {
  track: TranslationTrack
  order: LocalVoiceOrder
}

type WantedVoice = Omit<TranslationTrack, 'uid' | 'ready'> & { voice: TranslationVoice }

const fits = ({ track, order }: Voice, wanted: WantedVoice) =>
  order.voice === wanted.voice &&
  (['participantId', 'sourceUid', 'language', 'spokenLanguage'] as const).every(
    (key) => track[key] === wanted[key],
  )

/** The translated voices of one session in the native transport. Each is sent by its speaker's page, on order. */
export class RoomVoices {
  readonly #platform: Platform
  readonly #room: LiveRoom
  readonly #state: RoomState
  /** Until when each speaker's sound went out; Infinity while it does. */
  readonly #publishedUntil = new Map<string, number>()
  readonly #echoReportedAt = new Map<string, number>()
  #voices: Voice[] = []
  readonly #starts: RateLimit
  #isStartDue = false
  #revision = 0

  constructor(platform: Platform, room: LiveRoom, state: RoomState) {
    this.#platform = platform
    this.#room = room
    this.#state = state
    this.#starts = new RateLimit(platform.clock.now, STARTS)
  }

  get list() {
    return { revision: this.#revision, tracks: this.#voices.map(({ track }) => track) }
  }

  find(participantId: string, language: string): TranslationTrack | undefined {
    return this.list.tracks.find(
      (track) => track.participantId === participantId && track.language === language,
    )
  }

  notePublication(participantId: string, isPublished: boolean): void {
    const { clock } = this.#platform
    if (isPublished) this.#publishedUntil.set(participantId, Infinity)
    else if (this.#publishedUntil.get(participantId) === Infinity) {
      this.#publishedUntil.set(participantId, clock.now())
      clock.after(KEPT_UNPUBLISHED_MS, () => this.review())
    }
    this.review()
  }

  /** Ends the voices that nobody needs or may hear any more, and orders those that are missing. */
  review(): void {
    const isRunning = this.#room.state === this.#state
    const wanted = isRunning
      ? [...this.#room.participants.values()].flatMap((participant) => this.#wantedOf(participant))
      : []
    const ended = this.#voices.filter((voice) => !wanted.some((one) => fits(voice, one)))
    const missing = wanted.filter((one) => !this.#voices.some((voice) => fits(voice, one)))
    const started = missing.length > 0 && this.#mayStart() ? missing.map(this.#order) : []
    if (ended.length + started.length === 0) return
    this.#voices = [...this.#voices.filter((voice) => !ended.includes(voice)), ...started]
    for (const { order } of ended)
      mediaNetworkOf(this.#platform).putOut(this.#room.id, order.channel, order.uid)
    for (const id of new Set([...ended, ...started].map(({ track }) => track.participantId))) {
      const starting = started.filter(({ track }) => track.participantId === id)
      if (starting.length > 0) this.#tellStatus(id, 'starting', starting)
      else if (this.#voicesOf(id).length === 0) this.#tellStatus(id, 'stopped', [])
      this.sendOrders(id)
    }
    if (isRunning) this.#tellTracks()
  }

  /** Whether voices may start now. If not, `review` runs again as soon as they may. */
  #mayStart(): boolean {
    const seconds = this.#starts.waitSeconds('')
    if (seconds === 0) this.#starts.count('')
    else if (!this.#isStartDue) {
      this.#isStartDue = true
      this.#platform.clock.after(seconds * 1_000, () => {
        this.#isStartDue = false
        this.review()
      })
    }
    return seconds === 0
  }

  sendOrders(participantId: string): void {
    const participant = this.#room.participantOf(participantId)
    const isStuck = this.#platform.faults.switched('translation.stuck')
    const orders = isStuck ? [] : this.#voicesOf(participantId).map(({ order }) => order)
    if (participant)
      this.#room.tellOne(participant, 'translation:local-voices', { meetingId: this.#room.key, orders })
  }

  /** A speaker's page says whether one of its own voices runs. */
  noteVoiceState(participantId: string, uid: unknown, isRunning: boolean): void {
    const voice = this.#voicesOf(participantId).find(({ track }) => track.uid === uid)
    if (!voice) throw new Denied('changed')
    voice.track = { ...voice.track, ready: isRunning }
    this.#tellTracks()
    this.#tellStatus(participantId, isRunning ? 'ready' : 'degraded', [voice])
  }

  /** Takes a listener's report of a room echo, and returns whether they alone listen to that voice. */
  reportEcho(reporter: Participant, speakerId: string, language: string): boolean {
    const now = this.#platform.clock.now()
    const speaker = this.#room.participantOf(speakerId)
    const listeners = (speaker ? listenersOf(this.#room, this.#state, speaker) : []).filter(
      (listener) => listener.audio && listener.language === language,
    )
    if (!this.find(speakerId, language) || !listeners.some(({ participant }) => participant === reporter))
      throw new Denied('changed')
    const { participantId } = reporter.person
    if (now - (this.#echoReportedAt.get(participantId) ?? 0) < ECHO_REPORT_GAP_MS)
      throw new Denied('too_soon')
    if (this.#silentForMs(speakerId) >= ECHO_FRESH_MS) throw new Denied('not_fresh')
    this.#echoReportedAt.set(participantId, now)
    return listeners.length === 1
  }

  #silentForMs = (id: string) => this.#platform.clock.now() - (this.#publishedUntil.get(id) ?? 0)

  #voicesOf = (id: string) => this.#voices.filter(({ track }) => track.participantId === id)

  #wantedOf(speaker: Participant): WantedVoice[] {
    const { participantId, agoraUid } = speaker.person
    const { spokenLang: spokenLanguage, voice } = settingsOf(this.#state, speaker).speaking
    if (!speaker.socket || !spokenLanguage || this.#silentForMs(participantId) >= KEPT_UNPUBLISHED_MS)
      return []
    const languages = new Set(listenersOf(this.#room, this.#state, speaker).map(({ language }) => language))
    const source = { participantId, sourceUid: Number(agoraUid), spokenLanguage, voice: voice ?? 'female' }
    return [...languages].map((language) => ({ ...source, language }))
  }

  readonly #order = ({ voice, ...track }: WantedVoice): Voice => {
    const uid = randomInt(991_000_000, 992_000_000)
    const channel = this.#room.key
    const { participantId, sourceUid } = track
    const agoraUid = String(sourceUid)
    const { appId, token } = issueMediaToken(this.#platform, {
      channel,
      uid,
      holder: {
        is: 'voice',
        roomId: this.#room.id,
        sittingId: this.#room.sittingId,
        participantId,
        agoraUid,
      },
      role: 'host',
      lifeMs: TOKEN_LIFE_MS,
    })
    const isFedBack = this.#platform.faults.switched('translation.echo') !== null
    return { track: { ...track, uid, ready: false }, order: { uid, voice, appId, channel, token, isFedBack } }
  }

  #tellTracks() {
    // Revisions grow with the session's time, so that pages take the lists of a restarted platform too.
    this.#revision = Math.max(this.#revision + 1, this.#platform.clock.now() - this.#state.meetingStartedAt)
    this.#room.tell('translation:tracks', { meetingId: this.#room.key, ...this.list })
  }

  #tellStatus(participantId: string, state: TranslationSpeakerState, voices: Voice[]) {
    this.#room.tell('translation:speaker-status', {
      meetingId: this.#room.key,
      participantId,
      state,
      languages: voices.map(({ track }) => track.language),
      sourceUid: voices[0]?.track.sourceUid,
    })
  }
}

const voicesOfRooms = new WeakMap<LiveRoom, { state: RoomState; voices: RoomVoices }>()

/** The voices of a room's running session. Those of the session before it end. */
export function voicesOf(platform: Platform, room: LiveRoom, state: RoomState): RoomVoices {
  const known = voicesOfRooms.get(room)
  if (known?.state === state) return known.voices
  known?.voices.review()
  const voices = new RoomVoices(platform, room, state)
  voicesOfRooms.set(room, { state, voices })
  return voices
}

/** Call it when who hears whom has changed. Costs nothing in a room that has never translated. */
export const reviewVoices = (room: LiveRoom): void => voicesOfRooms.get(room)?.voices.review()
