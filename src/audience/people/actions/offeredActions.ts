/*
 * Decides which entries a person's menu holds, from their row and the role of whoever opens it.
 * `offeredActions` first settles the cases that get few entries or none, and then joins the groups
 * that the helpers build from the row. Nothing is sent from here: an entry names a key of
 * `PARTICIPANT_ACTIONS`, and `People.choose` makes and runs that action once any question is
 * confirmed.
 */
import {
  Ban,
  Crown,
  EyeOff,
  Hand,
  Lock,
  LockOpen,
  Mic,
  MicOff,
  MonitorDown,
  MonitorUp,
  ShieldCheck,
  Star,
  StarOff,
  User,
  UserMinus,
  Video,
  VideoOff,
  type LucideIcon,
} from 'lucide-react'
import { hasRolePermission, type PermissionRole } from '@protocol/roles'
import type { ConfirmDialogConfig } from '@/lib/dialogs/confirmDialog'
import { text } from '@/lib/language/translate'
import type { PeopleListRow } from '../roster/PeopleListRow'
import type { PARTICIPANT_ACTIONS } from './participantActions'

/** An entry of a person's menu. */
export interface OfferedAction {
  title: string
  icon: LucideIcon
  action: keyof typeof PARTICIPANT_ACTIONS
  /** Asked first, with the person's name in its title. */
  question?: ConfirmDialogConfig
}

const offer = (title: string, icon: LucideIcon, action: OfferedAction['action']): OfferedAction => ({
  title,
  icon,
  action,
})

/**
 * A constant, as nothing in it depends on the row: `People.choose` fills in `{name}` before it
 * asks.
 */
export const REMOVE: OfferedAction = {
  ...offer(text('Remove from meeting'), UserMinus, 'remove'),
  question: {
    title: text('Remove {name}?'),
    description: text(
      'They will be disconnected from this meeting. They may be able to rejoin if they still have the link.',
    ),
    confirmLabel: text('Remove'),
    cancelLabel: text('Cancel'),
    tone: 'danger',
    icon: 'warning',
  },
}

const BAN: OfferedAction = {
  ...offer(text('Ban'), Ban, 'ban'),
  question: {
    title: text('Ban {name}?'),
    description: text(
      "They leave at once, and can't come back with the same browser or account. Turn on the waiting room to decide who else comes in.",
    ),
    confirmLabel: text('Ban'),
    cancelLabel: text('Cancel'),
    tone: 'danger',
    icon: 'shield',
  },
}

const MAKE_HOST: OfferedAction = {
  ...offer(text('Make host'), Crown, 'makeHost'),
  question: {
    title: text('Make {name} the host?'),
    description: text('They run the meeting from now on. Only they can hand it back.'),
    confirmLabel: text('Make host'),
    cancelLabel: text('Cancel'),
    tone: 'warning',
    icon: 'shield',
  },
}

function mediaActions({ isMuted, isAudience, isCameraOn, canBeStaged }: PeopleListRow): OfferedAction[] {
  // The invitation shares `requestUnmute` with 'Ask to unmute' below. For an audience row that
  // action also assigns the role `presenter`, which is why `canBeStaged` has to hold.
  if (isAudience) return canBeStaged ? [offer(text('Invite to speak'), Mic, 'requestUnmute')] : []
  return [
    isMuted ? offer(text('Ask to unmute'), Mic, 'requestUnmute') : offer(text('Mute'), MicOff, 'mute'),
    isCameraOn
      ? offer(text('Turn camera off'), VideoOff, 'turnCameraOff')
      : offer(text('Ask to start camera'), Video, 'requestCamera'),
  ]
}

function attentionActions({
  isAudience,
  canBeStaged,
  isSpotlighted,
  raisedHandParticipantId,
}: PeopleListRow): OfferedAction[] {
  // Both entries use one action, which reads `isSpotlighted` from the row again to choose its
  // direction. Title and action therefore have to come from the same row.
  const spotlight = isSpotlighted
    ? offer(text('Remove spotlight'), StarOff, 'toggleSpotlight')
    : offer(text('Spotlight{#action}'), Star, 'toggleSpotlight')
  // The two entries are independent: somebody in the audience with a raised hand gets 'Lower hand'
  // without a spotlight entry.
  return [
    ...(isAudience || !canBeStaged ? [] : [spotlight]),
    ...(raisedHandParticipantId ? [offer(text('Lower hand'), Hand, 'lowerHand')] : []),
  ]
}

function roleActions({ role, canBeStaged }: PeopleListRow, assignsRoles: boolean): OfferedAction[] {
  // Needs no look at `assignsRoles`: `offeredActions` returns before this call when the row is an
  // `admin` and the viewer may not assign roles.
  if (role === 'admin') {
    return [
      offer(text('Make presenter'), MonitorUp, 'makePresenter'),
      offer(text('Make attendee'), User, 'makeAttendee'),
      MAKE_HOST,
    ]
  }
  const move =
    role === 'presenter'
      ? offer(text('Remove from stage'), MonitorDown, 'removeFromStage')
      : offer(text('Move to stage'), MonitorUp, 'moveToStage')
  return [
    ...(canBeStaged ? [move] : []),
    ...(assignsRoles ? [offer(text('Make co-host'), ShieldCheck, 'makeCohost'), MAKE_HOST] : []),
  ]
}

/**
 * Each toggle words the opposite of the present state, and its action negates the same flag of the
 * row.
 */
const restraints = ({ controlsLocked, isShadowBanned }: PeopleListRow): OfferedAction[] => [
  controlsLocked
    ? offer(text('Unlock controls'), LockOpen, 'toggleLock')
    : offer(text('Lock controls'), Lock, 'toggleLock'),
  offer(isShadowBanned ? text('Remove shadow ban') : text('Shadow ban'), EyeOff, 'toggleShadowBan'),
]

/** What somebody of a role may do to a person, in the groups of the menu. Only the host acts against a co-host. */
export function offeredActions(
  row: PeopleListRow,
  ownRole: PermissionRole,
): Record<'live' | 'roles' | 'moderation', OfferedAction[]> {
  const nothing = { live: [], roles: [], moderation: [] }
  if (!hasRolePermission(ownRole, 'studio', 'manageParticipants')) return nothing
  // Comes before the general path, so a webinar viewer gets no media, stage or role entries.
  if (row.isWebinarViewer) return { ...nothing, moderation: [REMOVE, BAN] }
  // One's own row and the owner's stop here, so neither can be muted, given a role, removed or
  // banned from the menu. Spotlight and hand remain.
  if (row.isLocal || row.role === 'owner') return { ...nothing, live: attentionActions(row) }
  const live = [...mediaActions(row), ...attentionActions(row)]
  const assignsRoles = hasRolePermission(ownRole, 'studio', 'assignRoles')
  // A co-host looking at another co-host keeps the live entries but gets no roles or moderation.
  if (row.role === 'admin' && !assignsRoles) return { ...nothing, live }
  // On a co-host's row the lock and the shadow ban are left out even for those who assign roles;
  // removing and banning stay.
  return {
    live,
    roles: roleActions(row, assignsRoles),
    moderation: [...(row.role === 'admin' ? [] : restraints(row)), REMOVE, BAN],
  }
}
