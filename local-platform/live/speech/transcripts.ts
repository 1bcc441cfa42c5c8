import { textOf } from '@protocol/fields'
import type { SpokenSegment } from '@protocol/room/captions'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { findSavedSession, recordingsOf, type SessionKey } from '../../workspace/history/savedSessions'
import {
  NOT_SHARED,
  type Recording,
  RECORDINGS,
  type SpokenLine,
} from '../../workspace/recordings/recordingRecords'
import { addSpokenLines, changeWords, summarize } from '../../workspace/recordings/words/recordingWords'
import type { LiveRoom } from '../rooms/liveRoom'

/** The sentences of running sessions. With the session's end they move into a recording, and are gone here. */
const SEGMENTS = recordKind<{ roomId: string; sessionId: string; segmentId: string; segment: SpokenSegment }>(
  'transcript-segment',
  [['roomId', 'sessionId', 'segmentId']],
)

const keyOf = ({ ownerId, id, state }: LiveRoom) => ({
  ownerId,
  roomId: id,
  sessionId: state?.sessionId ?? '',
})

const listSegments = ({ records }: Platform, { roomId, sessionId }: SessionKey) =>
  records
    .of(SEGMENTS)
    .list({ roomId, sessionId })
    .map(({ segment }) => segment)
    .toSorted((one, other) => one.startMs - other.startMs)

function lineOf({ text, speaker, speakerUid, startMs, endMs }: SpokenSegment, zeroMs: number): SpokenLine {
  const since = (time: number) => Math.max(0, time - zeroMs)
  return { text, speakerName: speaker, speakerUid, startMs: since(startMs), endMs: since(endMs) }
}

/** What has been said in a room's running session, in its order. */
export const transcriptOf = (platform: Platform, room: LiveRoom): SpokenSegment[] =>
  listSegments(platform, keyOf(room))

type Capture = Pick<Recording, 'startedAt' | 'orderedAt' | 'stoppedAt' | 'pauses'>

/** Whether a sentence belongs to a recording: what is said in a pause is off the record, however late it is handed in. */
function isOnRecord(
  { startedAt, orderedAt = startedAt, stoppedAt, pauses = [] }: Capture,
  { startMs, endMs }: SpokenSegment,
): boolean {
  const isInPause = pauses.some(({ from, to = Infinity }) => startMs >= from && startMs < to)
  const hasEnded = stoppedAt !== undefined && startMs > Date.parse(stoppedAt)
  return Date.parse(orderedAt) <= endMs && !isInPause && !hasEnded
}

/** The sentence where the video has it: without the pauses before it, and at the start what was said earlier. */
function lineInVideo({ startedAt, pauses = [] }: Capture, segment: SpokenSegment): SpokenLine {
  const pausedMs = pauses
    .filter(({ from }) => from <= segment.startMs)
    .reduce((sum, { from, to = from }) => sum + to - from, 0)
  return lineOf(segment, Date.parse(startedAt) + pausedMs)
}

/** The recording in which a sentence was begun. */
const findRecording = (platform: Platform, key: SessionKey, segment: SpokenSegment) =>
  recordingsOf(platform, key).find((one) => isOnRecord(one, segment))

/** A recording begins: what was said since it was asked for stands at its start. */
export function takeFirstWords(platform: Platform, recordingId: string): void {
  const recording = platform.records.of(RECORDINGS).need(recordingId)
  const said = listSegments(platform, recording)
    .filter((segment) => isOnRecord(recording, segment))
    .filter((segment) => findRecording(platform, recording, segment)?.id === recordingId)
  const lines = said.map((segment) => lineInVideo(recording, segment))
  if (lines.length > 0) addSpokenLines(platform, recordingId, lines)
}

/** Stores a sentence, also in the recording that ran while it was said. False for one that is stored already. */
export function keepSegment(platform: Platform, room: LiveRoom, segment: SpokenSegment): boolean {
  const key = keyOf(room)
  const { roomId, sessionId } = key
  const segments = platform.records.of(SEGMENTS)
  if (segments.find({ roomId, sessionId, segmentId: segment.id })) return false
  const recording = findRecording(platform, key, segment)
  platform.records.together(() => {
    segments.create({ ...key, segmentId: segment.id, segment })
    if (recording) addSpokenLines(platform, recording.id, [lineInVideo(recording, segment)])
  })
  return true
}

/** A meeting that nobody has recorded keeps its words in a recording without a video. */
function keepWordsAlone(platform: Platform, key: SessionKey) {
  const segments = listSegments(platform, key)
  const session = findSavedSession(platform, key)
  if (!session || segments.length === 0 || recordingsOf(platform, key).length > 0) return
  const recording = platform.records.of(RECORDINGS).create({
    ...key,
    recordingType: 'transcript_only',
    name: session.name,
    roomName: session.roomName,
    // An event's replay is a video.
    eventId: null,
    sid: '',
    sessionGroupId: `${key.roomId}:${key.sessionId}`,
    status: 'completed',
    startedAt: new Date(session.startedAt).toISOString(),
    stoppedAt: platform.clock.isoNow(),
    participants: session.participants.map(({ name }) => ({ name })),
    folderId: null,
    share: NOT_SHARED,
    viewCount: 0,
    transcriptStatus: 'completed',
  })
  changeWords(platform, recording, { segments: segments.map((one) => lineOf(one, session.startedAt)) })
  summarize(platform, recording)
}

/** Closes the transcript of every session that ends. */
export function closeTranscriptsWithSessions(platform: Platform): void {
  platform.events.follow('room.ended', 'closed-transcript', ({ ownerId, data }) => {
    const roomId = textOf(data.roomId)
    const segments = platform.records.of(SEGMENTS)
    // A room may have begun a new session under its people.
    const sessionIds = new Set(segments.list({ roomId }).map(({ sessionId }) => sessionId))
    for (const sessionId of sessionIds) keepWordsAlone(platform, { ownerId, roomId, sessionId })
    segments.removeWhere({ roomId })
  })
}
