import { isWebinarLikeSessionType } from '@protocol/roles'
import { type EventRecord, readFirstText, sessionsIn } from '../../events/eventRecords'
import { readSchedule, readStartingControls } from '../../events/eventSettings'
import { stayOf } from '../../events/registrants/presence'
import { isOfLatestMeeting } from '../../events/registrations/attendance'
import { registrationsIn } from '../../events/registrations/registration'
import { liveOf } from '../../live/live'
import { deleteOrAlert } from '../../partners/ledger/systemAlerts'
import type { Platform } from '../../platform'
import { removeUnlessShown } from '../../services/files/removeUnlessShown'
import { recordsByItself } from '../presets/presetRecord'
import { ROOMS } from '../rooms/roomRecord'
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

/** Deletes what people have sent in the recorded chat, unless that session goes on or another record shows it, too. */
function removeChatFiles(platform: Platform, { id, ownerId, sessionId, roomId }: StoredRecording) {
  const { records, files } = platform
  if (liveOf(platform).rooms.byId(roomId)?.state?.sessionId === sessionId) return
  const messages = records
    .of(RECORDING_WORDS)
    .list({ recordingId: id })
    .flatMap((words) => words.messages)
  const sent = messages.flatMap(({ image, file }) => files.findByUrl(image ?? file?.url ?? '') ?? [])
  removeUnlessShown(
    platform,
    ownerId ?? '',
    sent.filter(({ chatRoomId }) => chatRoomId === roomId),
  )
}

/** Deletes a recording with its words and its files. */
export function removeRecording(platform: Platform, recording: StoredRecording): void {
  const { records, files, events } = platform
  const { id, ownerId } = recording
  const file = recording.file && files.find(recording.file.key)
  const what = `A file of the deleted recording “${recording.name}” is still on the disk.`
  const alert = { type: 'recording_deletion_incomplete', what, data: { recordingId: id } } as const
  records.transaction(() => {
    removeChatFiles(platform, recording)
    records.of(RECORDING_WORDS).removeWhere({ recordingId: id })
    records.of(RECORDING_VIEWS).removeWhere({ recordingId: id })
    records.of(RECORDINGS).remove(id)
    if (file) files.remove(file, (erase) => void deleteOrAlert(platform, ownerId, alert, erase))
  })
  updateReplay(platform, recording)
  events.announce('record.deleted', ownerId ?? '', { kind: RECORDINGS.name, id })
}

/**
 * The parts of a planned meeting's recordings that its registrants have seen. Hosts may also record
 * themselves before the others come or after they have left. If no registrant came, the recordings
 * were made for them, so all parts count that show no other guest from before.
 */
function partsWithRegistrants(platform: Platform, session: EventRecord, parts: readonly StoredRecording[]) {
  if (isWebinarLikeSessionType(readFirstText(session, 'session_type'))) return parts
  const now = platform.clock.now()
  const stays = registrationsIn(platform)
    .list({ webinarId: session.id, attendedLive: true })
    .map((registration) => stayOf(registration, now))
    .filter((stay) => stay !== null)
  const endOf = ({ stoppedAt = '' }: StoredRecording) => Date.parse(stoppedAt) || now
  const isSeen = (part: StoredRecording) =>
    stays.some(([from, to]) => Date.parse(part.startedAt) < to && from < endOf(part))
  if (stays.length > 0) return parts.filter(isSeen)
  // A recording that starts by itself also shows hosts who have waited in vain. Nobody waits for half of the class.
  const room = platform.records.of(ROOMS).get(parts[0]?.roomId ?? '')
  const startsByItself = room && recordsByItself(platform.records, room, readStartingControls(session))
  const isOfHosts = ({ guestIds }: StoredRecording) => guestIds?.length === 0
  const recordedMs = parts
    .filter(isOfHosts)
    .reduce((sum, part) => sum + endOf(part) - Date.parse(part.startedAt), 0)
  const haveWaited = startsByItself && recordedMs < readSchedule(session).durationMs / 2
  return parts.filter((part) => !part.isOfEarlierGuest && !(haveWaited && isOfHosts(part)))
}

/**
 * Call this when it is known who came to an event. Before, a recording of only its hosts might have
 * been meant for registrants.
 */
export function reviewReplay(platform: Platform, eventId: string) {
  const recording = platform.records.of(RECORDINGS).find({ eventId })
  if (recording) updateReplay(platform, recording)
}

/**
 * Sets an event's replay: the longest recording that its audience saw, and for a series that of the
 * latest meeting. Other parts may be only minutes before or after a break.
 * The replay isn't ready until all parts are. Visitors only get its link if the recording is
 * public.
 */
function updateReplay(platform: Platform, { eventId, ownerId }: StoredRecording) {
  const sessions = sessionsIn(platform)
  const session = eventId ? sessions.get(eventId) : null
  if (!eventId || !session) return
  const recorded = platform.records.of(RECORDINGS).list({ eventId, ownerId }, { descending: true })
  const onAir = recorded.filter(
    ({ isBackstage, startedAt }) => !isBackstage && isOfLatestMeeting(session, Date.parse(startedAt)),
  )
  const parts = partsWithRegistrants(platform, session, onAir)
  const isComing = parts.some(({ status }) => status === 'recording' || status === 'processing')
  const [ready] = parts
    .filter(({ status }) => status === 'completed')
    .toSorted((one, other) => (other.file?.duration ?? 0) - (one.file?.duration ?? 0))
  const statusAfterwards = ready ? 'ready' : 'unavailable'
  sessions.update(eventId, {
    replayStatus: isComing ? 'processing' : statusAfterwards,
    replayRecordingId: ready?.id,
    replayShareToken: ready?.share.isPublic ? ready.shareToken : undefined,
  })
  platform.events.announce('record.updated', ownerId ?? '', { kind: 'scheduled-meeting', id: eventId })
}
