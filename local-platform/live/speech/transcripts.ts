import { textOf } from '@protocol/fields'
import type { SpokenSegment } from '@protocol/room/captions'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import {
  findSavedSession,
  recordingsOf,
  type SessionKey,
  type StoredSession,
} from '../../workspace/history/savedSessions'
import {
  NOT_SHARED,
  type Recording,
  RECORDINGS,
  type SpokenLine,
} from '../../workspace/recordings/recordingRecords'
import { addSpokenLines, changeWords, summarize } from '../../workspace/recordings/words/recordingWords'
import { companySince, nameFor } from '../people/companies'
import { wereGuestsAlone } from '../people/stays'
import type { LiveRoom } from '../rooms/liveRoom'
import { isLeftToGuests } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { isRehearsal } from '../session/kinds'

interface StoredSegment {
  roomId: string
  sessionId: string
  segmentId: string
  segment: SpokenSegment
  /**
   * When the clinic's visit, or the hosts' talk with a guest, began in which it was said; 0 for the
   * first one.
   */
  visitStart?: number
  /** How the session was called then: the history may name it after somebody who hasn't come, or after all. */
  sessionName?: string
  /** The recording that ran then, even if it was paused and lacks this sentence. */
  recordingId?: string
  /** Said in a pause that a recording had before anything of this guest was in it, or by guests among themselves. */
  isOffRecord?: true
  /** Said among the hosts of a webinar or live stream, before or after their audience heard them. */
  isBackstage?: true
}

/** A few minutes: what people say before somebody presses "Record", or while they say goodbye, is no transcript of its own. */
const SMALL_TALK_SENTENCES = 50

/** The sentences of running sessions. With the session's end they move into a recording, and are gone here. */
const SEGMENTS = recordKind<StoredSegment>('transcript-segment', [['roomId', 'sessionId', 'segmentId']])

const keyOf = ({ ownerId, id, state }: LiveRoom) => ({
  ownerId,
  roomId: id,
  sessionId: state?.sessionId ?? '',
})

const listStored = ({ records }: Platform, { roomId, sessionId }: SessionKey) =>
  records
    .of(SEGMENTS)
    .list({ roomId, sessionId })
    .toSorted((one, other) => one.segment.startMs - other.segment.startMs)

function lineOf({ text, speaker, speakerUid, startMs, endMs }: SpokenSegment, zeroMs: number): SpokenLine {
  const since = (time: number) => Math.max(0, time - zeroMs)
  return { text, speakerName: speaker, speakerUid, startMs: since(startMs), endMs: since(endMs) }
}

/** What has been said in a room's running session, in its order. */
export const transcriptOf = (platform: Platform, room: LiveRoom): SpokenSegment[] =>
  listStored(platform, keyOf(room)).map(({ segment }) => segment)

type Capture = Pick<Recording, 'startedAt' | 'orderedAt' | 'stoppedAt' | 'pauses'>

function hasRun(
  { startedAt, orderedAt = startedAt, stoppedAt }: Capture,
  { startMs, endMs }: SpokenSegment,
): boolean {
  const hasEnded = stoppedAt !== undefined && startMs > Date.parse(stoppedAt)
  return Date.parse(orderedAt) <= endMs && !hasEnded
}

/** Whether a sentence belongs to a recording: what is said in a pause is off the record, however late it is handed in. */
function isOnRecord(capture: Capture, segment: SpokenSegment): boolean {
  const { pauses = [] } = capture
  const { startMs } = segment
  const isInPause = pauses.some(({ from, to = Infinity }) => startMs >= from && startMs < to)
  return hasRun(capture, segment) && !isInPause
}

/**
 * The sentence with its place in the video, which has no pauses. What was said before the video
 * stands at its start.
 */
function lineInVideo({ startedAt, pauses = [] }: Capture, segment: SpokenSegment): SpokenLine {
  const pausedMs = pauses
    .filter(({ from }) => from <= segment.startMs)
    .reduce((sum, { from, to = from, videoFrom = to }) => sum + videoFrom - from, 0)
  return lineOf(segment, Date.parse(startedAt) + pausedMs)
}

