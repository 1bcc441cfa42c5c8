/*
 * Decides from a session or room record, the user and two flags whether the user may open the
 * Studio link and whether opening it starts the session, and turns the result into button text and
 * a notice. The role is judged first, in the order start role, co-host, presenter, any other room
 * role. Only a result that lets the user in is then narrowed by room access and by the presence of
 * a link. The reason carried in the result selects both the waiting label and the notice, so the
 * three must stay in step.
 */
import { firstText } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import { getUserId, type User } from '@/lib/session/user'
import {
  isBroadcastSessionType,
  isLiveSessionStatus,
  scheduledSessionType,
  type SessionRecord,
} from '../sessionRecord'
import {
  hasSessionStartRole,
  isRoomAccessEntry,
  isRoomCohost,
  isRoomPresenter,
  roomAccessRole,
} from '../sessionRoles'

type StartBlockReason =
  | 'unresolved'
  | 'room-scope'
  | 'no-room'
  | 'cohost-host-required'
  | 'cohost-waits'
  | 'cohost-other-room'
  | 'presenter-live'
  | 'presenter'
  | 'no-start-role'

export interface StartAccess {
  /** The user may open the Studio link. */
  canOpen: boolean
  /** Opening it starts the session; otherwise the user joins or waits. */
  canStart: boolean
  /** Empty when nothing needs explaining. */
  reason: StartBlockReason | ''
}

const closed = (reason: StartBlockReason): StartAccess => ({ canOpen: false, canStart: false, reason })
const open = (canStart: boolean, reason: StartAccess['reason'] = ''): StartAccess => ({
  canOpen: true,
  canStart,
  reason,
})
/**
 * Lower-cases the field first, so "LIVE" and "live" are judged alike. The field is a parameter
 * because room entries and sessions are asked about different ones.
 */
const isLiveBy = (entry: SessionRecord, field: string) =>
  isLiveSessionStatus(firstText(entry, field).toLowerCase())

function accessOfCohost(entry: SessionRecord): StartAccess {
  // Only an explicit `false` takes the right away; a record without the field lets co-hosts start.
  if (entry.allowCoHostsStart !== false) return open(true)
  // The event's switch lets co-hosts start, but only in a room that was made for the event.
  const waiting = entry.coHostsStartInOwnRoom === true ? 'cohost-other-room' : 'cohost-waits'
  // While the session is live there is nothing to wait for, so the reason is empty. `canStart`
  // stays false, which makes the button say "Join Live" rather than offer a start.
  if (!isRoomAccessEntry(entry)) return open(false, isLiveBy(entry, 'status') ? '' : waiting)
  // From here on the entry is a room. Types other than broadcasts let the co-host start although
  // `allowCoHostsStart` is false.
  if (!isBroadcastSessionType(scheduledSessionType(entry))) return open(true)
  // An explicit `coHostMayJoinNow`, even `false`, outranks the status: with `currentStatus:
  // 'live'` and `false` the co-host stays out. Only null or undefined falls back to the status,
  // and then a set `endedAt` rules out joining.
  const mayJoinNow = entry.coHostMayJoinNow ?? (!entry.endedAt && isLiveBy(entry, 'currentStatus'))
  return mayJoinNow === true ? open(false) : closed('cohost-host-required')
}

/**
 * The first matching role wins, so somebody with a start role who is also a co-host is not held
 * back by the co-host rules.
 */
function accessByRole(entry: SessionRecord, user: User | null, roomAllowed: boolean): StartAccess {
  if (hasSessionStartRole(entry, user)) return open(true)
  if (isRoomCohost(entry, user)) return accessOfCohost(entry)
  if (isRoomPresenter(entry, user)) {
    // Before the session is live a presenter can't get in at all. Once it is, a room entry can be
    // opened directly, while a scheduled session sends them to their presenter link.
    if (!isLiveBy(entry, 'status')) return closed('presenter')
    return isRoomAccessEntry(entry) ? open(false) : closed('presenter-live')
  }
  // No known role is reported as access still being checked, not as a refusal.
  if (!roomAccessRole(entry, user)) return closed('unresolved')
  return closed(roomAllowed ? 'no-start-role' : 'room-scope')
}

