/*
 * Lets people who may edit a room invite and remove its co-hosts, and reports the clicks and
 * conversions that co-hosts' links brought. A room lists its co-hosts by user id and its open
 * invitations by email address. An invited person goes straight into the first list if their
 * account has proved the address; otherwise the address waits in the second, which is looked at
 * again when an account is created or proves its address. The two lists therefore count together
 * for the limit, and a removal has to look at both.
 */
import type { FastifyRequest } from 'fastify'
import { isEmailAddress } from '@protocol/emailAddress'
import { text } from '@/lib/language/text'
import { linksToAccount } from '../../accounts/invites/linksToAccount'
import { countInvitation } from '../../accounts/invites/mailLimits'
import { isRoomScoped } from '../../accounts/users/callers'
import { hasProvedAddress } from '../../accounts/users/provedAddress'
import { senderName } from '../../accounts/users/senderName'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { bodyOf, normalizeEmail } from '../../ground/http/fields'
import { listInPieces } from '../../ground/inPieces'
import { letter } from '../../ground/letters'
import { badRequest, forbidden, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import { brandNameOf } from '../../partners/agency/agencies'
import type { Family, Platform } from '../../platform'
import { DOCTORS_DECIDE } from '../rooms/doctorsDoor'
import { isKeptOutside } from '../rooms/pastMeetings'
import { needPermission, needRoom, roomsInReach } from '../rooms/roomAccess'
import { type Room, ROOMS } from '../rooms/roomRecord'
import { creditClicks } from './creditClicks'
import { dropLeavers } from './dropLeavers'
import { countAttribution, countOwnAttribution } from './roomAttribution'
import { acceptCoHostInvites, addCoHost, listCoHostedRooms, teamCoHostsOf, without } from './roomCoHosts'
import { hasSmartLinks } from './smartLinks'

type RoomRequest = FastifyRequest<{ Params: { id: string; email?: string } }>

const MAX_CO_HOSTS = 100

/**
 * The routes that add or remove co-hosts get their room from here, so nothing is written before
 * the caller, their reach and their permission have been checked.
 */
function needManagedRoom(platform: Platform, request: FastifyRequest, roomId: string) {
  const caller = platform.callers.need(request)
  const room = needRoom(platform, caller, roomId)
  needPermission(caller, 'rooms.edit')
  return { caller, room }
}

function invite(platform: Platform, request: RoomRequest) {
  const { records, outbox, origin, faults, events } = platform
  const { caller, room } = needManagedRoom(platform, request, request.params.id)
  const email = normalizeEmail(bodyOf(request).text('email'))
  if (!isEmailAddress(email)) throw badRequest('Please enter a valid email address.')
  const { coHostIds = [], coHostInvites = [] } = room
  // Open invitations take up places too: 60 co-hosts and 40 invitations fill a room. Once it is
  // full, inviting an address again that is already on the list is refused as well.
  if (coHostIds.length + coHostInvites.length >= MAX_CO_HOSTS)
    throw new Refusal(409, 'This room cannot have more co-hosts.')
  const user = records.of(USERS).find({ email })
  if (user?.id === room.ownerId) throw new Refusal(409, 'This person owns the room already.')
  const place = user && records.of(TEAM_MEMBERS).find({ userId: user.id, status: 'active' })
  // Someone without an account has no place in a team, so for a visit room they are refused here,
  // like a colleague who is no clinician.
  if (room.kind === 'visit' && (place?.ownerId !== room.ownerId || place?.telehealthRole !== 'clinician'))
    throw new Refusal(
      409,
      text('Only clinicians of this clinic run its rooms. Give this person that role on your team page.'),
    )
  // Active members of the owner's team skip this check. It concerns everybody else, including
  // people without an account.
  if (place?.ownerId !== room.ownerId && isKeptOutside(platform, caller, room))
    throw forbidden(DOCTORS_DECIDE.outsideCoHosts)
  // Comes after the refusals above, so that an invitation that was turned down doesn't use up the
  // limit.
  countInvitation(platform, room.ownerId, email)
  // An account alone isn't enough, because somebody could sign up with an address that isn't
  // theirs. Until it is proved, the invitation is kept by address.
  const isKnown = user !== null && hasProvedAddress(user)
  if (isKnown) addCoHost(platform, room, user)
  else records.of(ROOMS).update(room.id, { coHostInvites: [...without(coHostInvites, email), email] })
  // Also announced for an account that hasn't proved its address: with the invitation stored,
  // awaitsProof now answers true for it.
  if (user) events.announce('access.changed', room.ownerId ?? '', { userId: user.id })
  // By the room's id, because its link may change before somebody opens the mail.
  const address = `${origin}/${room.id}`
  outbox.send(
    letter({
      to: email,
      fromName: senderName(caller.user, brandNameOf(platform, room.ownerId)),
      subject: `${senderName(caller.user)} asks you to co-host ${room.name}`,
      lines: [`Open the room while you are signed in as ${email}, and you can help to run it.`],
      links: [
        ...linksToAccount(platform, email, address),
        { label: 'Open the room', address },
        ...(hasSmartLinks(room)
          ? [{ label: 'Your smart link and its figures', address: `${origin}/CoHostDashboard` }]
          : []),
      ],
    }),
  )
  // While mail is being captured, the caller is told that no email was sent, although the letter
  // went to the outbox.
  const emailSent = !faults.switched('mail.captured')
  return { success: true, data: { email, status: isKnown ? 'co_host' : 'pending', emailSent } }
}

async function summarize(platform: Platform, request: FastifyRequest) {
  const caller = platform.callers.need(request)
  needPermission(caller, 'analytics.view')
  const rooms = await listInPieces(platform.records.of(ROOMS), roomsInReach(caller))
  const { clicks, conversions } = await countAttribution(platform, caller.accountId, rooms)
  // Callers who are limited to certain rooms get their figures without the colleagues who co-host
  // through the team.
  const colleagues = isRoomScoped(caller) ? [] : rooms.flatMap(teamCoHostsOf(platform, caller.accountId))
  // A colleague is counted by user id once active and by address while pending, the same keys that
  // the rooms' own lists use. The sets below can therefore merge both sources: Ada in two rooms
  // and Cole in one make 2 co-hosts.
  const active = colleagues.flatMap(({ isPending, userId }) => (isPending ? [] : (userId ?? [])))
  const invited = colleagues.flatMap(({ isPending, email }) => (isPending ? email : []))
  return {
    // Counts people once, because somebody may be co-host of several rooms.
    totalCoHosts: new Set([...rooms.flatMap(({ coHostIds = [] }) => coHostIds), ...active]).size,
    totalPendingInvites: new Set([...rooms.flatMap(({ coHostInvites = [] }) => coHostInvites), ...invited])
      .size,
    totalClicks: clicks,
    totalConversions: conversions,
  }
}

/**
 * Co-hosts of single rooms, who don't have to be in the team, and the visitors that came by their
 * links.
 */
export const coHostsFamily: Family = {
  routes(api, platform) {
    const { callers, events, records } = platform
    const rooms = records.of(ROOMS)

    api.post('/rooms/:id/cohost-invites', (request: RoomRequest) => invite(platform, request))

    // Leaves the room alone and announces nothing if the person isn't on its list, for example
    // because no account has the address.
    function removeCoHost(room: Stored<Room>, userId = '') {
      if (!room.coHostIds?.includes(userId)) return
      rooms.update(room.id, { coHostIds: without(room.coHostIds, userId) })
      events.announce('access.changed', room.ownerId ?? '', { userId })
    }

    api.delete('/rooms/:id/cohost-invites/:email', (request: RoomRequest) => {
      const { room } = needManagedRoom(platform, request, request.params.id)
      const email = normalizeEmail(request.params.email ?? '')
      rooms.update(room.id, { coHostInvites: without(room.coHostInvites, email) })
      // They may have accepted since the page was loaded.
      removeCoHost(room, records.of(USERS).find({ email })?.id)
      return { success: true }
    })

    api.post('/meeting/update-cohost', (request) => {
      const body = bodyOf(request)
      const { room } = needManagedRoom(platform, request, body.text('meetingId'))
      // Demoting is the one action here. Promoting has to go through an invite, where the limit
      // and the rules for outsiders are checked.
      if (body.text('action') !== 'demote') throw badRequest('Co-hosts are added by an invite.')
      removeCoHost(room, body.text('targetUserId'))
      return { success: true }
    })

    api.get('/rooms/cohost-attribution-summary', async (request) => ({
      success: true,
      data: await summarize(platform, request),
    }))

    api.get('/rooms/cohost-attribution/:id', async (request: RoomRequest) => {
      const caller = callers.need(request)
      const named = findRoomRecord(platform, request.params.id)
      // Asked before needRoom and the permission, because co-hosts may see their own figures
      // without either. They get just their own share, while the code below counts for the whole
      // room.
      if (named?.coHostIds?.includes(caller.user.id))
        return { success: true, data: countOwnAttribution(platform, named, caller.user.id) }
      const room = needRoom(platform, caller, named?.id ?? '')
      needPermission(caller, 'analytics.view')
      return { success: true, data: await countAttribution(platform, caller.accountId, [room]) }
    })

    // Both events are needed: an account may be created after the invitation, or exist already and
    // prove its address later.
    events.on(['account.created', 'address.proved'], ({ ownerId }) => acceptCoHostInvites(platform, ownerId))
    dropLeavers(platform)
    creditClicks(platform)

    // Without this, rooms would keep the id of a deleted account, and the summary would go on
    // counting it as a co-host.
    events.on('account.deleting', ({ ownerId: userId }) => {
      for (const { id, coHostIds } of listCoHostedRooms(platform, userId))
        rooms.update(id, { coHostIds: without(coHostIds, userId) })
    })
  },
}
