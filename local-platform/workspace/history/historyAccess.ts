import { hasTeamPermission } from '@protocol/teamRoles'
import type { Caller } from '../../accounts/users/callers'
import { type Match, oneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { pastMeetingsInReach } from '../rooms/pastMeetings'
import { SAVED_SESSIONS, type StoredSession } from './savedSessions'

/** The meetings that the caller may see, as a search: their own, and as a team admin those of their rooms. */
export function sessionsInReach(platform: Platform, caller: Caller): Match<StoredSession> {
  const { user, member, accountId } = caller
  if (!member || !hasTeamPermission(member, 'recordings.view')) return { ownerId: user.id, isSaved: true }
  const ofTeam = { ownerId: accountId, ...pastMeetingsInReach(platform, caller) }
  return { ownerId: oneOf([user.id, accountId]), isSaved: true, anyOf: [{ ownerId: user.id }, ofTeam] }
}

/** A meeting by its session id; null when there is none that the caller may see. */
export const findSessionFor = (platform: Platform, caller: Caller, sessionId: string) =>
  platform.records.of(SAVED_SESSIONS).find({ sessionId, ...sessionsInReach(platform, caller) })
