/*
 * Serves a workspace's team over HTTP: reading it takes a caller who manages the workspace,
 * changing it takes the owner. Requests about one member first pass needMember, which finds the
 * place and checks whose it is. Edits and removals then go through changeMember, which writes the
 * record, compares the place before and after, and clears up what the person has lost. It closes
 * by announcing access.changed, through which open pages and running meetings follow. Inviting and
 * resending stay outside that path.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isEmailAddress } from '@protocol/emailAddress'
import { choiceOf, idText, listOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { invitationsIn, sendInvitation } from '../../accounts/invites/invitations'
import { type Caller, managesWorkspace, mayActInRoom } from '../../accounts/users/callers'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { TEAM_MEMBERS, type TeamMember, USERS } from '../../accounts/users/users'
import { readFirstText } from '../../events/eventRecords'
import { bodyOf, type Fields, normalizeEmail, type IdRequest } from '../../ground/http/fields'
import { listInPieces, showInPieces } from '../../ground/inPieces'
import { cleanPersonName } from '../../ground/personName'
import { badRequest, forbidden, notFound, Refusal } from '../../ground/refusal'
import { listHolding, noneOf, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { findRoomRecord, roomKeyOf } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { tellOfEndedPrograms } from '../../services/connections/automation/forgetPrograms'
import { findIntegratedAccount } from '../../services/connections/integrators'
import { takeHandoffEmail } from '../account/handoffEmail'
import { dropFromSession, listNaming, tellOfSetUp } from '../cohosts/dropLeavers'
import { without } from '../cohosts/roomCoHosts'
import { entityKind } from '../entities/entityRules'
import { ROOMS } from '../rooms/roomRecord'
import { listTeam, showTeamMember } from './showTeam'

/**
 * A place with one of these states frees its address for a new invitation, and deleting it again
 * does nothing. An expired invitation is not among them: it still blocks its address until it is
 * resent or deleted.
 */
const GONE: readonly string[] = ['removed', 'cancelled']
const LONGEST_NAME = 80

/**
 * An expired invitation counts as well, so it can be resent, and deleting it makes it cancelled
 * instead of removed.
 */
const isInvitation = ({ status }: TeamMember) => status === 'pending' || status === 'expired'

function needOwner({ callers }: Platform, request: FastifyRequest): Caller {
  const caller = callers.need(request)
  if (caller.role !== 'owner') throw forbidden('Only the workspace owner can manage the team.')
  return caller
}

/**
 * Wider than needOwner: an admin may look at the team without being able to change it.
 */
function needTeamReader({ callers }: Platform, request: FastifyRequest): Caller {
  const caller = callers.need(request)
  if (managesWorkspace(caller)) return caller
  throw forbidden('Your workspace role may not see the team.')
}

function needMember(platform: Platform, request: IdRequest) {
  const caller = needOwner(platform, request)
  const member = platform.records.of(TEAM_MEMBERS).get(request.params.id)
  // A page that was loaded before may remove somebody once more, but not edit them.
  const isGone = member?.status === 'removed' && request.method !== 'DELETE'
  // An unknown id, a member of another workspace and a removed one all get the same answer, so the
  // caller does not learn which it was.
  if (member?.ownerId !== caller.accountId || isGone) throw notFound('This team member does not exist.')
  return { caller, member }
}

const readName = (body: Fields) => cleanPersonName(body.text('name'), LONGEST_NAME)

function readRole(body: Fields): TeamMember['role'] {
  // Anything outside the two roles becomes null and is refused, so nobody can be made owner this
  // way.
  const role = choiceOf(body.text('role'), ['admin', 'cohost'], null)
  if (!role) throw badRequest('Please select a role.')
  return role
}

function readRooms({ records }: Platform, ownerId: string, body: Fields) {
  // Repeated ids must go before the count below. With the same room sent twice, one stored room
  // would be compared with a length of two, and a valid choice would be refused.
  const roomIds = [...new Set(listOf(body.all.roomIds).map(idText))]
  if (roomIds.length === 0) throw badRequest('Select at least one room.')
  // Counts just the rooms of this owner, so a room of somebody else is refused like one that was
  // deleted.
  if (records.of(ROOMS).count({ id: oneOf(roomIds), ownerId }) < roomIds.length)
    throw badRequest('One of these rooms does not exist any more.')
  // A choice of rooms replaces access to all of them, so both fields are set together.
  return { allRooms: false, roomIds }
}

/**
 * The rooms of a workspace. Leaves out rooms of sessions that were cancelled before anybody met
 * there.
 */
