import { numberOf, recordOf } from '@protocol/fields'
import { toBaseUid } from '@protocol/mediaUids'
import type { SpokenSegment } from '@protocol/room/captions'
import { collapseWhitespace, isCaptionText } from '@/realtime/speech/captionText'
import { CAPTION_LANGUAGES, normalizeCaptionLanguageId } from '@/realtime/speech/languages/captionLanguages'
import { writeNotes } from '../../workspace/recordings/words/writeNotes'
import { wasThere } from '../people/stays'
import type { Place } from '../rooms/place'
import { maySend } from '../rooms/rights'
import type { RoomState } from '../rooms/roomState'
import { Denied, notAllowed } from '../socket/denied'
import { type Handlers, needManager, type Seat, shortText } from '../socket/seat'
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

const agentAt = ({ live, room, state }: Seat) => speechOf(live.platform).agentOf(room, state)

const mayTalk = (state: RoomState, { person, forceMuteVersion }: Place): boolean =>
  maySend(state, person.participantId) && forceMuteVersion === null

/**
 * A sentence as a page hands it in; null when the meeting can't have heard it. People hand in their own, hosts also those
 * of others. What the agent has heard stands as it was said. Else the page is believed, as far as its own person may talk
 * now and it was said just now, or where the speaker never had a page.
 */
function readSegment(seat: Seat, sent: unknown): SpokenSegment | null {
  const { live, room, state, place } = seat
  const fields = recordOf(sent)
  const speakerUid = shortText(fields.speakerUid, 20)
  const id = shortText(fields.id, 200)
  const text = collapseWhitespace(shortText(fields.text, LONGEST_SENTENCE))
  if (!id.startsWith(`${speakerUid}|`) || !isCaptionText(text)) throw new Denied('invalid')
  const baseUid = String(toBaseUid(speakerUid))
  const isOwn = place.person.agoraUid === baseUid
  if (!isOwn) needManager(seat)
  const heard = agentAt(seat).recall(id)
  if (heard !== undefined) return heard
  if (!isOwn && room.uidOwners.get(baseUid) !== undefined) throw notAllowed()
  if (isOwn && !(isHeardByAll(state, place) && mayTalk(state, place))) return null

  const now = live.platform.clock.now()
  const timeOf = (value: unknown, earliest: number) => Math.min(now, Math.max(earliest, numberOf(value, now)))
  const startMs = timeOf(fields.startMs, Math.max(state.meetingStartedAt, now - LATEST_MS))
  return {
    id,
    speakerUid,
    participantId: isOwn ? place.person.participantId : '',
    // A co-host could put words into somebody's mouth: who has no page, as on the telephone, stays without a name.
    speaker: isOwn ? place.person.name : '',
    text,
    language: normalizeCaptionLanguageId(shortText(fields.language, 20)),
    startMs,
    endMs: timeOf(fields.endMs, startMs),
  }
}

/** Caption health, what people say, and the transcript that is made of it. */
export const speechHandlers: Handlers = {
  'caption-health:subscribe': ({ channelName, enabled }, seat) => {
    const health = agentAt(seat).subscribe(seat.id, shortText(channelName, 200), enabled === true)
    if (enabled !== true) speechOf(seat.live.platform).endUnneededAgent(seat.room)
    return health
  },

  'meeting-state:my-language': ({ language }, seat) => {
    const id = normalizeCaptionLanguageId(shortText(language, 20))
    const known = CAPTION_LANGUAGES.find((one) => one.id === id)
    if (known) agentAt(seat).languages.set(seat.id, known.code_agora ?? known.id)
  },

  'speech:recognized': ({ sentence, text, isFinal }, seat) => {
    const { live, room, state, place } = seat
    const { draftLimit } = agentAt(seat)
    const words = shortText(text, LONGEST_SENTENCE)
    // No draft is missed as much as a sentence would be.
    const counted = `${place.personKey} ${isFinal === true}`
    if (!mayTalk(state, place) || draftLimit.waitSeconds(counted) > 0) return
    for (let length = 0; length <= words.length; length += USUAL_DRAFT) draftLimit.failed(counted)
    speechOf(live.platform).say(room, place, {
      sentence: shortText(sentence, 80),
      text: words,
      isFinal: isFinal === true,
    })
  },

  'meeting-state:transcript-segment': ({ sessionId, segment: sent }, seat) => {
    const { live, room, state, place } = seat
    if (sessionId !== state.sessionId) throw new Denied('session_ended', '', { retryable: false })
    if (state.hostControls.transcriptionOff) throw new Denied('transcription_off', '', { retryable: false })
    const { transcriptLimit } = agentAt(seat)
    if (transcriptLimit.waitSeconds(place.personKey) > 0)
      throw new Denied('throttled', '', { retryable: true })
    const { length } = shortText(recordOf(sent).text, LONGEST_SENTENCE)
    for (let counted = 0; counted <= length; counted += USUAL_SENTENCE)
      transcriptLimit.failed(place.personKey)
    const segment = readSegment(seat, sent)
    if (segment && keepSegment(live.platform, room, segment))
      room.tell('meeting-state:transcript-segment', { segment }, { to: 'managers' })
    return { ok: true }
  },

  // Sentences are stored as they arrive, so all that a page has sent before this is stored.
  'meeting-state:transcript-ended': (_, seat) => {
    needManager(seat)
    return { ok: true, segments: transcriptOf(seat.live.platform, seat.room).length }
  },

  'meeting-state:generate-notes': (_, seat) => {
    needManager(seat)
    const { live, room, place, id } = seat
    const lines = transcriptOf(live.platform, room)
      .filter(({ startMs }) => wasThere(room, id, startMs))
      .map(({ text, speaker }) => ({ text, speakerName: speaker }))
    const notes = writeNotes(lines)
    const error = notes ? null : 'Too little has been said to write notes.'
    room.tellOne(place, 'meeting-state:notes-changed', { notes, processing: false, error })
  },
}
