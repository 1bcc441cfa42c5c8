import { isEmailAddress } from '@protocol/emailAddress'
import { choiceOf, firstText, idText, listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import type { FormFault } from '@/components/forms/useForm'
import { text, type Translate } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'

const STATUSES = ['active', 'pending', 'expired', 'suspended', 'removed', 'cancelled'] as const

export const ROLE_LABELS = { admin: text('Admin'), cohost: text('Co-host') }

/** What each role that can be given may do. */
export const ROLE_EXPLANATIONS = {
  admin: text('Manage room settings and webinars, watch recordings, and run the room.'),
  cohost: text('Use co-host controls during a live session.'),
}

/** In a clinic, these roles alone show no patients. */
export const CLINIC_EXPLANATION = text(
  'Only the clinic’s owner and people with the clinic role Clinician see patients’ visits and what they leave.',
)

/** Nobody gets this role any more. Those who have it keep it until their rooms are chosen. */
export const ADMIN_OF_ALL_ROOMS = text(
  'An admin of all workspace rooms also sells and refunds, reads leads and contracts, and manages branding and integrations.',
)

/** A room that access can be given to. */
export interface TeamRoomSlot {
  id: string
  name: string
  /** Further ids of the same room. */
  aliases: readonly string[]
}

export function readTeamMember(value: unknown) {
  const member = recordOf(value)
  const email = firstText(member, 'email', 'user_email')
  const name = textOf(member.name)
  return {
    id: firstText(member, 'id', '_id'),
    email,
    name,
    displayName: name || email,
    isOwner: member.role === 'owner',
    role: choiceOf(member.role, ['admin'], 'cohost'),
    status: choiceOf(member.status, STATUSES, 'pending'),
    allRooms: member.all_rooms === true,
    roomIds: listOf(member.room_ids).map(idText),
    roomNames:
      listOf(member.assigned_rooms).map(textOf).join(', ') || firstText(member, 'room_name', 'roomName'),
    addedAt: firstText(member, 'date_added', 'created_at', 'invited_at'),
    lastLoginAt: firstText(member, 'last_login_at', 'last_login'),
    avatarUrl: textOf(member.avatar_url),
    clinicRole: choiceOf(member.telehealthRole ?? member.telehealth_role, ['clinician', 'sales'], 'none'),
  }
}

export type TeamMember = ReturnType<typeof readTeamMember>

export const isInvitation = ({ status }: TeamMember) => status === 'pending' || status === 'expired'
export const hasJoined = ({ status }: TeamMember) => status === 'active' || status === 'suspended'

export const isMemberFound = (
  t: Translate,
  { displayName, email, roomNames, role }: TeamMember,
  search: string,
): boolean => matchesSearch(search, displayName, email, roomNames, ROLE_LABELS[role], t(ROLE_LABELS[role]))

/** What the dialog starts with: a member's place, or an empty invitation. */
export function fillTeamForm(member: TeamMember | null, slots: readonly TeamRoomSlot[]) {
  const isAssigned = ({ id, aliases }: TeamRoomSlot) =>
    member?.allRooms || [id, ...aliases].some((known) => member?.roomIds.includes(known))
  return {
    email: member?.email ?? '',
    name: member?.name ?? '',
    role: member?.role ?? 'admin',
    roomIds: slots.filter(isAssigned).map(({ id }) => id),
    retainAllRooms: member?.allRooms ?? false,
  }
}

export type TeamInviteForm = ReturnType<typeof fillTeamForm>

/** What is sent; without `roomIds` the member keeps all rooms. */
export const toTeamValues = ({ email, name, role, roomIds, retainAllRooms }: TeamInviteForm) => ({
  email: email.trim().toLowerCase(),
  name: name.trim(),
  role,
  ...(!retainAllRooms && { roomIds }),
})

export type TeamValues = ReturnType<typeof toTeamValues>

/** The first fault of the form. `invitedInto` is the team that an invitation must be new to; an edit has none. */
export function checkTeamValues(
  { email, name, roomIds }: TeamValues,
  invitedInto?: readonly TeamMember[],
): FormFault | null {
  if (invitedInto && !isEmailAddress(email))
    return { field: 'email', message: text('Please enter a valid email address.') }
  if (invitedInto?.some((one) => one.email.toLowerCase() === email && (hasJoined(one) || isInvitation(one))))
    return { field: 'email', message: text('This person is already a team member.') }
  if (name.length === 1) return { field: 'name', message: text("Please enter the invitee's full name.") }
  return roomIds?.length === 0 ? { message: text('Select at least one room.') } : null
}

const GENERAL_FAULT = text('Something went wrong. Please try again.')

/** A failed team request as an English sentence. */
export function describeTeamError(error: unknown, fallback: string = GENERAL_FAULT): string {
  const { status, message, payload } = recordOf(error)
  if (status === 0) return text("Couldn't reach the server. Check your connection.")
  if ((numberOrNull(status) ?? 0) >= 500) return GENERAL_FAULT
  return textOf(recordOf(payload).message) || textOf(message) || fallback
}
