/*
 * Shows a customer's recordings to staff and switches on public links that allow nothing but
 * viewing. Both exported functions ask findObstacle, so what the library says about a recording
 * and what sharing refuses follow the same rules. Showing builds a plain object, while sharing
 * hands its change to changeRecording.
 */
import { recordOf } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import { USERS } from '../../accounts/users/users'
import { findEventState } from '../../events/publicEvent'
import { newSecret } from '../../ground/oneTimeSecrets'
import { notFound, Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { changeRecording } from '../../workspace/recordings/changeRecording'
import { isShared, standingOf } from '../../workspace/recordings/recordingAccess'
import { RECORDINGS, type StoredRecording } from '../../workspace/recordings/recordingRecords'
import { showRecording } from '../../workspace/recordings/showRecording'

const VIEW_ONLY = { isPublic: true, requiresAuth: false, allowDownload: false, allowExport: false }

/**
 * Decided by the owner's partner profile, not by the recording, so a change of that profile
 * applies to the recordings they already have.
 */
const isOfClinic = ({ records }: Platform, { ownerId }: StoredRecording) =>
  recordOf(records.of(USERS).get(ownerId ?? '')?.partnerProfile).kind === 'clinic-telehealth'

/**
 * A recording without an event, or whose event names no end, is not over. The end itself counts as
 * over: with an end at 12:00, the answer is true from 12:00 sharp. A date that can't be parsed
 * gives NaN, which compares as false.
 */
function isReplayOver(platform: Platform, { eventId }: StoredRecording): boolean {
  const until = eventId && findEventState(platform, eventId)?.replay_available_until
  return typeof until === 'string' && Date.parse(until) <= platform.clock.now()
}

/** Why staff cannot make a view-only link of a recording; null when they can. */
function findObstacle(platform: Platform, customer: Caller, recording: StoredRecording) {
  // The 403 reasons are tested before the 409 ones, which are about the video's state. A clinic
  // recording that is still processing thus gets the clinic reason and no promise of a link once
  // it is ready.
  const blocked = (reason: string) => ({ status: 403, code: 'VIEW_AS_SHARE_BLOCKED', reason })
  if (recording.ownerId !== customer.user.id)
    return blocked('Owned by another account — copy from the owner’s account.')
  if (isOfClinic(platform, recording)) return blocked('Public links aren’t available for clinic recordings.')
  if (isReplayOver(platform, recording))
    return blocked('This webinar replay window has ended, so a public view-only link is no longer available.')
  if (recording.status === 'recording' || recording.status === 'processing')
    return {
      status: 409,
      code: 'RECORDING_NOT_READY',
      reason: 'Still processing — link will be available once ready.',
    }
  // The file decides here, not the status: a recording marked as failed that has a file can still
  // be shared.
  if (recording.file) return null
  return {
    status: 409,
    code: 'RECORDING_UNAVAILABLE',
    reason: 'Video isn’t playable yet — no view-only link available.',
  }
}

/** A recording as the customer's library lists it, with what it has in place of where that is. */
export function showVisitedRecording(platform: Platform, customer: Caller, recording: StoredRecording) {
  // Other fields that showRecording returns pass through unchanged, so a new one that tells where
  // the video is must be taken out here too.
  const { s3VideoUrl: _, shareToken: __, ...shown } = recordOf(showRecording(platform, recording, customer))
  const obstacle = findObstacle(platform, customer, recording)
  // A running link counts as view-only if these three are off. One that permits downloads gives
  // false, even though it is public.
  const { requiresAuth, allowDownload, allowExport } = recording.share
  return {
    ...shown,
    hasVideo: recording.file !== undefined,
    hasUploadedVideo: recording.file !== undefined,
    hasPlaybackFailure: recording.status === 'failed',
    hasActiveViewOnlyLink: isShared(platform, recording) && !requiresAuth && !allowDownload && !allowExport,
    publicShareBlocked: isOfClinic(platform, recording),
    replayExpired: isReplayOver(platform, recording),
    viewOnlyLinkEligibility: { eligible: !obstacle, code: obstacle?.code, reason: obstacle?.reason },
  }
}

/** Switches a recording's public link on, without downloads and exports. */
export function shareViewOnly(platform: Platform, customer: Caller, recordingId: string): StoredRecording {
  const recording = platform.records.of(RECORDINGS).get(recordingId)
  // A recording the customer has no standing on gets the same answer as an unknown id, so the
  // reply doesn't reveal that it exists. One they can reach but don't own passes here and is
  // stopped by findObstacle.
  if (!recording || !standingOf(platform, customer, recording))
    throw notFound('This recording does not exist.')
  const obstacle = findObstacle(platform, customer, recording)
  if (obstacle) throw new Refusal(obstacle.status, obstacle.reason, { code: obstacle.code })
  // A link that its owner has switched off, or let expire, must not come back to life.
  const running = isShared(platform, recording) ? recording : null
  // A running link keeps its token and its end, so addresses already handed out go on working, now
  // without downloads and exports. Otherwise the link gets a new secret and no end.
  return changeRecording(platform, recording.id, {
    shareToken: running?.shareToken ?? newSecret(),
    share: { ...VIEW_ONLY, expiresAt: running?.share.expiresAt ?? null },
  })
}
