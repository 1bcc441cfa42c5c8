import { existsSync, mkdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Platform } from '../../platform'
import { finishRecording, listUnfinished } from '../../workspace/recordings/capture/recordingLife'
import { makeSeekable } from './RecordingFile'

const CUT_SHORT = 'The server stopped during this recording, so its end is missing.'

/** Where the file of a recording grows until the library takes it. */
export function takePath({ files }: Platform, recordingId: string): string {
  const folder = join(dirname(files.folder), 'takes')
  mkdirSync(folder, { recursive: true })
  return join(folder, `${recordingId}.part`)
}

/** Hands what was captured to the library, which marks the recording as failed where that is nothing. */
export async function saveTake(
  platform: Platform,
  recordingId: string,
  partialReason?: string,
): Promise<void> {
  const fragments = takePath(platform, recordingId)
  const finished = `${fragments}.mp4`
  await makeSeekable(fragments, finished).catch((error: unknown) =>
    console.error('A recording could not be finished:', String(error)),
  )
  await finishRecording(platform, recordingId, finished, { partialReason })
  await Promise.allSettled([rm(fragments), rm(finished)])
}

/** Saves what a crash has left of the recordings that ran. */
export async function saveLeftTakes(platform: Platform): Promise<void> {
  for (const { id, status } of listUnfinished(platform)) {
    if (existsSync(takePath(platform, id)))
      await saveTake(platform, id, status === 'recording' ? CUT_SHORT : undefined)
  }
}