/** When a recording begins, puts at its start what was said since somebody asked for it. */
export function takeFirstWords(platform: Platform, recordingId: string): void {
  const { records } = platform
  const recording = records.of(RECORDINGS).need(recordingId)
  const parts = recordingsOf(platform, recording)
  const said = listStored(platform, recording).filter(
    ({ segment }) => parts.find((one) => isOnRecord(one, segment))?.id === recordingId,
  )
  const lines = said.map(({ segment }) => lineInVideo(recording, segment))
  if (lines.length > 0) addSpokenLines(platform, recordingId, lines)
  for (const { id } of said) records.of(SEGMENTS).update(id, { recordingId })
}

/** A sentence arrives after it was said, the last one of a show only after that is off air. */
function isSaidBackstage(state: RoomState, { startMs }: SpokenSegment): boolean {
  const { sessionType, webinarLaunchedAt, webinarEndedAt, onAirSince, offAirSince } = state
  if (sessionType === 'meeting') return false
  return isRehearsal(state)
    ? startMs >= (webinarEndedAt ?? offAirSince ?? 0)
    : startMs < (webinarLaunchedAt ?? onAirSince ?? 0)
}

/** Stores a sentence, also in the recording that ran while it was said. False for one that is stored already. */
export function keepSegment(platform: Platform, room: LiveRoom, segment: SpokenSegment): boolean {
  const key = keyOf(room)
  const { roomId, sessionId } = key
  const segments = platform.records.of(SEGMENTS)
  if (segments.find({ roomId, sessionId, segmentId: segment.id })) return false
  const parts = recordingsOf(platform, key)
  const recording = parts.find((one) => isOnRecord(one, segment))
  const recordingId = (recording ?? parts.find((one) => hasRun(one, segment)))?.id
  const visitStart = companySince(room)
  const { pausedAt } = room.state?.recording ?? {}
  const isAmongGuests = !!room.state && isLeftToGuests(room) && wereGuestsAlone(room.state, segment.startMs)
  const isOffRecord = !recordingId && (isAmongGuests || (!!pausedAt && pausedAt <= segment.endMs))
  platform.records.transaction(() => {
    segments.create({
      ...key,
      segmentId: segment.id,
      segment,
      visitStart,
      sessionName: room.state ? nameFor(room.state) : undefined,
      recordingId,
      ...(isOffRecord && { isOffRecord }),
      ...(room.state && isSaidBackstage(room.state, segment) && { isBackstage: true }),
    })
    if (recording) addSpokenLines(platform, recording.id, [lineInVideo(recording, segment)])
  })
  return true
}

interface SpokenPart {
  /** 0 for the first one. */
  start: number
  said: StoredSegment[]
}

/**
 * The sentences of a session, apart for each patient or guest whom a host has seen in it. Some
 * arrive after the visit.
 */
function listVisits(platform: Platform, key: SessionKey): SpokenPart[] {
  const stored = listStored(platform, key)
  const starts = [...new Set(stored.map(({ visitStart = 0 }) => visitStart))].toSorted((a, b) => a - b)
  const visits = starts.map((start): SpokenPart => ({ start, said: [] }))
  for (const one of stored) {
    const visit = visits.findLast(({ start }) => start <= one.segment.startMs) ?? visits[0]
    visit?.said.push(one)
  }
  return visits.filter(({ said }) => said.length > 0)
}

/**
 * What was said while nobody recorded, if it is most of what was said, or more than small talk. So
 * a host who has recorded a part of a long meeting also gets the transcript of the rest. Words that
 * a host has deleted with their recording do not come back.
 */