async function listUsableRooms({ records }: Platform, ownerId: string) {
  const sessions = records.of(entityKind('scheduled-meeting'))
  // Rooms that belong to a cancelled session are only candidates for leaving out; the filter below
  // may still keep them.
  const idle = new Set(await showInPieces(sessions, { ownerId, status: 'cancelled' }, (one) => one.ownRoomId))
  const isNeeded = (id: string) => sessions.count({ ownerId, roomId: id, status: noneOf(['cancelled']) }) > 0
  const rooms = await listInPieces(records.of(ROOMS), { ownerId })
  // A cancelled session's own room stays if it was launched at least once, or if another session
  // that is not cancelled uses it. With a launchCount of 0 and no such session, it is left out.
  return rooms.filter(({ id, launchCount }) => !idle.has(id) || launchCount || isNeeded(id))
}

/**
 * When a member loses a room, they also stop being co-host of it and of its sessions. Admins can
 * name themselves as co-hosts.
 */
function dropFromLostRooms(platform: Platform, before: Stored<TeamMember>, member: Stored<TeamMember>) {
  const { ownerId, userId } = member
  const [owner, user] = [ownerId, userId].map((id) => platform.records.of(USERS).get(id ?? ''))
  const rooms = platform.records.of(ROOMS)
  // Compares both states of the place, so a room that the member could not act in before is not
  // treated as lost now.
  const isLost = (id: string) => mayActInRoom({ member: before }, id) && !mayActInRoom({ member }, id)
  // Stops before any writing when there is no account behind the place, when it is not active
  // after the change, or when no room was lost. A removal therefore ends here, and changeMember
  // reports it with hasLeft.
  if (!owner || !user || member.status !== 'active' || !rooms.list({ ownerId }).some(({ id }) => isLost(id)))
    return
  for (const { id, coHostIds } of rooms.list({ ownerId, coHostIds: listHolding(user.id) }))
    if (isLost(id)) rooms.update(id, { coHostIds: without(coHostIds, user.id) })
  for (const session of listNaming(platform, owner.id, member.email)) {
    // A session may name its room by its address.
    const room = findRoomRecord(platform, readFirstText(session, 'room_id'))
    if (isLost(room?.id ?? '')) dropFromSession(platform, session, user, owner)
  }
}

/** Requests for a specialist give access to visits. So they no longer go to a doctor who has lost that role. */
function dropFromHandoffs(platform: Platform, before: Stored<TeamMember>, member: Stored<TeamMember>) {
  if (before.telehealthRole !== 'clinician' || member.telehealthRole === 'clinician') return
  takeHandoffEmail(platform, platform.records.of(USERS).need(member.ownerId ?? ''), member.email)
}

/** A colleague at the owner's unlocked computer could help themselves to it, and to a clinic's patients. */
function tellOfRise(platform: Platform, before: Stored<TeamMember>, member: Stored<TeamMember>) {
  // Each part looks at the step and not at the role reached, so saving the same role again adds
  // nothing. If both rise at once, one mail names both, joined by "and".
  const parts = [
    member.role === 'admin' && before.role !== 'admin' ? 'an admin' : '',
    member.telehealthRole === 'clinician' && before.telehealthRole !== 'clinician'
      ? 'a clinician, who sees patients'
      : '',
  ].filter(Boolean)
  // While an invitation is open, nobody can use the new role yet, so no mail goes out.
  if (parts.length === 0 || member.status !== 'active') return
  sendSecurityNotice(platform, platform.records.of(USERS).need(member.ownerId ?? ''), {
    subject: 'Somebody in your team may do more',
    lines: [`${member.name || member.email} (${member.email}) is now ${parts.join(' and ')}.`],
  })
}

/** Changes a member's role or rooms, and applies this to everything that they have open. */
function changeMember(platform: Platform, before: Stored<TeamMember>, changes: Partial<TeamMember>) {
  const { ownerId, userId } = before
  // A function and not a value, because it is asked twice: once before the update and once after
  // it. Programs are told just when the first answer was yes and the second is no.
  const integrates = () => ownerId && userId && findIntegratedAccount(platform, userId) === ownerId
  const hasIntegrated = integrates()
  const manages = (place: Stored<TeamMember>) => managesWorkspace({ role: place.role, member: place })
  // Worked out on a merged copy before anything is stored, so that managedUntil goes into the same
  // write as the change that ends the managing.
  const hasManaged = manages(before) && !manages({ ...before, ...changes })
  // Stays false when managing does not end, and spreading false adds no field, so an earlier time
  // is left as it is.
  const end = hasManaged && { managedUntil: platform.clock.isoNow() }
  // The update returns the new state, and the steps below need it next to the old one. Nothing
  // above this line has written anything.
  const member = platform.records.of(TEAM_MEMBERS).update(before.id, { ...changes, ...end })
  if (hasIntegrated && !integrates()) tellOfEndedPrograms(platform, ownerId ?? '', userId ?? '')
  dropFromLostRooms(platform, before, member)
  dropFromHandoffs(platform, before, member)
  tellOfRise(platform, before, member)
  if (hasManaged) tellOfSetUp(platform, platform.records.of(USERS).need(ownerId ?? ''), before)
  const hasLeft = changes.status === 'removed'
  // Comes last, so that listeners find the records already changed when they look up what the
  // person may still do. An invitation without an account has nobody to tell.
  if (userId) platform.events.announce('access.changed', ownerId ?? '', { userId, hasLeft })
  return { success: true, data: showTeamMember(platform, member) }
}

