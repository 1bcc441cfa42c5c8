import { SPEECH_AGENT_UID, type RecognizedWords } from '@protocol/room/captions'
import { breakoutChannelName } from '@protocol/room/records'
import { createSignal } from '@/lib/live/Live'
import { collapseWhitespace, isCaptionText } from '@/realtime/speech/captionText'
import { encodeFields, word } from '@/realtime/speech/messages/encodeSttMessage'
import type { Platform } from '../../platform'
import { breakoutOf } from '../breakouts/breakoutAssignments'
import { mediaNetworkOf } from '../media/mediaNetwork'
import { mayReceive } from '../media/MediaRights'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { SpeechAgent } from './SpeechAgent'

/** A sentence that the agent hears, as far as it has come. Its times count from 1970. */
export interface HeardSpeech {
  room: LiveRoom
  participant: Participant
  sentenceId: number
  text: string
  language: string
  isFinal: boolean
  startMs: number
  endMs: number
}

/**
 * Time for the end of a sentence that somebody is saying when the recording stops, and for a page
 * that is reloaded and reads captions again.
 */
const LAST_WORDS_MS = 10_000

type Spoken = Pick<RecognizedWords, 'text'> & Partial<RecognizedWords> & { language?: string }

/** Whether the whole meeting hears this person: nothing that is said backstage or in a breakout room is kept. */
export const isHeardByAll = (state: RoomState, participant: Participant): boolean =>
  !breakoutOf(state, participant) && !state.greenRoomParticipants.includes(participant.person.participantId)

/** The id by which pages name a sentence. */
export const segmentIdOf = ({ person }: Participant, sentenceId: number) => `${person.agoraUid}|${sentenceId}`

function encodeSpeech({ participant, sentenceId, text, language, isFinal, startMs, endMs }: HeardSpeech) {
  const words = text.split(/(?= )/)
  const lastsMs = Math.max(1, Math.floor((endMs - startMs) / words.length))
  const flag = Number(isFinal)
  return encodeFields([
    [4, Number(participant.person.agoraUid)],
    [6, startMs],
    ...words.map((one, index) => word(one, { at: startMs + index * lastsMs, lastsMs, flag })),
    [15, language],
    [16, endMs],
    [19, sentenceId],
  ])
}

/** The transcription of all rooms: one agent for each running session, which also hears its breakout rooms. */
class Speech {
  /** What the whole meeting hears: every draft, and each finished sentence once. */
  readonly heard = createSignal<[HeardSpeech]>()
  readonly #platform: Platform
  readonly #agents = new WeakMap<RoomState, SpeechAgent>()

  constructor(platform: Platform) {
    this.#platform = platform
  }

  /** The agent of a session, running or not. */
  agentOf(room: LiveRoom, state: RoomState): SpeechAgent {
    const agent = this.#agents.get(state) ?? new SpeechAgent(this.#platform, room, state)
    this.#agents.set(state, agent)
    return agent
  }

  /** Returns the agent's id; null when no session runs, or its host has switched transcription off. */
  startAgent(room: LiveRoom): string | null {
    return room.state && this.agentOf(room, room.state).start()
  }

  /**
   * Ends the agent after a recording has stopped, Oxa has stopped listening, or somebody has closed
   * their captions, unless one of the others needs it.
   */
  endUnneededAgent(room: LiveRoom): void {
    const { state } = room
    if (!state) return
    this.#platform.clock.after(LAST_WORDS_MS, () => {
      const isNeeded = state.recording.isRecording || (state.assistant && !state.assistant.paused)
      if (room.state === state && !isNeeded) this.agentOf(room, state).rest()
    })
  }

  /** Somebody speaks, by default a whole sentence. Returns whether an agent has heard it. */
  say(room: LiveRoom, participant: Participant, spoken: Spoken): boolean {
    const { state } = room
    const agent = state && this.agentOf(room, state)
    const text = collapseWhitespace(spoken.text)
    if (!state || !agent?.id || !isCaptionText(text)) return false
    const { participantId } = participant.person
    const { isFinal = true, language = agent.languages.get(participantId) ?? 'en-US' } = spoken
    const isPublic = isHeardByAll(state, participant)
    const circle = isPublic ? 'all' : (breakoutOf(state, participant)?.roomId ?? 'backstage')
    const sentence = agent.sentenceOf(participantId, circle, spoken.sentence)
    const { id: sentenceId, startMs } = sentence
    const endMs = this.#platform.clock.now()
    const speech = { room, participant, sentenceId, text, language, isFinal, startMs, endMs }
    if (isPublic) agent.noteSpeech()
    if (!isPublic || sentence.isTorn) agent.remember(segmentIdOf(participant, sentenceId), null)
    if (agent.isHung || sentence.isTorn) return true
    this.#sendToListeners(state, speech)
    if (isPublic && !sentence.isFinished) this.heard.emit(speech)
    sentence.isFinished ||= isFinal
    return true
  }

  /** Captions reach exactly those who hear the voice, and have heard it since the sentence began. */
  #sendToListeners(state: RoomState, speech: HeardSpeech) {
    const { room, participant } = speech
    const breakout = breakoutOf(state, participant)
    const channel = breakout ? breakoutChannelName(room.key, breakout.roomId) : room.key
    const isBackstage = !breakout && state.greenRoomParticipants.includes(participant.person.participantId)
    const caption = encodeSpeech(speech)
    room.toldBytes += caption.length
    mediaNetworkOf(this.#platform)
      .find(room.id, channel)
      ?.say(
        SPEECH_AGENT_UID,
        caption,
        ({ rights, hearsSince }) => mayReceive(rights, { isBackstage }) && hearsSince <= speech.startMs,
      )
  }
}

const speeches = new WeakMap<Platform, Speech>()

/** The transcription of a platform's rooms. */
export function speechOf(platform: Platform): Speech {
  const speech = speeches.get(platform) ?? new Speech(platform)
  speeches.set(platform, speech)
  return speech
}
