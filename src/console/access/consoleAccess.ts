/*
 * Turns the user, the account and the team's answer into one description of rights, with functions
 * to ask about a section, a permission or a room. Ownership is settled first, because an owner is
 * never treated as a member. What is left of the membership is normalised and then feeds both the
 * plain flags and the functions, which keep the facts of the call that made them. A change of
 * user, account or membership therefore needs a new description.
 */
import { idText, recordOf, textOf } from '@protocol/fields'
import {
  getMemberRoomIds,
  hasTeamPermission,
  memberHasAllRooms,
  normalizeTeamRole,
  type TeamRole,
} from '@protocol/teamRoles'
import { getRoomIdCandidates, type Room } from '@/dashboard/rooms/room'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import type { TeamAccess } from '@/lib/session/teamMembership'
import type { User } from '@/lib/session/user'
import { isAgencyUser, isPlatformAdmin, isRecordOwner, isSuperAdmin } from '@/lib/staffRoles'
import type { WorkspaceAccount } from '../data/account'
import { canAccessConsoleSection } from './sectionAccess'

/** A colleague's place in the workspace team. */
export interface ConsoleMembership {
  role: TeamRole
  roomScoped: boolean
  allRooms: boolean
  roomIds: string[]
  /** The room that "start a meeting" opens; empty for none. */
  roomId: string
  /**
   * Null when the team's answer has no such role or says "none".
   */
  telehealthRole: string | null
}

export interface AccessFacts {
  user: User | null
  account: WorkspaceAccount | null
  /** Undefined while it is not known; null for somebody outside the team. */
  membership: TeamAccess | null | undefined
}

function readMembership(answer: TeamAccess, user: User | null): ConsoleMembership {
  const roomIds = getMemberRoomIds(answer)
  const defaultRoomId = textOf(recordOf(user?.devicePreferences).defaultRoomId)
  // The preferred room counts only while it is among the member's rooms. With rooms a and b, a
  // preference for b gives b, a preference for c falls back to a, and no rooms at all give an
  // empty string.
  const ownRoomId = roomIds.includes(defaultRoomId) ? defaultRoomId : (roomIds[0] ?? '')
  const clinicRole = textOf(answer.telehealthRole || answer.telehealth_role)
  return {
    role: normalizeTeamRole(answer.role),
    roomScoped: Boolean(answer.room_scoped),
    allRooms: memberHasAllRooms(answer),
    roomIds,
    roomId: idText(answer.roomId) || ownRoomId,
    telehealthRole: clinicRole && clinicRole !== 'none' ? clinicRole : null,
  }
}

/** What the signed-in user is in the workspace, and what follows from it. */
export function describeAccess({ user, account, membership }: AccessFacts) {
  const isOwner = isRecordOwner(user, account) || membership?.role === 'owner'
  // Null for an owner, for an outsider and while the membership is unknown, so a null here does
  // not tell these cases apart.
  const currentMember = !isOwner && membership ? readMembership(membership, user) : null
  const currentRole: TeamRole | null = isOwner ? 'owner' : (currentMember?.role ?? null)
  // Only undefined means that the answer is outstanding; null is a final answer and leaves the
  // user without a role. An owner by record need not wait for the membership.
  const isUnresolved = !user || !account || (!isOwner && membership === undefined)
  const sectionFacts = {
    currentRole,
    roomScoped: currentMember?.roomScoped,
    isPlatformAdmin: isPlatformAdmin(user),
    isUnresolved,
  }
  const clinicRole = currentMember?.telehealthRole ?? null
  const isClinic = isClinicTelehealthAccount(account) || isClinicTelehealthAccount(user)
  const hasAllRooms = isOwner || currentMember?.allRooms === true

  return {
    isOwner,
    currentRole,
    currentMember,
    hasAllRooms,
    isClinic,
    clinicRole,
    clinicTeamMember: currentMember !== null && (isClinic || clinicRole !== null),
    /** In a clinic, only its owner and its doctors may see patients' visits. */
    isKeptFromVisits: currentMember !== null && isClinic && clinicRole !== 'clinician',
    isPlatformAdmin: sectionFacts.isPlatformAdmin,
    isSuperAdmin: isSuperAdmin(user),
    isAgencyUser: account?.opensAgencyPortal ?? isAgencyUser(user),
    tabAccessUnresolved: isUnresolved,
    /** True while unresolved too: the launch then asks to wait instead of doing nothing. */
    canLaunch: isUnresolved || currentRole !== null,
    // While unresolved this lets sections through, apart from the referral and system ones, which
    // have rules of their own. Permissions and rooms are judged by the member known so far.
    canAccessTab: (section: string) => canAccessConsoleSection(section, sectionFacts),
    hasPermission: (resource: string, action: string, options?: { roomId?: string }) =>
      hasTeamPermission(isOwner ? 'owner' : currentMember, `${resource}.${action}`, options),
    // A role on the room record itself is enough, even if the membership does not list the room.
    // That works only when the record is passed, as a bare id carries no role.
    canAccessRoom: (room: Room | string): boolean => {
      if (hasAllRooms || recordOf(recordOf(room).roomAccess).role) return true
      // A room record may answer to several ids, and one match suffices. Without a membership
      // nothing matches and the result is false.
      const ids = typeof room === 'string' ? [room] : getRoomIdCandidates(room)
      return ids.some((id) => currentMember?.roomIds.includes(id))
    },
  }
}

export type ConsoleAccess = ReturnType<typeof describeAccess>
