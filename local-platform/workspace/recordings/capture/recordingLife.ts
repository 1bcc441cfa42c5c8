import { createReadStream } from 'node:fs'
import { extname } from 'node:path'
import { runApart } from '../../../ground/apart/runApart'
import { newSecret } from '../../../ground/oneTimeSecrets'
import { oneOf } from '../../../ground/storage/conditions'
import { isDiskFull } from '../../../ground/storage/database'
import { readableMessages } from '../../../live/chat/readableMessages'
import type { LiveRoom } from '../../../live/rooms/liveRoom'
import type { RoomState } from '../../../live/rooms/roomState'
import type { Platform } from '../../../platform'
import { findSavedSession } from '../../history/savedSessions'
import { ROOMS } from '../../rooms/roomRecord'
import { changeRecording } from '../changeRecording'
import { NOT_SHARED, type RecordedMessage, RECORDINGS, type StoredRecording } from '../recordingRecords'
import { changeWords, settleTranscript } from '../words/recordingWords'
import type { measureMedia } from './measureMedia'

const MEASURING = { module: new URL('measureMedia.ts', import.meta.url), name: 'measureMedia' }
const NO_VIDEO = 'The cloud recorder didn’t upload any playable video for this recording.'

/** A capture of the room's running session begins: it stands in the library from now on. */
export function openRecording(
  platform: Platform,
  room: LiveRoom,
  { sid, sessionGroupId, orderedAt }: { sid: string; sessionGroupId?: string; orderedAt: number },
): StoredRecording {
  const { records, clock, events } = platform
  const { id: roomId, ownerId, state } = room
  const roomName = records.of(ROOMS).get(roomId)?.name ?? room.key
  const { id } = records.of(RECORDINGS).create({
    ownerId,
    name: state?.sessionName || roomName,
    roomId,
    roomName,
    sessionId: state?.sessionId ?? '',
    eventId: state?.eventId ?? null,
    isBackstage: state?.sessionType === 'webinar' && state.webinarLaunchedAt === null,
    sid,
    // A page names the group: the room's id keeps it from joining the recordings of another room.
    sessionGroupId: `${roomId}:${sessionGroupId || sid}`,
    status: 'recording',
    startedAt: clock.isoNow(),
    orderedAt: new Date(orderedAt).toISOString(),
    participants: listPresent(room),
    folderId: null,
    shareToken: newSecret(),
    share: NOT_SHARED,
    viewCount: 0,
    transcriptStatus: state?.hostControls.transcriptionOff ? 'disabled' : 'none',
  })
  events.announce('recording.started', ownerId, { recordingId: id, roomId })
  return changeRecording(platform, id, {})
}

/** The capture has stopped and its file is being finished. Call it while the session runs: its chat is kept now. */
export function stopRecording(
  platform: Platform,
  id: string,
  room: LiveRoom,
  stoppedAt = platform.clock.now(),
): void {
  const recording = platform.records.of(RECORDINGS).get(id)
  if (recording?.status !== 'recording') return
  const names = new Set(
    [...recording.participants, ...listPresent(room), ...listAttended(platform, recording, room)].map(
      ({ name }) => name,
    ),
  )
  if (room.state) changeWords(platform, recording, { messages: listPublicChat(room.state, recording) })
  // Once a host has switched transcription off, it stays off for the session.
  const wasUnheard = recording.transcriptStatus === 'none' && room.state?.hostControls.transcriptionOff
  changeRecording(platform, id, {
    ...(wasUnheard && { transcriptStatus: 'disabled' }),
    status: 'processing',
    stoppedAt: new Date(stoppedAt).toISOString(),
    participants: Array.from(names, (name) => ({ name })),
  })
}

/**
 * Copies a finished, seekable video file into the store and makes the recording playable; the caller removes its own
 * copy afterwards. Never rejects: a file without a picture fails the recording. False while the disk has no room for it:
 * the recording stays in processing, to be tried again.
 */
export async function finishRecording(
  platform: Platform,
  id: string,
  path: string,
  { partialReason }: { partialReason?: string } = {},
): Promise<boolean> {
  const { records, files, events, clock } = platform
  try {
    const facts = await runApart<typeof measureMedia>(MEASURING, path)
    const { ownerId, roomId, stoppedAt = clock.isoNow() } = records.of(RECORDINGS).need(id)
    const saved = await files.save(`recording${extname(path)}`, createReadStream(path), ownerId, {
      isGuarded: true,
    })
    // It may have been deleted while its file was copied.
    if (!records.of(RECORDINGS).get(id)) {
      files.remove(saved)
      return true
    }
    const file = { ...facts, key: saved.key, size: saved.size }
    const changes = { file, stoppedAt, partialReason, failureReason: undefined }
    settleTranscript(platform, changeRecording(platform, id, { ...changes, status: 'completed' }))
    events.announce('recording.completed', ownerId ?? '', {
      recordingId: id,
      roomId,
      duration: file.duration,
    })
  } catch (error) {
    if (isDiskFull(error)) return false
    failRecording(platform, id)
  }
  return true
}

/** No video will come of this capture. */
function failRecording(platform: Platform, id: string, failureReason = NO_VIDEO): void {
  try {
    const recording = platform.records.of(RECORDINGS).get(id)
    if (!recording || recording.file) return
    const stoppedAt = recording.stoppedAt ?? platform.clock.isoNow()
    settleTranscript(platform, changeRecording(platform, id, { status: 'failed', failureReason, stoppedAt }))
  } catch (error) {
    // The platform is closing or its disk is full; the next start finds the recording unfinished.
    console.error('A failed recording could not be marked:', error)
  }
}

/** The recordings that are still captured or processed, of all accounts. */
export const listUnfinished = ({ records }: Platform): StoredRecording[] =>
  records.of(RECORDINGS).list({ status: oneOf(['recording', 'processing']) })

const listPresent = ({ places }: LiveRoom) =>
  Array.from(new Set(Array.from(places.values(), ({ person }) => person.name)), (name) => ({ name }))

/** Everybody whom the history has seen in the session: also who only watched a webinar, or has left by now. */
const listAttended = (platform: Platform, recording: StoredRecording, room: LiveRoom) =>
  (findSavedSession(platform, recording)?.participants ?? []).map(({ uid, name }) => ({
    name: room.placeOf(uid)?.person.name ?? name,
  }))

/** What was written to everybody during the capture, but for its pauses. Direct messages never enter a recording. */
function listPublicChat(state: RoomState, { startedAt, pauses = [] }: StoredRecording): RecordedMessage[] {
  const isInPause = (at: number) => pauses.some(({ from, to = Infinity }) => at >= from && at < to)
  return readableMessages(state, null)
    .filter(({ isDeleted, serverTs = 0 }) => !isDeleted && serverTs >= Date.parse(startedAt))
    .filter(({ serverTs = 0 }) => !isInPause(serverTs))
    .map(({ id, userName = '', message, serverTs = 0 }) => ({
      id,
      senderName: userName,
      text: message,
      timestamp: new Date(serverTs).toISOString(),
    }))
}