/** Whether the user may start a session, only open it, or neither, and why. */
export function sessionStartAccess(
  entry: SessionRecord | null | undefined,
  user: User | null,
  { roomAllowed = true, hasStartLink = true } = {},
): StartAccess {
  // Without a user id no role can be judged, so this comes before the role checks.
  if (!entry || !getUserId(user)) return closed('unresolved')
  const access = accessByRole(entry, user, roomAllowed)
  // A refusal by role keeps its own reason; the two checks below can only close access that was
  // open.
  if (!access.canOpen) return access
  if (!roomAllowed) return closed('room-scope')
  return hasStartLink ? access : closed('no-room')
}

/** What the start button says, to be translated. */
export function startActionLabel(
  access: StartAccess | null | undefined,
  { isLive = false, isWebinar = false, isLiveStream = false } = {},
): string {
  // These reasons are tested before `isLive`, so "Wait for the host" also wins for a session that
  // is passed as live.
  const waitsForHost: StartAccess['reason'][] = ['cohost-waits', 'cohost-other-room', 'cohost-host-required']
  if (access && waitsForHost.includes(access.reason)) return text('Wait for the host')
  if (isWebinar && isLive) return text('Join Webinar')
  // Missing access is not the same as `canStart: false`: null falls through to the start labels
  // below.
  if (access?.canStart === false) return isLive ? text('Join Live') : text('Join')
  if (isWebinar) return text('Start Webinar')
  if (isLiveStream) return isLive ? text('Join Live') : text('Go Live')
  return text('Join')
}

/** Why a session cannot be started, in sentences to be translated. */
export interface StartNotice {
  icon: 'lock' | 'clock'
  title: string
  detail?: string
  /** Replaces the detail for somebody who can remove the cause. */
  editableDetail?: string
}

/**
 * Keyed by the full union, so the compiler demands a notice for each reason that is added.
 */
const START_BLOCK_NOTICES: Readonly<Record<StartBlockReason, StartNotice>> = {
  presenter: {
    icon: 'lock',
    title: text('Only the host can start this session.'),
    detail: text("You're presenting. Join from the presenter link the host sends you."),
  },
  'presenter-live': {
    icon: 'lock',
    title: text('Join with your presenter link.'),
    detail: text('Use the link the host sent you to join as a presenter.'),
  },
  'cohost-waits': {
    icon: 'clock',
    title: text('The host starts this one.'),
    detail: text(
      "Co-host starts are turned off. Open it to wait in the room; you'll join as co-host once the host opens it.",
    ),
  },
  'cohost-other-room': {
    icon: 'clock',
    title: text('The host starts this one.'),
    detail: text(
      "In this room, only the host and their team can start. Open it to wait in the room; you'll join as co-host once the host opens it.",
    ),
  },
  'cohost-host-required': {
    icon: 'clock',
    title: text('The host starts this one.'),
    detail: text('Co-host starts are turned off. You can join as co-host once the host starts the session.'),
  },
  unresolved: {
    icon: 'clock',
    title: text('We’re still checking your access.'),
    detail: text('Refresh in a moment. Start appears only after your role is confirmed.'),
  },
  'room-scope': {
    icon: 'lock',
    title: text('You do not have access to this room.'),
    detail: text('Ask the host or your workspace owner for access.'),
  },
  'no-start-role': { icon: 'lock', title: text('Ask the host for a link to join.') },
  'no-room': {
    icon: 'lock',
    title: text('This session has no room yet.'),
    detail: text('The host can add a room in Sessions.'),
    editableDetail: text('Open the session and pick a room.'),
  },
}

/** The notice for a reason; `editable` says that the user may change the session. */
export function startBlockNotice(reason: StartAccess['reason'], editable = false): StartNotice | undefined {
  if (!reason) return undefined
  const notice = START_BLOCK_NOTICES[reason]
  // Spreads into a new object because the table is shared; writing to the entry would change the
  // notice for everybody else. Without an `editableDetail`, the notice is returned as it stands.
  return editable && notice.editableDetail ? { ...notice, detail: notice.editableDetail } : notice
}
