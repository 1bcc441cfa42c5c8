import { registerPageUrl, registrationRefusalScreen } from '@/entry/links/refusals/refusalScreens'
import type { ForcedLeave } from '@/realtime/room/client/state/RoomState'

export type ExitCategory = 'webinar-ended' | 'removed' | 'opened-elsewhere' | 'registration' | 'banned'

const EXIT_CATEGORIES: ReadonlyMap<string, ExitCategory> = new Map([
  ['removed_by_host', 'removed'],
  ['banned_by_host', 'banned'],
  ['joined-from-another-device', 'opened-elsewhere'],
  ['webinar-ended', 'webinar-ended'],
  ['webinar_ended', 'webinar-ended'],
  ['privacy_auth_required', 'registration'],
])

/** The exit page explains these reasons. After most of them it also offers to rejoin. */
const EXPLAINED_AT_EXIT = ['handoff_changed', 'rate_limited', 'session_state_unavailable']

/** The exit page's word for why the room put somebody out; null for a reason that it has none for. */
export const exitCategoryOf = (reason: string): ExitCategory | null => EXIT_CATEGORIES.get(reason) ?? null

/** Whether a reason keeps its own words and destination, also when the meeting ends in the same moment. */
export const isOwnScreenReason = (reason: string): boolean =>
  ['removed_by_host', 'banned_by_host', 'joined-from-another-device', 'handoff_changed'].includes(reason)

/** What the page does when the room puts it out. */
export type ForcedRoute =
  | { to: 'stay' | 'waiting-room' }
  | { to: 'stop'; keepSocket: boolean }
  | { to: 'viewer'; room: string }
  | { to: 'address'; address: string }
  | { to: 'refusal'; screen: string }
  | { to: 'exit'; reason: string }
  /** Reloads the page, which then shows the sign-in and returns here afterwards. */
  | { to: 'sign-in' }
  | { to: 'home' }

export interface ForcedFacts {
  canManage: boolean
  /** The page is showing why it isn't let in, and has never joined the media channel. */
  holdsEntry: boolean
  roomKey: string
  webinarId: string
  hasRegistrationToken: boolean
}

/** Decides where a forced disconnect leads; the first rule that fits wins. */
export function routeForcedLeave(details: ForcedLeave, facts: ForcedFacts): ForcedRoute {
  const { reason } = details
  const { canManage } = facts
  if (facts.holdsEntry) return { to: 'stop', keepSocket: false }
  const room = (details.viewerRoomId ?? facts.roomKey).trim()
  if (reason === 'interactive-capacity-overflow' && details.viewOnlyOverflowAllowed && !canManage && room)
    return { to: 'viewer', room }
  if (reason === 'visit_state_recovering' || reason === 'webinar_occurrence_active')
    return { to: 'stop', keepSocket: true }
  if (canManage && (reason === 'rate_limited' || reason === 'session_state_unavailable'))
    return { to: 'stay' }
  if (reason === 'webinar_not_started') return { to: 'waiting-room' }
  const webinarId = details.webinarId || facts.webinarId
  if (reason === 'registration_link_invalid' && webinarId) {
    const notice = details.registrationPresented || facts.hasRegistrationToken ? 'link' : 'required'
    return { to: 'address', address: `${registerPageUrl(webinarId)}&notice=${notice}` }
  }
  const screen = reason === 'registration_seat_in_use' ? 'seat-in-use' : registrationRefusalScreen(reason)
  if (screen) return { to: 'refusal', screen }
  if (reason === 'signed_out') return { to: 'sign-in' }
  if (EXPLAINED_AT_EXIT.includes(reason)) return { to: 'exit', reason }
  const category = exitCategoryOf(reason)
  return category ? { to: 'exit', reason: category } : { to: 'home' }
}
