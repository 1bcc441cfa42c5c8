import type { OxaPresentedPayload } from '@protocol/oxa/workspace'
import { canPresentRole } from '@protocol/roles'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import { hasOxa, type OxaMeeting } from '../../assistant/oxaSessions'
import type { Platform } from '../../platform'
import { roleOf } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'

/**
 * The assistant's visit to a room, stored with the session. Each change makes a new object, by
 * which the store notices it.
 */
export type OxaPresenceState = Readonly<
  OxaMeeting & {
    paused: boolean
  }
>

/** Whether she may be invited to this owner's rooms. A clinic's never have her. */
export const isOxaAllowed = (platform: Platform, ownerId: string): boolean =>
  hasOxa(platform, ownerId) && !isClinicTelehealthAccount(platform.records.of(USERS).get(ownerId))

/** Those on stage may ask things of her; in a plain meeting everybody is on stage. */
export const canCommand = (state: RoomState, participantId: string): boolean =>
  canPresentRole(roleOf(state, participantId)) || state.sessionType === 'meeting'

/** An audience sees how many have voted and who owns a to-do, but nobody's id. */
export function forAudience(presented: OxaPresentedPayload | null): OxaPresentedPayload | null {
  if (presented?.view === 'todos')
    return {
      ...presented,
      data: { todos: presented.data.todos.map((todo) => ({ ...todo, ownerId: undefined })) },
    }
  if (presented?.view !== 'board') return presented
  const notes = presented.data.notes.map(({ votes = [], ...note }) => ({ ...note, voteCount: votes.length }))
  return { ...presented, data: { ...presented.data, notes } }
}
