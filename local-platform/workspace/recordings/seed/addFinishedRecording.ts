/*
 * Writes a recording into storage without any capture: first the video file, then the record with
 * default values, then the caller's changes through `changeRecording`. If the transcript still
 * counts as completed after that, the spoken lines and the chat are stored and summarized. The
 * steps build on each other, because the record needs the key of the file and the words need the
 * id of the record.
 */
import { newSecret } from '../../../ground/oneTimeSecrets'
import type { Platform } from '../../../platform'
import { ROOMS } from '../../rooms/roomRecord'
import { changeRecording } from '../changeRecording'
import {
  type MediaFacts,
  NOT_SHARED,
  type RecordedMessage,
  type Recording,
  RECORDINGS,
  type SpokenLine,
  type StoredRecording,
} from '../recordingRecords'
import { changeWords, summarize } from '../words/recordingWords'

export interface SeededRecording {
  ownerId: string
  name: string
  roomId: string
  /**
   * In milliseconds since the epoch. The times in `lines` and `chat` count from here.
   */
  startMs: number
  video: { name: string; bytes: Buffer; facts: MediaFacts }
  people: readonly string[]
  lines: readonly SpokenLine[]
  chat?: readonly (Pick<RecordedMessage, 'senderName' | 'text'> & { afterMs: number })[]
  /** A status other than "completed" leaves the video out. */
  more?: Partial<Recording>
}

/** Puts a recording into the library as if its meeting had been captured then. */
export async function addFinishedRecording(
  platform: Platform,
  { ownerId, name, roomId, startMs, video, people, lines, chat = [], more = {} }: SeededRecording,
): Promise<StoredRecording> {
  const { records, files } = platform
  const at = (afterMs: number) => new Date(startMs + afterMs).toISOString()
  // Any status in `more` skips the file, so a playable recording must leave it unset.
  const saved = more.status ? null : await files.save(video.name, video.bytes, ownerId, { isGuarded: true })
  // One id serves as recording, session and group, so the recording stands alone unless `more`
  // puts it into a group with others.
  const sid = records.nextId()
  const { id } = records.of(RECORDINGS).create({
    ownerId,
    name,
    roomName: records.of(ROOMS).get(roomId)?.name ?? '',
    roomId,
    sid,
    sessionId: sid,
    sessionGroupId: sid,
    eventId: null,
    status: 'completed',
    startedAt: at(0),
    stoppedAt: at(video.facts.duration * 1000),
    ...(saved && { file: { ...video.facts, key: saved.key, size: saved.size } }),
    participants: people.map((person) => ({ name: person })),
    folderId: null,
    shareToken: newSecret(),
    share: NOT_SHARED,
    viewCount: 0,
    transcriptStatus: 'completed',
  })
  const recording = changeRecording(platform, id, more)
  // Checked on the changed record, not on the default: a transcript set to "disabled" ends up
  // without words, chat and summary.
  if (recording.transcriptStatus !== 'completed') return recording
  // The offset doubles as the id, so two messages of one recording need different values of
  // `afterMs`.
  const messages = chat.map(({ afterMs, ...said }) => ({
    ...said,
    id: String(afterMs),
    timestamp: at(afterMs),
  }))
  // Must come before `summarize`, which gets only the recording and no words.
  changeWords(platform, recording, { segments: [...lines], messages })
  return summarize(platform, recording)
}
