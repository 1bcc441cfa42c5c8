import { hasTeamPermission } from '@protocol/teamRoles'
import type { Caller } from '../../accounts/users/callers'
import { forbidden, notFound } from '../../ground/refusal'
import { type Match, oneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { mayLookInto, pastMeetingsInReach } from '../rooms/pastMeetings'
import { CLIPS, type StoredClip } from './clipRecords'

const TEAM_PERMISSIONS = { view: 'recordings.view', change: 'recordings.control' } as const

type Right = keyof typeof TEAM_PERMISSIONS

/** Whether the caller has a right on a clip, or on the clips of a recording. */
export const hasClipRight = (
  platform: Platform,
  caller: Caller,
  { ownerId, roomId }: Pick<StoredClip, 'ownerId' | 'roomId'>,
  right: Right,
): boolean =>
  ownerId === caller.user.id ||
  (ownerId === caller.accountId &&
    hasTeamPermission(caller.member, TEAM_PERMISSIONS[right]) &&
    mayLookInto(platform, caller, roomId))

/** The clips that the caller may see, as a search. */
export function clipsInReach(platform: Platform, caller: Caller): Match<StoredClip> {
  const { user, member, accountId } = caller
  if (!member || !hasTeamPermission(member, TEAM_PERMISSIONS.view)) return { ownerId: user.id }
  const ofTeam = { ownerId: accountId, ...pastMeetingsInReach(platform, caller) }
  return { ownerId: oneOf([user.id, accountId]), anyOf: [{ ownerId: user.id }, ofTeam] }
}

/** A clip for somebody who has the right. Strangers learn of none. */
export function needClip(platform: Platform, caller: Caller, id: string, right: Right): StoredClip {
  const clip = platform.records.of(CLIPS).get(id)
  if (!clip || !hasClipRight(platform, caller, clip, 'view'))
    throw notFound('This clip does not exist, or you have no access to it.')
  if (!hasClipRight(platform, caller, clip, right)) throw forbidden()
  return clip
}