function listUnrecorded({ records }: Platform, all: readonly StoredSegment[]): SpokenSegment[] {
  const said = all.filter(({ isOffRecord }) => !isOffRecord)
  const isRecorded = ({ recordingId }: StoredSegment) =>
    recordingId !== undefined && records.of(RECORDINGS).get(recordingId)?.status !== 'failed'
  const others = said.filter((one) => !isRecorded(one))
  const isWorthKeeping = others.length > Math.min(said.length / 2, SMALL_TALK_SENTENCES)
  return isWorthKeeping ? others.map(({ segment }) => segment) : []
}

/**
 * What nobody has recorded, with what the audience of a show has heard apart from what its hosts
 * said before and after it: they may share the transcript. Small talk around the show isn't kept.
 */
function splitByAudience(platform: Platform, said: readonly StoredSegment[]) {
  const [heard, backstage] = [false, true].map((isWanted) =>
    said.filter(({ isBackstage = false }) => isBackstage === isWanted),
  ) as [StoredSegment[], StoredSegment[]]
  if (heard.length === 0 || backstage.length === 0)
    return [{ said: listUnrecorded(platform, said), isBackstage: heard.length === 0 }]
  const talk = listUnrecorded(platform, backstage)
  return [
    { said: listUnrecorded(platform, heard), isBackstage: false },
    { said: talk.length > Math.min(heard.length, SMALL_TALK_SENTENCES) ? talk : [], isBackstage: true },
  ]
}

/** What nobody has recorded of a meeting is kept in a recording without a video, one for each visit. */
function keepWordsAlone(platform: Platform, key: SessionKey) {
  const session = findSavedSession(platform, key)
  if (!session) return
  const visits = listVisits(platform, key)
  // Nobody may have spoken in some of them.
  const isOfMany = session.isOfSeveral === true || visits.some(({ start }) => start > 0)
  visits.forEach(({ start, said: all }, index) => {
    const last = all.findLast(({ visitStart = 0 }) => visitStart === start)
    const calledThen = last?.sessionName || session.roomName
    const isNamedInHistory = !isOfMany && !session.eventNames?.next && session.name.includes(calledThen)
    const parts = splitByAudience(platform, all)
    for (const { said, isBackstage } of parts) {
      const [first, final] = [said[0], said.at(-1)]
      if (!first || !final) continue
      const whole = {
        startMs: start || session.startedAt,
        endMs: visits[index + 1]?.start ?? platform.clock.now(),
      }
      const speakers = Array.from(new Set(said.map(({ speaker }) => speaker)), (name) => ({ name }))
      const hasOnlySpeakers = isOfMany || isBackstage
      keepWords(platform, session, said, {
        companySince: start,
        ...(parts.length === 1 ? whole : { startMs: first.startMs, endMs: final.endMs }),
        participants: hasOnlySpeakers ? speakers : session.participants.map(({ name }) => ({ name })),
        name: isNamedInHistory ? session.name : calledThen,
        ...(isBackstage && { isBackstage }),
      })
    }
  })
}

function keepWords(
  platform: Platform,
  session: StoredSession,
  said: readonly SpokenSegment[],
  {
    startMs,
    endMs,
    ...ofVisit
  }: Pick<SpokenSegment, 'startMs' | 'endMs'> &
    Pick<Recording, 'companySince' | 'participants' | 'name' | 'isBackstage'>,
) {
  const { ownerId, roomId, sessionId } = session
  const recording = platform.records.of(RECORDINGS).create({
    ownerId,
    roomId,
    sessionId,
    recordingType: 'transcript_only',
    roomName: session.roomName,
    // With the event's id, this would be its replay, which is a video.
    eventId: null,
    sid: '',
    sessionGroupId: `${roomId}:${sessionId}`,
    status: 'completed',
    startedAt: new Date(startMs).toISOString(),
    stoppedAt: new Date(endMs).toISOString(),
    ...ofVisit,
    folderId: null,
    share: NOT_SHARED,
    viewCount: 0,
    transcriptStatus: 'completed',
  })
  changeWords(platform, recording, { segments: said.map((one) => lineOf(one, startMs)) })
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
