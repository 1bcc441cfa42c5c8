import type { TeamRole } from '@protocol/teamRoles'
import { text } from '@/lib/language/text'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

/** Whether this build has the referral program. */
export const AFFILIATE_PROGRAM_ENABLED = BUILD_ENV.AFFILIATE_PROGRAM_ENABLED?.toLowerCase() === 'true'

export interface SectionAccessFacts {
  currentRole?: TeamRole | null
  /** An admin who manages some rooms, not the workspace. */
  roomScoped?: boolean
  isPlatformAdmin?: boolean
  /** The role is not known yet. */
  isUnresolved?: boolean
}

const FOR_EVERYBODY = ['account', 'settings']
const ROOMS = ['dashboard', 'rooms', 'my-rooms', 'other-rooms']
const FOR_MODERATORS = [...FOR_EVERYBODY, ...ROOMS, 'support']
const FOR_ROOM_ADMINS = [...FOR_EVERYBODY, ...ROOMS, 'webinars', 'schedule', 'sessions', 'recordings']
const FOR_THE_OWNER = ['team', 'team-users', 'roles', 'analytics']

/** What somebody reads who has left a team and has no workspace of their own. */
export const NO_ROLE = text(
  'Your account has no role in any workspace, so the Workspace sections are hidden. If you expect to see them, ask whoever invited you.',
)

/** Whether somebody is shown a section. It decides what is drawn; the server decides what is answered. */
export function canAccessConsoleSection(
  section: string,
  { currentRole, roomScoped, isPlatformAdmin = false, isUnresolved }: SectionAccessFacts,
): boolean {
  if (['affiliate', 'affiliates', 'referrals-rewards'].includes(section)) return AFFILIATE_PROGRAM_ENABLED
  if (section === 'referrals-management') return AFFILIATE_PROGRAM_ENABLED && isPlatformAdmin
  if (section === 'system') return isPlatformAdmin
  if (isUnresolved || currentRole === 'owner') return true
  if (currentRole === 'admin')
    return roomScoped ? FOR_ROOM_ADMINS.includes(section) : !FOR_THE_OWNER.includes(section)
  return (currentRole ? FOR_MODERATORS : FOR_EVERYBODY).includes(section)
}
