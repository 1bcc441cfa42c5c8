import { existsSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { text } from '@/lib/language/text'
import { BadFile } from '../../ground/apart/BadFile'
import { makeOwnFolder } from '../../ground/storage/makeOwnFolder'
import { liveOf } from '../../live/live'
import type { Platform } from '../../platform'
import {
  failRecording,
  finishRecording,
  listUnfinished,
  stopRecording,
} from '../../workspace/recordings/capture/recordingLife'
import { changeRecording } from '../../workspace/recordings/changeRecording'
import { RECORDINGS, type StoredRecording } from '../../workspace/recordings/recordingRecords'
import { makeSeekable } from './RecordingFile'

/** The reason of the failure, such as a full disk, may be gone by then. */
const RETRY_AFTER_MS = 5 * 60_000
const CUT_SHORT = text('The server stopped during this recording, so its end is missing.')

const folderOf = ({ files }: Platform) => join(dirname(files.folder), 'takes')

/** Where the file of a recording grows until the library takes it. */
export function takePath(platform: Platform, recordingId: string): string {
  const folder = folderOf(platform)
  makeOwnFolder(folder)
  return join(folder, `${recordingId}.part`)
}

interface TakeEnd {
  /** Notes in the library that the capture is over; once is enough. */
  stop: () => void
}

async function handOver(platform: Platform, recordingId: string, end: TakeEnd) {
  const fragments = takePath(platform, recordingId)
  const finished = `${fragments}.mp4`
  end.stop()
  try {
    if (!existsSync(fragments)) throw new BadFile('Nothing was captured.')
    // The recording is copied twice before the first file is deleted.
    if (!platform.files.hasSpaceToRecord(2 * (await stat(fragments)).size))
      throw new Error('The disk has no space for it.')
    await makeSeekable(fragments, finished, platform.records.of(RECORDINGS).get(recordingId)?.ownerId)
    await finishRecording(platform, recordingId, finished)
    await platform.records.flush()
    await rm(fragments, { force: true })
  } catch (error) {
    if (!(error instanceof BadFile)) throw error
    console.error('A recording holds no video:', error.message)
    failRecording(platform, recordingId)
  } finally {
    await rm(finished, { force: true })
  }
}

/**
 * Moves a finished capture to the library. It is only deleted when the library has it, or if it has
 * no picture. After any other failure it is tried again, also after a restart.
 */
export async function saveTake(platform: Platform, recordingId: string, end: TakeEnd): Promise<void> {
  try {
    await handOver(platform, recordingId, end)
  } catch (error) {
    console.error('A recording could not be finished yet:', String(error))
    platform.clock.after(RETRY_AFTER_MS, () => void saveTake(platform, recordingId, end))
  }
}

/** Removes the captures that nobody needs any more: the library has the recording, or its host has deleted it. */
export async function removeForgottenTakes(platform: Platform): Promise<void> {
  const takes = await readdir(folderOf(platform)).catch(() => [])
  const isForgotten = (name: string) => {
    const recording = platform.records.of(RECORDINGS).get(basename(name, '.part'))
    return !recording || recording.file !== undefined
  }
  for (const name of takes)
    if (name.endsWith('.part') && isForgotten(name)) await rm(join(folderOf(platform), name), { force: true })
}

/** Saves what a crash has left of the recordings that ran. */
export async function saveLeftTakes(platform: Platform): Promise<void> {
  const left = listUnfinished(platform).filter(
    ({ id, status }) => status === 'recording' || existsSync(takePath(platform, id)),
  )
  // All captures are marked as finished before the first file is saved. Restored sessions may end
  // soon, and their chat with them.
  const stop = ({ id, roomId }: StoredRecording) => {
    const room = liveOf(platform).rooms.byId(roomId)
    if (room) stopRecording(platform, id, room, { stoppedAt: room.state?.storedAt })
  }
  for (const recording of left)
    platform.records.transaction(() => {
      // Stored together with the end, so that the next start treats it like any finished recording.
      if (recording.status === 'recording')
        changeRecording(platform, recording.id, { partialReason: CUT_SHORT })
      stop(recording)
    })
  for (const recording of left) await saveTake(platform, recording.id, { stop: () => stop(recording) })
}
