import { existsSync, mkdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { text } from '@/lib/language/text'
import { isDiskFull } from '../../ground/storage/database'
import type { Platform } from '../../platform'
import { liveOf } from '../../live/live'
import {
  finishRecording,
  listUnfinished,
  stopRecording,
} from '../../workspace/recordings/capture/recordingLife'
import type { StoredRecording } from '../../workspace/recordings/recordingRecords'
import { makeSeekable } from './RecordingFile'

/** Somebody may have made room on the disk by then. */
const RETRY_AFTER_MS = 5 * 60_000
const CUT_SHORT = text('The server stopped during this recording, so its end is missing.')

/** Where the file of a recording grows until the library takes it. */
export function takePath({ files }: Platform, recordingId: string): string {
  const folder = join(dirname(files.folder), 'takes')
  mkdirSync(folder, { recursive: true })
  return join(folder, `${recordingId}.part`)
}

interface TakeEnd {
  /** Notes in the library that the capture is over; once is enough. */
  stop: () => void
  partialReason?: string
}

/**
 * Hands what was captured to the library, which marks the recording as failed where that is nothing. On a full disk the
 * capture stays where it is until there is room again.
 */
export async function saveTake(platform: Platform, recordingId: string, end: TakeEnd): Promise<void> {
  const fragments = takePath(platform, recordingId)
  const finished = `${fragments}.mp4`
  let isDone = true
  try {
    end.stop()
    await makeSeekable(fragments, finished)
  } catch (error) {
    console.error('A recording could not be finished:', String(error))
    isDone = !isDiskFull(error)
  }
  isDone &&= await finishRecording(platform, recordingId, finished, end)
  await Promise.allSettled([rm(finished), isDone && rm(fragments)])
  if (!isDone) platform.clock.after(RETRY_AFTER_MS, () => void saveTake(platform, recordingId, end))
}

/** Saves what a crash has left of the recordings that ran. */
export async function saveLeftTakes(platform: Platform): Promise<void> {
  const left = listUnfinished(platform).filter(
    ({ id, status }) => status === 'recording' || existsSync(takePath(platform, id)),
  )
  // All at once, and before the first file is done: a restored session may soon be over, and its chat gone.
  const stop = ({ id, roomId }: StoredRecording) => {
    const room = liveOf(platform).rooms.byId(roomId)
    if (room) stopRecording(platform, id, room, room.state?.storedAt)
  }
  left.forEach(stop)
  for (const recording of left) {
    const partialReason = recording.status === 'recording' ? CUT_SHORT : undefined
    await saveTake(platform, recording.id, { stop: () => stop(recording), partialReason })
  }
}
