import { numberOf, recordOf } from '@protocol/fields'
import { toBaseUid } from '@protocol/mediaUids'
import type { SpokenSegment } from '@protocol/room/captions'
import { collapseWhitespace, isCaptionText } from '@/realtime/speech/captionText'
import { CAPTION_LANGUAGES, normalizeCaptionLanguageId } from '@/realtime/speech/languages/captionLanguages'
import { writeNotes } from '../../workspace/recordings/words/writeNotes'
import { wasThere } from '../people/stays'
import type { Participant } from '../rooms/participant'
import { maySend } from '../rooms/rights'
import type { RoomState } from '../rooms/roomState'
import { Denied, notAllowed } from '../socket/denied'
import { type Handlers, needManager, type RoomCaller, shortText } from '../socket/roomCaller'
import { isHeardByAll, speechOf } from './speech'
import { keepSegment, transcriptOf } from './transcripts'

/** Some speak for ten minutes without a pause. */
const LONGEST_SENTENCE = 10_000
/** A longer one counts as several: all of them are read at once for the notes of a meeting. */
const USUAL_SENTENCE = 200
/** Everybody gets each draft whole: one that is longer counts as several. */
const USUAL_DRAFT = 1_000
/** Pages try for a minute to hand in a sentence. */
const LATEST_MS = 2 * 60_000

const agentAt = ({ live, room, state }: RoomCaller) => speechOf(live.platform).agentOf(room, state)

const mayTalk = (state: RoomState, { person, forceMuteVersion }: Participant): boolean =>
  maySend(state, person.participantId) && forceMuteVersion === null

/**
 * Reads a sentence that a page hands in. Null if the meeting cannot have heard it. People hand in
 * their own sentences, hosts also those of others. If the agent has heard the sentence, its words
 * count. Otherwise the page is believed if its own person may talk now and has just said it, or if
 * the speaker never had a page.
 */
function readSegment(caller: RoomCaller, sent: unknown): SpokenSegment | null {
  const { live, room, state, participant } = caller
  const fields = recordOf(sent)
  const speakerUid = shortText(fields.speakerUid, 20)
  const id = shortText(fields.id, 200)
  const text = collapseWhitespace(shortText(fields.text, LONGEST_SENTENCE))
  if (!id.startsWith(`${speakerUid}|`) || !isCaptionText(text)) throw new Denied('invalid')
  const baseUid = String(toBaseUid(speakerUid))
  const isOwn = participant.person.agoraUid === baseUid
  if (!isOwn) needManager(caller)
  const heard = agentAt(caller).recall(id)
  if (heard !== undefined) return heard
  if (!isOwn && room.uidOwners.get(baseUid) !== undefined) throw notAllowed()
  if (isOwn && !(isHeardByAll(state, participant) && mayTalk(state, participant))) return null

  const now = live.platform.clock.now()
  const timeOf = (value: unknown, earliest: number) => Math.min(now, Math.max(earliest, numberOf(value, now)))
  const startMs = timeOf(fields.startMs, Math.max(state.meetingStartedAt, now - LATEST_MS))
  return {
    id,
    speakerUid,
    participantId: isOwn ? participant.person.participantId : '',
    // A speaker without a page, for example on the telephone, gets no name. Otherwise a co-host
    // could put words into somebody's mouth.
    speaker: isOwn ? participant.person.name : '',
    text,
    language: normalizeCaptionLanguageId(shortText(fields.language, 20)),
    startMs,
    endMs: timeOf(fields.endMs, startMs),
  }
}

/** Caption health, what people say, and the transcript that is made of it. */
export const speechHandlers: Handlers = {
  'caption-health:subscribe': ({ channelName, enabled }, caller) => {
    const health = agentAt(caller).subscribe(caller.id, shortText(channelName, 200), enabled === true)
    if (enabled !== true) speechOf(caller.live.platform).endUnneededAgent(caller.room)
    return health
  },

  'meeting-state:my-language': ({ language }, caller) => {
    const id = normalizeCaptionLanguageId(shortText(language, 20))
    const known = CAPTION_LANGUAGES.find((one) => one.id === id)
    if (known) agentAt(caller).languages.set(caller.id, known.code_agora ?? known.id)
  },

  'speech:recognized': ({ sentence, text, isFinal }, caller) => {
    const { live, room, state, participant } = caller
    const { draftLimit } = agentAt(caller)
    const words = shortText(text, LONGEST_SENTENCE)
    // Drafts are counted apart, so that they never use up the limit for finished sentences.
    const counted = `${participant.personKey} ${isFinal === true}`
    const weight = 1 + Math.floor(words.length / USUAL_DRAFT)
    if (!mayTalk(state, participant) || !draftLimit.allow(counted, weight)) return
    speechOf(live.platform).say(room, participant, {
      sentence: shortText(sentence, 80),
      text: words,
      isFinal: isFinal === true,
    })
  },

  'meeting-state:transcript-segment': ({ sessionId, segment: sent }, caller) => {
    const { live, room, state, participant } = caller
    if (sessionId !== state.sessionId) throw new Denied('session_ended', '', { retryable: false })
    if (state.hostControls.transcriptionOff) throw new Denied('transcription_off', '', { retryable: false })
    const { transcriptLimit } = agentAt(caller)
    const { length } = shortText(recordOf(sent).text, LONGEST_SENTENCE)
    if (!transcriptLimit.allow(participant.personKey, 1 + Math.floor(length / USUAL_SENTENCE)))
      throw new Denied('throttled', '', { retryable: true })
    const segment = readSegment(caller, sent)
    if (segment && keepSegment(live.platform, room, segment))
      room.tell('meeting-state:transcript-segment', { segment }, { to: 'managers' })
    return { ok: true }
  },

  // Sentences are stored as they arrive, so all that a page has sent before this is stored.
  'meeting-state:transcript-ended': (_, caller) => {
    needManager(caller)
    return { ok: true, segments: transcriptOf(caller.live.platform, caller.room).length }
  },

  'meeting-state:generate-notes': (_, caller) => {
    needManager(caller)
    const { live, room, participant, id } = caller
    const lines = transcriptOf(live.platform, room)
      .filter(({ startMs }) => wasThere(room, id, startMs))
      .map(({ text, speaker }) => ({ text, speakerName: speaker }))
    const notes = writeNotes(lines)
    const error = notes ? null : 'Too little has been said to write notes.'
    room.tellOne(participant, 'meeting-state:notes-changed', { notes, processing: false, error })
  },
}
