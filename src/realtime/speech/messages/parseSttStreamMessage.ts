import { idText, isRecord, numberOrNull, trimmedTextOf, type AnyRecord, parseJson } from '@protocol/fields'
import { toBaseUid, type MediaUid } from '@protocol/mediaUids'
import { findParticipantByIds } from '@/realtime/room/records/participants/participantIdentity'
import { cleanTranscriptText } from '@/realtime/room/records/transcriptText'
import type { CaptionMessage } from '../CaptionMessage'
import { isCaptionText } from '../captionText'
import { parseSttTextMessage } from './parseSttTextMessage'

type Participants = Parameters<typeof findParticipantByIds>[0]

const INNER_RECORDS = ['data', 'payload', 'result', 'transcript', 'textPayload']

function nameOf(participants: Participants, uid: MediaUid): string {
  const person = findParticipantByIds(participants, uid)
  return trimmedTextOf(person?.displayName) || trimmedTextOf(person?.name)
}

const unpacked = (value: unknown) => (typeof value === 'string' ? (parseJson(value) ?? value) : value)

/** A JSON record with a few synonyms for each key, or plain text. Neither has a sentence id or times of speech. */
function parseWritten(payload: string, sourceUid: string, participants: Participants): CaptionMessage | null {
  const parsed = unpacked(payload)
  const raw: AnyRecord = isRecord(parsed) ? parsed : { text: typeof parsed === 'string' ? parsed : payload }
  const inner = INNER_RECORDS.map((name) => unpacked(raw[name])).find(isRecord) ?? raw
  const valuesOf = (...names: string[]) => [inner, raw].flatMap((record) => names.map((name) => record[name]))
  const firstText = (...names: string[]) =>
    valuesOf(...names)
      .map(trimmedTextOf)
      .find(Boolean) ?? ''

  const written = firstText('text', 'transcript', 'content', 'utterance', 'message')
  const text = cleanTranscriptText(written)
  // Stray bytes that are read as text would look like words once their marks are gone.
  if (!isCaptionText(written) || !isCaptionText(text)) return null
  const uids = valuesOf('speakerUid', 'speaker_id', 'speakerId', 'uid', 'userId', 'participantId')
  const speakerUid = uids.map(idText).find(Boolean) ?? ''
  return {
    speaker: firstText('speaker', 'speakerName', 'displayName', 'name') || nameOf(participants, speakerUid),
    speakerUid,
    text,
    timestamp:
      valuesOf('timestamp', 'ts', 'time')
        .map(numberOrNull)
        .find((time) => time !== null) ?? Date.now(),
    isFinal: valuesOf('isFinal', 'final').find((value) => typeof value === 'boolean') ?? true,
    language: firstText('language', 'lang') || null,
    sourceUid,
    raw,
  }
}

/** Turns one stream message of the transcription agent into a caption; null when it holds nothing to show. */
export function parseSttStreamMessage(
  payload: string | Uint8Array,
  senderUid: MediaUid,
  participants: Participants = {},
  now = Date.now(),
): CaptionMessage | null {
  const sourceUid = String(senderUid)
  if (typeof payload === 'string') return parseWritten(payload, sourceUid, participants)

  const outcome = parseSttTextMessage(payload, now)
  if (outcome.status === 'not_stt')
    return parseWritten(new TextDecoder().decode(payload), sourceUid, participants)
  if (outcome.status !== 'parsed') return null
  const { status: _, ...speech } = outcome
  const text = cleanTranscriptText(speech.text)
  if (!isCaptionText(text)) return null
  const speaker = nameOf(participants, toBaseUid(speech.speakerUid))
  return { ...speech, text, speaker, sourceUid, raw: { source: 'agora-stt-protobuf' } }
}
