import type { Caller } from '../../accounts/users/callers'
import { findRegistrantsReplay } from '../../events/replays/replayAccess'
import type { Platform } from '../../platform'
import { findSavedSession } from '../history/savedSessions'
import { videoAddressOf, type Watcher } from './files/videoAddress'
import { recordingRoleOf, shareOf } from './recordingAccess'
import type { StoredRecording } from './recordingRecords'
import { hasViewOnlyLink } from './viewOnlyLinks'
import { isWithoutSpeech } from './words/recordingWords'

/** A recording without a video is as long as its meeting. */
const secondsOfWords = ({ recordingType, startedAt, stoppedAt = startedAt }: StoredRecording) =>
  recordingType ? Math.round((Date.parse(stoppedAt) - Date.parse(startedAt)) / 1000) : 0

/** The data for everybody who may watch a recording. */
export function showToWatcher(platform: Platform, recording: StoredRecording, watcher: Watcher) {
  const { id, file, transcriptStatus } = recording
  return {
    id,
    _id: id,
    name: recording.name,
    roomName: recording.roomName,
    status: recording.status,
    recordingType: recording.recordingType ?? 'agora_cloud',
    createdAt: recording.startedAt,
    recordingStoppedAt: recording.stoppedAt,
    recordingEndedAt: recording.stoppedAt,
    s3VideoUrl: file && videoAddressOf(platform, id, watcher),
    playbackReady: file !== undefined,
    playbackFailureReason: recording.failureReason,
    duration: file?.duration ?? secondsOfWords(recording),
    fileSize: file?.size ?? 0,
    partial: recording.partialReason !== undefined,
    partialReason: recording.partialReason,
    participantCount: recording.participants.length,
    transcriptStatus,
    transcriptWorkState: isWithoutSpeech(recording) ? 'no_speech' : undefined,
    hasSavedTranscript: transcriptStatus === 'completed',
    summaryStatus: recording.summaryStatus,
    shareSettings: { ...shareOf(platform, recording), allowExport: recording.share.allowDownload },
  }
}

/** A recording in the library of its owner, a team admin or a co-host. Only the owner learns its link. */
export function showRecording(platform: Platform, recording: StoredRecording, caller: Caller) {
  const standing = recordingRoleOf(platform, caller, recording)
  const { id, eventId, roomId, sessionId, sessionGroupId, participants, folderId, shareToken, viewCount } =
    recording
  return {
    ...showToWatcher(platform, recording, { caller }),
    meetingId: roomId,
    sessionId,
    sessionGroupId,
    participants: participants.map(({ name }) => ({ name })),
    isBackstage: recording.isBackstage === true,
    isOfSeveral: recording.isOfSeveral === true,
    isRegistrantsReplay: eventId !== null && findRegistrantsReplay(platform, eventId)?.id === id,
    ...(standing === 'owner'
      ? { folderId, shareToken, viewCount, hasSupportLink: hasViewOnlyLink(platform, id) }
      : { access: 'viewer', viewerRole: standing }),
  }
}

/**
 * The recorded people with their addresses, so that the owner can mail them a recap. Two people of a
 * session may have the same name, and only one of them may be in this recording: they get none.
 */
function listAddressed(platform: Platform, recording: StoredRecording) {
  const known = findSavedSession(platform, recording)?.participants ?? []
  return recording.participants.map(({ name }) => {
    const [person, ...namesakes] = known.filter((one) => one.name === name)
    return { name, email: namesakes.length === 0 ? person?.email : undefined }
  })
}

/** The same with its tracks. There is only one, because the whole stage is recorded together. */
export function showWithTracks(platform: Platform, recording: StoredRecording, caller: Caller) {
  const shown = showRecording(platform, recording, caller)
  const isOwn = recording.ownerId === caller.user.id
  const { key: _, ...facts } = recording.file ?? { key: '' }
  const statusOfFile = shown.partial ? 'partial' : 'ready'
  const master = {
    ...facts,
    trackId: recording.id,
    participantName: recording.roomName,
    isMaster: true,
    trackKind: 'video',
    status: recording.file ? statusOfFile : recording.status,
    url: shown.s3VideoUrl,
  }
  return {
    ...shown,
    ...(isOwn && { participants: listAddressed(platform, recording) }),
    tracks: recording.status === 'failed' ? [] : [master],
  }
}