/** Where mail is only captured, the owner has to hand the link over. */
const isMailHeld = ({ faults }: Platform) => faults.switched('mail.captured')

function invite(platform: Platform, request: FastifyRequest) {
  const { accountId: ownerId, user } = needOwner(platform, request)
  const body = bodyOf(request)
  const email = normalizeEmail(body.text('email'))
  if (!isEmailAddress(email)) throw badRequest('Please enter a valid email address.')
  const members = platform.records.of(TEAM_MEMBERS)
  // The owner's own address is refused too, since an owner has no place in the team list to be
  // invited to.
  if (email === user.email || members.find({ ownerId, email, status: noneOf(GONE) }))
    throw new Refusal(409, 'This person is already a team member.')
  // Role and rooms are checked here, before anything is stored, so a bad request leaves no
  // half-made place.
  const place = { email, name: readName(body), role: readRole(body), ...readRooms(platform, ownerId, body) }
  // Place and invitation belong together. If sending failed and the place stayed, the next try
  // would be turned away with a 409.
  const member = platform.records.transaction(() => {
    const made = members.create({ ...place, ownerId, userId: null, status: 'pending' })
    sendInvitation(platform, { memberId: made.id, inviterId: user.id })
    return made
  })
  const warning = text(
    'The invitation was saved, but no email was sent. Choose Resend Invite to get its link.',
  )
  return { success: true, data: showTeamMember(platform, member), ...(isMailHeld(platform) && { warning }) }
}

/** The team of a workspace: its owner invites, assigns and removes. */
export function teamRoutes(api: FastifyInstance, platform: Platform) {
  const { records } = platform

  api.get('/team/members', async (request) => ({
    success: true,
    data: await listTeam(platform, needTeamReader(platform, request).accountId),
  }))
  api.post('/team/members', (request) => invite(platform, request))

  api.patch('/team/members/:id', (request: IdRequest) => {
    const { caller, member } = needMember(platform, request)
    const body = bodyOf(request)
    // Just the fields that were sent become changes, so a request with a name alone leaves role
    // and rooms as they are. An empty list of rooms was sent, though, and is refused by readRooms.
    return changeMember(platform, member, {
      ...('name' in body.all && { name: readName(body) }),
      ...('role' in body.all && { role: readRole(body) }),
      ...('roomIds' in body.all && readRooms(platform, caller.accountId, body)),
    })
  })

  api.delete('/team/members/:id', (request: IdRequest) => {
    const { member } = needMember(platform, request)
    // Returns before changeMember, so a repeated removal announces nothing a second time.
    if (GONE.includes(member.status)) return { success: true }
    // Drops the links along with the place, so that none is left that could still be accepted.
    invitationsIn(platform).removeWhere({ memberId: member.id })
    return changeMember(platform, member, { status: isInvitation(member) ? 'cancelled' : 'removed' })
  })

  api.post('/team/members/:id/resend', (request: IdRequest) => {
    const { caller, member } = needMember(platform, request)
    if (!isInvitation(member)) throw new Refusal(409, 'This invitation is no longer open.')
    // Brings an expired invitation back to pending before the new link goes out. The link sent
    // earlier stops working.
    records.of(TEAM_MEMBERS).update(member.id, { status: 'pending' })
    const inviteUrl = sendInvitation(platform, { memberId: member.id, inviterId: caller.user.id })
    // The link is handed to the owner just while mail is held; otherwise it reaches the invited
    // person by mail alone.
    return { success: true, ...(isMailHeld(platform) && { inviteUrl }) }
  })

  api.put('/team/members/:id/telehealth-role', (request: IdRequest) => {
    const { caller, member } = needMember(platform, request)
    if (!isClinicTelehealthAccount(caller.user)) throw forbidden('Only clinics have clinic roles.')
    const role = choiceOf(bodyOf(request).text('telehealthRole'), ['none', 'clinician', 'sales'], null)
    if (!role) throw badRequest('Choose a clinic role from the list.')
    // The choice "none" is stored as no value at all, so code that asks for clinician or sales
    // needs no third case.
    return changeMember(platform, member, { telehealthRole: role === 'none' ? undefined : role })
  })

  api.get('/team/rooms/assignable', async (request) => {
    const rooms = await listUsableRooms(platform, needTeamReader(platform, request).accountId)
    const data = rooms.map((room) => ({ id: room.id, name: room.name, aliases: [roomKeyOf(room)] }))
    return { success: true, data }
  })

  // Custom roles can no longer be made, so a workspace of this platform has none.
  api.get('/team/roles', (request) => {
    platform.callers.need(request)
    return { success: true, data: [] }
  })
}
