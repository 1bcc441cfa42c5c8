import type { FastifyRequest } from 'fastify'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import type { Caller } from '../../accounts/users/callers'
import { isClosed } from '../../accounts/users/closedAccounts'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { forbidden } from '../../ground/refusal'
import type { Match } from '../../ground/storage/conditions'
import type { RecordKind, Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { isKeptFromVisits } from '../../workspace/rooms/pastMeetings'

/**
 * The workspace whose integrations a user may manage, or null. An integration sees all rooms and
 * their guests. So only the owner and admins of all rooms may manage them, and in a clinic only
 * admins who are doctors.
 * Keys and hooks check this at each use, so they stop when their maker loses this right.
 */
export function findIntegratedAccount(platform: Platform, userId: string): string | null {
  const { records } = platform
  const user = records.of(USERS).get(userId)
  if (!user || isClosed(user)) return null
  const member = records.of(TEAM_MEMBERS).find({ userId, status: 'active' })
  if (member) {
    const isShut = isKeptFromVisits(platform, { accountId: member.ownerId ?? '', member })
    return member.role === 'admin' && member.allRooms && !isShut ? member.ownerId : null
  }
  return user.ownsWorkspace ? userId : null
}

/**
 * Whether nobody is known to be responsible for a connection that could receive patients' data,
 * which is so in a clinic. Earlier versions didn't store who had made one, and the person may have
 * left. The connection is paused until somebody confirms it or makes it again.
 */
export function isMakerUnknown(
  platform: Pick<Platform, 'records'>,
  { ownerId, createdBy }: Pick<Stored<{ createdBy?: string }>, 'ownerId' | 'createdBy'>,
): boolean {
  const { records } = platform
  const accountId = ownerId ?? ''
  if (createdBy === accountId || !isClinicTelehealthAccount(records.of(USERS).get(accountId))) return false
  const maker = records.of(USERS).get(createdBy ?? '')
  const member = maker && records.of(TEAM_MEMBERS).find({ ownerId, userId: maker.id, status: 'active' })
  return !member || isClosed(maker) || isKeptFromVisits(platform, { accountId, member })
}

/**
 * In a clinic, refuses people who may not see patients' data, because an integration would show it
 * to them.
 */
export function needPatientsTrust(platform: Pick<Platform, 'records'>, caller: Caller): void {
  if (isKeptFromVisits(platform, caller))
    throw forbidden(
      'Integrations learn who visits the clinic, so only its owner and admins who are clinicians can manage them.',
    )
}

/** The caller's workspace, or a refusal for those who may not manage its integrations. */
export function needIntegratedAccount(platform: Platform, request: FastifyRequest): string {
  const caller = platform.callers.need(request)
  const accountId = findIntegratedAccount(platform, caller.user.id)
  if (accountId) return accountId
  needPatientsTrust(platform, caller)
  throw forbidden(
    'Only the workspace owner, and admins who are not limited to certain rooms, can manage integrations.',
  )
}

/** A paused connection whose maker isn't known, or null. */
export function findPausedLink<Link extends { createdBy?: string }>(
  platform: Pick<Platform, 'records'>,
  kind: RecordKind<Link>,
  ownerId: string,
): Stored<Link> | null {
  const link = platform.records.of(kind).find({ ownerId } as Match<Stored<Link>>)
  return link && isMakerUnknown(platform, link) ? link : null
}

/**
 * Resumes a paused connection with its existing keys. The person who does this becomes responsible
 * for it.
 */
export function resumeLink(
  platform: Platform,
  kind: RecordKind<{ createdBy?: string }>,
  request: FastifyRequest,
): string {
  const ownerId = needIntegratedAccount(platform, request)
  const link = findPausedLink(platform, kind, ownerId)
  if (link) platform.records.of(kind).update(link.id, { createdBy: platform.callers.need(request).user.id })
  return ownerId
}
