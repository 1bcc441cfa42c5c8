/*
 * Shows a customer's recordings to staff and makes view-only links of them. findObstacle holds the
 * rule for both: showVisitedRecording reports its result as eligibility, and shareViewOnly asks
 * again when the link is made, because a recording can change after it was listed.
 */
import { recordOf } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import { USERS } from '../../accounts/users/users'
import { findEventState } from '../../events/publicEvent'
import { notFound, Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { countedNameOf, isShared, recordingRoleOf } from '../../workspace/recordings/recordingAccess'
import { RECORDINGS, type StoredRecording } from '../../workspace/recordings/recordingRecords'
import { showRecording } from '../../workspace/recordings/showRecording'
import { makeViewOnlyLink } from '../../workspace/recordings/viewOnlyLinks'

/**
 * Judged by the owner's profile, not by the recording, so all recordings of one account are
 * treated alike.
 */
const isOfClinic = ({ records }: Platform, { ownerId }: StoredRecording) =>
  recordOf(records.of(USERS).get(ownerId ?? '')?.partnerProfile).kind === 'clinic-telehealth'

/** When the replay of the recording's webinar closes; never for most. */
function findReplayEnd(platform: Platform, { eventId }: StoredRecording): number {
  const until = eventId && findEventState(platform, eventId)?.replay_available_until
  // Infinity spares isReplayOver a special case, since it is never at or before the present.
  return typeof until === 'string' ? Date.parse(until) : Infinity
}

/**
 * The end itself no longer belongs to the window: a replay available until 12:00:00 is over at
 * exactly 12:00:00.
 */
const isReplayOver = (platform: Platform, recording: StoredRecording): boolean =>
  findReplayEnd(platform, recording) <= platform.clock.now()

/** Why staff cannot make a view-only link of a recording; null when they can. */
function findObstacle(platform: Platform, customer: Caller, recording: StoredRecording) {
  const blocked = (reason: string) => ({ status: 403, code: 'VIEW_AS_SHARE_BLOCKED', reason })
  // The order decides which reason is given. The blocks come before the 409 cases, so staff aren't
  // told to wait for a clinic recording that can't be shared even when it is ready.
  if (recording.ownerId !== customer.user.id)
    return blocked('Owned by another account — copy from the owner’s account.')
  if (isOfClinic(platform, recording)) return blocked('Public links aren’t available for clinic recordings.')
  if (isReplayOver(platform, recording))
    return blocked('The replay window has ended, so a public view-only link is no longer available.')
  if (recording.status === 'recording' || recording.status === 'processing')
    return {
      status: 409,
      code: 'RECORDING_NOT_READY',
      reason: 'Still processing — link will be available once ready.',
    }
  if (recording.file) return null
  return {
    status: 409,
    code: 'RECORDING_UNAVAILABLE',
    reason: 'Video isn’t playable yet — no view-only link available.',
  }
}

/** A recording as the customer's library lists it, but with other fields instead of its address. */
export function showVisitedRecording(platform: Platform, customer: Caller, recording: StoredRecording) {
  // Removed by name, so a new field of showRecording that leads to the video would pass through
  // until it is added here.
  const { s3VideoUrl: _, shareToken: __, ...shown } = recordOf(showRecording(platform, recording, customer))
  const obstacle = findObstacle(platform, customer, recording)
  // The customer's own share counts as a view-only link only if it needs no sign-in and allows no
  // download.
  const { requiresAuth, allowDownload } = recording.share
  return {
    ...shown,
    name: countedNameOf(platform, recording),
    ...(isOfClinic(platform, recording) && { participants: [] }),
    hasVideo: recording.file !== undefined,
    hasUploadedVideo: recording.file !== undefined,
    hasPlaybackFailure: recording.status === 'failed',
    hasActiveViewOnlyLink: isShared(platform, recording) && !requiresAuth && !allowDownload,
    publicShareBlocked: isOfClinic(platform, recording),
    replayExpired: isReplayOver(platform, recording),
    viewOnlyLinkEligibility: { eligible: !obstacle, code: obstacle?.code, reason: obstacle?.reason },
  }
}

/** Makes a link by which anybody can watch a customer's recording for a while. The customer's own settings stay. */
export function shareViewOnly(platform: Platform, customer: Caller, recordingId: string) {
  // A recording in which the customer has no role is answered like a missing one. One that they
  // can see but don't own gets further, and findObstacle refuses it with a reason.
  const recording = platform.records.of(RECORDINGS).get(recordingId)
  if (!recording || !recordingRoleOf(platform, customer, recording))
    throw notFound('This recording does not exist.')
  const obstacle = findObstacle(platform, customer, recording)
  if (obstacle) throw new Refusal(obstacle.status, obstacle.reason, { code: obstacle.code })
  const replayEnd = findReplayEnd(platform, recording)
  return { name: recording.name, shareToken: makeViewOnlyLink(platform, recording, replayEnd) }
}
