import { type AnyRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { readWebinarSettings, writeWebinarSettings } from '@/public/model/webinar/settingCopies'
import { GRANTS } from '../../accounts/oauth/grants'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { TEAM_MEMBERS, type TeamMember, type User, USERS } from '../../accounts/users/users'
import { otherPayeesOf } from '../../commerce/account/payees'
import { findPaymentAccount, managesSelling } from '../../commerce/account/paymentAccount'
import { takeBuyersMail } from '../../commerce/orders/orderLetters'
import { tellOfLostSignatures } from '../../contracts/copies/copyMails'
import { type EventRecord, sessionsIn } from '../../events/eventRecords'
import { setRegistrationStatus } from '../../events/registrations/decisions'
import { statusWithSeat } from '../../events/registrations/register'
import { findRegistration, hasSeat, registrationsIn } from '../../events/registrations/registration'
import { hostWithout, type Person } from '../../events/schedule/formerHost'
import { withdrawSpeaker } from '../../events/schedule/invitations'
import { announceSession } from '../../events/schedule/sessionRoutes'
import { changeSession, WEBINAR_ROLES } from '../../events/schedule/storeSession'
import { speakersIn } from '../../events/speakers/speakers'
import { mentioning, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { takeAgencyMail } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { tellOfEndedPrograms } from '../../services/connections/automation/forgetPrograms'
import { findIntegratedAccount } from '../../services/connections/integrators'
import {
  tellOfKeptConnections,
  tellOfRestingConnections,
} from '../../services/connections/restingConnections'
import { takeHandoffEmail } from '../account/handoffEmail'
import { entityKind } from '../entities/entityRules'
import { notify } from '../notifications/notificationsFamily'
import { ROOMS } from '../rooms/roomRecord'
import { without } from './roomCoHosts'

/** The changes to a session's lists of people who help to run it when a person is none of them any more. */
function helpersWithout(session: EventRecord, email: string) {
  const { co_host_emails, presenter_emails } = readWebinarSettings(session)
  return {
    ...(co_host_emails.includes(email) && { co_host_emails: without(co_host_emails, email) }),
    ...(presenter_emails.includes(email) && { presenter_emails: without(presenter_emails, email) }),
  }
}

/**
 * Removes the person from the invitations. Otherwise they would still get mails about changes,
 * which in a clinic show who has an appointment.
 */
function inviteesWithout({ invitees }: EventRecord, email: string) {
  const invited = listOf(invitees)
  const others = invited.filter((invitee) => recordOf(invitee).email !== email)
  return others.length < invited.length ? { invitees: others } : {}
}

/**
 * If hosts approve each registration, a leaver's seat must be approved again, because colleagues
 * can give themselves one.
 */
function reviewSeat(platform: Platform, session: EventRecord, email: string) {
  const registration = findRegistration(platform, session.id, email)
  const status = statusWithSeat(session)
  const wasThere = session.endedAt && registration?.attendedLive
  if (registration && hasSeat(registration) && !hasSeat({ status }) && !wasThere)
    setRegistrationStatus(platform, registration.id, status)
}

/** The sessions that name a person in any way. */
export function listNaming(platform: Platform, ownerId: string, email: string): EventRecord[] {
  const ids = new Set([
    ...platform.records
      .of(WEBINAR_ROLES)
      .list({ email })
      .map(({ sessionId }) => sessionId),
    ...speakersIn(platform)
      .list({ ownerId, email })
      .map(({ webinarId }) => webinarId),
    ...registrationsIn(platform)
      .list({ ownerId, email })
      .map(({ webinarId }) => webinarId),
  ])
  return sessionsIn(platform).list({
    ownerId,
    anyOf: [{ id: oneOf([...ids]) }, { id: mentioning(email) }],
  })
}

/**
 * Tells the owner which co-hosts and speakers from outside remain. Before leaving, the person may
 * have added a friend or another address of their own.
 */
function tellOfOutsiders({ records }: Platform, ownerId: string, leaverId: string) {
  const colleagues = records.of(TEAM_MEMBERS).list({ ownerId, status: 'active' })
  const isOutside = (person: string) =>
    person !== ownerId && !colleagues.some(({ userId, email }) => [userId, email].includes(person))
  const helpers = records
    .of(ROOMS)
    .list({ ownerId })
    .flatMap(({ coHostIds = [], coHostInvites = [], sessionCoHosts = [] }) => [
      ...coHostIds,
      ...coHostInvites,
      ...sessionCoHosts,
    ])
  const speakers = speakersIn({ records }).list({ ownerId, invitedBy: leaverId })
  if (![...helpers, ...speakers.map(({ email }) => email)].some(isOutside)) return
  notify({ records }, ownerId, {
    type: 'co_hosts_remain',
    title: text('Somebody has left your team'),
    message: text(
      'Co-hosts and speakers from outside your team keep their place in your rooms. Remove those whom you don’t know.',
    ),
    actionUrl: '/Dashboard?tab=rooms',
  })
}

/**
 * Tells the owner to check who gets the payments. A person who managed sales may have entered their
 * own account.
 */
function tellOfPayees(platform: Platform, owner: Stored<User>, place: Stored<TeamMember>) {
  const hasSold = managesSelling({ role: place.role, member: place })
  const cards = findPaymentAccount(platform, owner.id)
  const takesCards = cards?.status === 'connected'
  const haveCardsConnected = takesCards && cards.connectedBy === place.userId
  const isConnectorUnknown = takesCards && cards.connectedBy === undefined
  const mayBeTheirs = isConnectorUnknown || otherPayeesOf(platform, owner).length > 0
  if (!haveCardsConnected && !(hasSold && mayBeTheirs)) return
  notify(platform, owner.id, {
    type: 'payees_remain',
    title: text('Somebody who has left or lost rights could change whom your checkouts pay'),
    message: text(
      'Look through the payment methods of your checkouts, and the Stripe account under Integrations: what they entered stays as it is.',
    ),
    actionUrl: '/Dashboard?tab=elements',
  })
}

/** Tells the owner what somebody who has lost this place in the team had set up, because it stays. */
export function tellOfSetUp(platform: Platform, owner: Stored<User>, place: Stored<TeamMember>) {
  tellOfKeptConnections(platform, { ownerId: owner.id, createdBy: place.userId ?? '' })
  tellOfPayees(platform, owner, place)
}

/** Removes everything that a session gives to a person by name. */
export function dropFromSession(platform: Platform, session: EventRecord, person: Person, owner: Person) {
  const { email } = person
  platform.records.of(WEBINAR_ROLES).removeWhere({ sessionId: session.id, email })
  // They may have made themselves a link onto the stage.
  withdrawSpeaker(platform, session, email)
  reviewSeat(platform, session, email)
  // A finished session keeps the name of its host. But its co-hosts can still open its room and its recordings,
  // and all who were invited are invited again if it becomes a series.
  const isOver = session.endedAt && session.recurringEvent !== true
  const changes = { ...helpersWithout(session, email), ...(!isOver && hostWithout(session, person, owner)) }
  const invited = inviteesWithout(session, email)
  if (Object.keys({ ...changes, ...invited }).length === 0) return
  const fields = writeWebinarSettings(invited, changes, session)
  announceSession(platform, session, changeSession(platform, session, fields))
}

/**
 * Removes a banned person from the session. Otherwise, as a co-host they would get its recording,
 * even of the time after the ban.
 */
function dropBanned(platform: Platform, { roomId, participantId }: AnyRecord) {
  const { identities = {}, eventId, formerEventId } = liveOf(platform).rooms.byId(textOf(roomId))?.state ?? {}
  const users = platform.records.of(USERS)
  const banned = users.get(identities[textOf(participantId)] ?? '')
  const session = sessionsIn(platform).get(eventId ?? formerEventId ?? '')
  const owner = users.get(session?.ownerId ?? '')
  // Only if the address is proved. Otherwise somebody could type a speaker's address to have them
  // removed.
  if (banned && hasProvedAddress(banned) && session && owner && banned.id !== owner.id)
    dropFromSession(platform, session, banned, owner)
}

function dropLeaver(platform: Platform, ownerId: string, userId: string) {
  const { records } = platform
  const [owner, leaver] = [records.of(USERS).get(ownerId), records.of(USERS).get(userId)]
  if (!owner || !leaver) return
  const { email } = leaver
  takeHandoffEmail(platform, owner, email)
  takeAgencyMail(platform, owner, email)
  takeBuyersMail(platform, owner, email)
  tellOfRestingConnections(platform, { ownerId, createdBy: userId }, { hasLeft: true })
  // The person's automations would otherwise get access to the next workspace that they join.
  records.of(GRANTS).removeWhere({ ownerId: userId })
  // Those about the workspace's events that they had planned.
  records.of(entityKind('notification')).removeWhere({ ownerId: userId, type: 'event_reminder' })
  const rooms = records.of(ROOMS)
  for (const { id, coHostIds } of rooms.list({ ownerId }))
    if (coHostIds?.includes(userId)) rooms.update(id, { coHostIds: without(coHostIds, userId) })
  for (const session of listNaming(platform, ownerId, email))
    dropFromSession(platform, session, leaver, owner)
  tellOfOutsiders(platform, ownerId, userId)
  const place = records.of(TEAM_MEMBERS).find({ ownerId, userId }, { descending: true })
  if (place) tellOfSetUp(platform, owner, place)
  tellOfLostSignatures(platform, owner, leaver)
}

/** When somebody leaves a team, also removes what its rooms and sessions gave them by name. */
export function dropLeavers(platform: Platform): void {
  const { events, records } = platform
  events.on('access.changed', ({ ownerId, data }) => {
    const userId = textOf(data.userId)
    if (data.hasLeft) dropLeaver(platform, ownerId, userId)
    else tellOfRestingConnections(platform, { ownerId, createdBy: userId })
  })
  events.on('participant.left', ({ data }) => {
    if (data.reason === 'banned_by_host') dropBanned(platform, data)
  })
  events.on('account.deleting', ({ ownerId: userId }) => {
    const integrated = findIntegratedAccount(platform, userId)
    for (const { ownerId } of records.of(TEAM_MEMBERS).list({ userId, status: 'active' })) {
      if (ownerId && ownerId === integrated) tellOfEndedPrograms(platform, ownerId, userId)
      dropLeaver(platform, ownerId ?? '', userId)
    }
  })
}
