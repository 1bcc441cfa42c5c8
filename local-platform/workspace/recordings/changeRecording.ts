import { sessionsIn } from '../../events/eventRecords'
import { deleteOrAlert } from '../../partners/ledger/systemAlerts'
import type { Platform } from '../../platform'
import {
  type Recording,
  RECORDING_VIEWS,
  RECORDING_WORDS,
  RECORDINGS,
  type StoredRecording,
} from './recordingRecords'

/** Stores a change of a recording, and keeps the replay of its event in step. */
export function changeRecording(
  platform: Platform,
  id: string,
  changes: Partial<Recording>,
): StoredRecording {
  const changed = platform.records.of(RECORDINGS).update(id, changes)
  updateReplay(platform, changed)
  platform.events.announce('record.updated', changed.ownerId ?? '', { kind: RECORDINGS.name, id })
  return changed
}

/** Deletes a recording with its words and its file. */
export function removeRecording(platform: Platform, recording: StoredRecording): void {
  const { records, files, events } = platform
  const { id, ownerId } = recording
  records.together(() => {
    records.of(RECORDING_WORDS).removeWhere({ recordingId: id })
    records.of(RECORDING_VIEWS).removeWhere({ recordingId: id })
    records.of(RECORDINGS).remove(id)
  })
  const file = recording.file && files.find(recording.file.key)
  const what = `A file of the deleted recording “${recording.name}” is still on the disk.`
  const alert = { type: 'recording_deletion_incomplete', what, data: { recordingId: id } } as const
  if (file) deleteOrAlert(platform, ownerId, alert, () => files.remove(file))
  updateReplay(platform, recording)
  events.announce('record.deleted', ownerId ?? '', { kind: RECORDINGS.name, id })
}

/** An event's replay is its newest playable recording of what the audience saw. Visitors learn its link only while that is public. */
function updateReplay(platform: Platform, { eventId, ownerId }: StoredRecording) {
  const sessions = sessionsIn(platform)
  if (!eventId || !sessions.get(eventId)) return
  const recorded = platform.records.of(RECORDINGS).list({ eventId, ownerId }, { descending: true })
  const all = recorded.filter(({ isBackstage }) => !isBackstage)
  const ready = all.find(({ status }) => status === 'completed')
  const isComing = all.some(({ status }) => status !== 'failed')
  sessions.update(eventId, {
    replayStatus: ready ? 'ready' : isComing ? 'processing' : 'unavailable',
    replayRecordingId: ready?.id,
    replayShareToken: ready?.share.isPublic ? ready.shareToken : undefined,
  })
  platform.events.announce('record.updated', ownerId ?? '', { kind: 'scheduled-meeting', id: eventId })
}
