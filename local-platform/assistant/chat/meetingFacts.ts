/*
 * Brings what is known about a meeting into one shape, whether it comes from an assistant's
 * session or a recording, so that skills needn't know the source. Null stands for a missing
 * meeting as well as a forbidden one, and `takeTurn` answers both with the same 404. A recording
 * without notes still gives its title and empty fields.
 */
import type { OxaActionItem } from '@protocol/oxa/records'
import type { Caller } from '../../accounts/users/callers'
import type { Platform } from '../../platform'
import { recordingRoleOf } from '../../workspace/recordings/recordingAccess'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { wordsOf } from '../../workspace/recordings/words/recordingWords'
import { findOxaSession } from '../oxaSessions'
import { writeRecap } from '../writeRecap'

/** What is known about one meeting, from the assistant's notes or from a recording's. */
export interface MeetingFacts {
  title: string
  summary: string
  decisions: readonly string[]
  actionItems: readonly OxaActionItem[]
  openQuestions: readonly string[]
}

const NOTHING_NOTED = { summary: '', decisions: [], actionItems: [], openQuestions: [] }

/** Null when there is no such meeting, or the caller may not see it. */
export function findMeetingFacts(
  platform: Platform,
  caller: Caller,
  { oxaSessionId, recordingId = '' }: { oxaSessionId?: string; recordingId?: string },
): MeetingFacts | null {
  if (oxaSessionId) {
    const session = findOxaSession(platform, caller.user.id, oxaSessionId)
    if (!session) return null
    const { roomName, workspace } = session
    // The empty fields come first, so the recap's own values replace them. A recap is written only
    // if the session has none.
    return { ...NOTHING_NOTED, title: roomName, ...(session.recap ?? writeRecap(roomName, workspace)) }
  }
  const recording = platform.records.of(RECORDINGS).get(recordingId)
  if (!recording || !recordingRoleOf(platform, caller, recording)) return null
  const { notes } = wordsOf(platform, recording.id)
  if (!notes) return { ...NOTHING_NOTED, title: recording.name }
  // Action items from a recording carry no `done`, so `openTasks` counts them all as open.
  return {
    title: recording.name,
    summary: notes.summary.purpose,
    decisions: notes.decisions,
    actionItems: notes.actionItems.map(({ task, assignee }) => ({ text: task, owner: assignee })),
    openQuestions: notes.openQuestions,
  }
}
