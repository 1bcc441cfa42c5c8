import { hasTeamPermission } from '@protocol/teamRoles'
import { isShutOut } from '../../accounts/invites/mailLimits'
import type { Caller } from '../../accounts/users/callers'
import { sessionsIn } from '../../events/eventRecords'
import { replayEndOf } from '../../events/eventSettings'
import { webinarRolesOf } from '../../events/schedule/storeSession'
import type { IdRequest } from '../../ground/http/fields'
import { forbidden, notFound } from '../../ground/refusal'
import { holding, type Match, oneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { anyColleagueOf, mayLookInto, pastMeetingsInReach } from '../rooms/pastMeetings'
import { RECORDINGS, type ShareSettings, type StoredRecording } from './recordingRecords'

/** The owner does everything with a recording; team admins and the co-hosts of its webinar open and download it. */
type Standing = 'owner' | 'team_admin' | 'cohost'

/** Nobody can refuse to be a co-host. What comes from an account that staff have disabled goes with it. */
const listCoHosted = (platform: Platform, { user }: Caller) =>
  webinarRolesOf(platform, user).filter(
    ({ role, ownerId }) => role === 'cohost' && !isShutOut(platform, ownerId),
  )

/** The caller's standing for a recording. Null for strangers. */
export function recordingRoleOf(
  platform: Platform,
  caller: Caller,
  recording: StoredRecording,
): Standing | null {
  const { ownerId, roomId, eventId, viewerIds } = recording
  if (ownerId === caller.user.id) return 'owner'
  const isOfTeam = ownerId === caller.accountId && hasTeamPermission(caller.member, 'recordings.view')
  if (isOfTeam && mayLookInto(platform, caller, roomId)) return 'team_admin'
  // A webinar's co-host gets its recordings wherever it was held, but no patient's visit.
  const isCoHost =
    eventId &&
    viewerIds?.includes(caller.user.id) !== false &&
    listCoHosted(platform, caller).some(({ sessionId }) => sessionId === eventId)
  return isCoHost && mayLookInto(platform, anyColleagueOf(ownerId), roomId) ? 'cohost' : null
}

/** The recordings to which the caller is no stranger, as a search. */
export function recordingsInReach(platform: Platform, caller: Caller): Match<StoredRecording> {
  const { user, member, accountId } = caller
  const coHosted = listCoHosted(platform, caller)
  if (!member && coHosted.length === 0) return { ownerId: user.id }
  const hosts = [...new Set(coHosted.map(({ ownerId }) => ownerId ?? ''))]
  const eventsOf = (host: string) => coHosted.filter(({ ownerId }) => ownerId === host)
  return {
    ownerId: oneOf([user.id, accountId, ...hosts]),
    anyOf: [
      { ownerId: user.id },
      ...(hasTeamPermission(member, 'recordings.view')
        ? [{ ownerId: accountId, ...pastMeetingsInReach(platform, caller) }]
        : []),
      ...hosts.map((ownerId) => ({
        ownerId,
        eventId: oneOf(eventsOf(ownerId).map(({ sessionId }) => sessionId)),
        viewerIds: holding([null, user.id]),
        ...pastMeetingsInReach(platform, anyColleagueOf(ownerId)),
      })),
    ],
  }
}

/** The recording that the path names, for somebody who may see it, or change it. Strangers learn of none. */
export function needRecording(platform: Platform, request: IdRequest, right: 'view' | 'change' = 'view') {
  const caller = platform.callers.need(request)
  const recording = platform.records.of(RECORDINGS).get(request.params.id)
  const standing = recording && recordingRoleOf(platform, caller, recording)
  if (!standing) throw notFound('This recording does not exist, or you have no access to it.')
  if (right === 'change' && standing !== 'owner') throw forbidden('Only the owner can change this recording.')
  return { caller, recording, standing }
}

/**
 * A recording's name for an agency or staff, who see it in their lists. In a clinic, the real name
 * may be a patient's.
 */
export const countedNameOf = (platform: Platform, { ownerId, roomId, name, roomName }: StoredRecording) =>
  mayLookInto(platform, anyColleagueOf(ownerId), roomId) ? name : roomName

/**
 * A recording's share settings as they hold now. Until its owner chooses another date, the link of an event's
 * recording ends with the last day of the event's replay: registrants have it in their mail. Later recordings of a
 * series are none of that replay.
 */
export function shareOf(platform: Platform, { share, eventId, startedAt }: StoredRecording): ShareSettings {
  const hasOwnEnd = share.isDateChosen || share.expiresAt !== null
  const event = hasOwnEnd || !eventId ? null : sessionsIn(platform).get(eventId)
  const replayEnd = event && replayEndOf(event)
  return replayEnd && replayEnd > startedAt ? { ...share, expiresAt: replayEnd } : share
}

/**
 * Whether the recording's link is switched on and has not expired. Staff disable accounts that do
 * harm: what they have shared closes, too.
 */
export function isShared(platform: Platform, recording: StoredRecording): boolean {
  const { isPublic, expiresAt } = shareOf(platform, recording)
  const isOver = expiresAt !== null && Date.parse(expiresAt) <= platform.clock.now()
  return isPublic && !isOver && !isShutOut(platform, recording.ownerId)
}

/** Whether somebody who holds the recording's link may watch it now. */
export function mayWatchByLink(
  platform: Platform,
  caller: Caller | null,
  recording: StoredRecording,
): boolean {
  if (caller && recordingRoleOf(platform, caller, recording)) return true
  return isShared(platform, recording) && (caller !== null || !recording.share.requiresAuth)
}

/**
 * Whether two recordings show the same group of guests. Hosts may see and record one group after
 * another, even in several sessions on the same page.
 */
export const isOfSameCompany = (one: StoredRecording, other: StoredRecording): boolean =>
  one.sessionId === other.sessionId && (one.companySince ?? 0) === (other.companySince ?? 0)

/**
 * Whether two recordings show exactly the same guests. A link to one of them must not give access
 * to others.
 */
export const hasSameGuests = (one: StoredRecording, other: StoredRecording): boolean =>
  one.guestIds?.join() === other.guestIds?.join()

/**
 * The recordings that were made together with this one, in order. A host's page may record several
 * patients or guests. A patient's link must only show their own visit.
 */
export function listParts(platform: Platform, recording: StoredRecording): StoredRecording[] {
  const { sessionGroupId, ownerId, roomId } = recording
  if (!mayLookInto(platform, anyColleagueOf(ownerId), roomId)) return [recording]
  const ofPage = platform.records.of(RECORDINGS).list({ sessionGroupId, ownerId }, { orderBy: 'startedAt' })
  return ofPage.filter((part) => isOfSameCompany(part, recording))
}
