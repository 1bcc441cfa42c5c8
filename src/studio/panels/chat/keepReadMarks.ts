/*
 * Copies read marks between the chat and the tab's session storage, in both directions. There is
 * one record for each room key, and it names the session it belongs to.
 */
import { recordOf, textOf } from '@protocol/fields'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import type { Studio } from '../../state/Studio'
import { watch } from '../../state/watch'
import { chatOf } from './chatOf'

const STORAGE_PREFIX = 'halvo-chat-read:'

/**
 * Remembers in this tab which chat messages were read, for a reload or a return to the same
 * session.
 */
export function keepReadMarks(studio: Studio, signal: AbortSignal): void {
  const { readMarks } = chatOf(studio)
  const key = STORAGE_PREFIX + studio.entry.get().room.key
  // Marks of another session are ignored, as is everything while the session id is still missing.
  const restore = (sessionId = '') => {
    const kept = readStoredRecord('sessionStorage', key)
    if (!sessionId || kept.sessionId !== sessionId) return
    const marks = Object.entries(recordOf(kept.marks)).map(([channel, id]) => [channel, textOf(id)])
    // Marks set since the page opened are spread last, so an older stored one never replaces them.
    readMarks.patch({ ...Object.fromEntries(marks), ...readMarks.get() })
  }
  watch(studio.room, ({ liveSessionId }) => liveSessionId, restore, signal)
  const keep = (marks: object) => {
    // Empty marks are not written, or a fresh page could wipe the record before restoring it.
    const sessionId = studio.room.get().liveSessionId
    if (sessionId && Object.keys(marks).length > 0)
      writeStorageItem('sessionStorage', key, JSON.stringify({ sessionId, marks }))
  }
  watch(readMarks, (marks) => marks, keep, signal)
}
