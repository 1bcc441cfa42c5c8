/*
 * Lets workspace owners manage the people they have offered an account. Routes for the whole
 * workspace carry the owner's own id and pass needClientId, while routes for one person carry the
 * member record's id and pass needMember. The records are changed by the functions of
 * clientMembers, and this code adds the agency's log, the mails and their limits. A member without
 * a `userId` hasn't accepted yet, so there are no sign-ins or rooms to show for them.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { type AnyRecord, listOf, recordOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { countInvitation, delayMail } from '../../accounts/invites/mailLimits'
import { openResets } from '../../accounts/password-reset/resets'
import { senderName } from '../../accounts/users/senderName'
import { SIGN_INS } from '../../accounts/users/signIns'
import { USERS } from '../../accounts/users/users'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { bodyOf, queryOf, type IdRequest } from '../../ground/http/fields'
import { RateLimit } from '../../ground/http/rateLimit'
import { letter } from '../../ground/letters'
import { badRequest, forbidden, notFound, Refusal, tooManyTries } from '../../ground/refusal'
import { containing } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { logAgencyActivity } from '../../partners/agency/activity'
import { brandNameOf, findAgency } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { ROOMS } from '../rooms/roomRecord'
import {
  addClientMember,
  CLIENT_MEMBERS,
  type ClientMember,
  setMemberStatus,
  showClientMember,
} from './clientMembers'

/**
 * The ceiling for a page of members and for a page of sign-ins.
 */
const LARGEST_PAGE = 500
/** The limit for one request, because others wait while its rows are stored. */
const MAX_IMPORTED = 250

type Status = ClientMember['status']

interface StatusChange {
  /**
   * The statuses that allow this change; others get a 409. The target is in the list too, so
   * repeating an action is no error and can store a new reason.
   */
  from: Status[]
  to: Status
  /** The field with its reason. */
  reason: string
  /** The text for the agency's log. */
  done: string
  /** The text for the member. */
  news?: string
}

/**
 * The keys become the last part of the routes' paths. A suspended member can't be flagged or
 * unflagged, only suspended again or reactivated, and a flagged one is cleared with `unflag`, not
 * `reactivate`. Only the two changes that affect signing in have `news`, so flags are never mailed
 * to the member.
 */
const STATUS_CHANGES: Record<string, StatusChange> = {
  flag: { from: ['active', 'flagged'], to: 'flagged', reason: 'reason', done: text('Member flagged') },
  unflag: {
    from: ['active', 'flagged'],
    to: 'active',
    reason: 'resolutionNote',
    done: text('Flag cleared'),
  },
  suspend: {
    from: ['active', 'flagged', 'suspended'],
    to: 'suspended',
    reason: 'reason',
    done: text('Member suspended'),
    news: 'Your account has been suspended',
  },
  reactivate: {
    from: ['active', 'suspended'],
    to: 'active',
    reason: 'notes',
    done: text('Member activated'),
    news: 'Your account is active again',
  },
}

function needClientId({ callers }: Platform, request: IdRequest): string {
  const { user, role } = callers.need(request)
  // The id in the path must be the caller's own, and the role must be owner. Either one alone is
  // not enough.
  if (request.params.id !== user.id || role !== 'owner')
    throw forbidden('Only a workspace owner can manage their members.')
  return user.id
}

function needMember({ callers, records }: Platform, request: IdRequest): Stored<ClientMember> {
  const { user } = callers.need(request)
  const member = records.of(CLIENT_MEMBERS).get(request.params.id)
  // A record that doesn't exist and one that belongs to another client give the same 404.
  if (member?.ownerId !== user.id) throw notFound('This member does not exist.')
  return member
}

/** Adds an agency's changes to its portal's log, because its owner can also make them here. */
function logChange(platform: Platform, { ownerId, name, email }: Stored<ClientMember>, actionLabel: string) {
  const agency = findAgency(platform, ownerId ?? '')
  // Clients who aren't an agency have no such log, so nothing is written for them.
  if (!agency) return
  const actorName = platform.records.of(USERS).need(agency.ownerId).name
  const summary = `${name}, ${email}`
  logAgencyActivity(platform, agency, { type: 'member', actionLabel, actorName, targetName: name, summary })
}

function addMember(platform: Platform, clientId: string, sent: AnyRecord): Stored<ClientMember> {
  const member = addClientMember(platform, clientId, sent)
  logChange(platform, member, text('Member added'))
  return member
}

function readPage(request: FastifyRequest) {
  // Cuts off decimals and keeps the value from 1 to `most`: page 0 becomes 1, and a limit of 9,000
  // becomes 500.
  const read = (name: string, fallback: number, most: number) =>
    Math.min(Math.max(1, Math.trunc(queryOf(request).number(name) ?? fallback)), most)
  const [page, limit] = [read('page', 1, 1_000_000), read('limit', 20, LARGEST_PAGE)]
  // Page 3 with a limit of 20 skips the first 40 rows.
  return { page, limit, skip: (page - 1) * limit, descending: true }
}

function listMembers(platform: Platform, request: IdRequest) {
  const query = queryOf(request)
  const [status, search] = [query.text('status') as Status, query.text('search').trim()]
  // An empty status or search leaves out its condition. A search matches either the name or the
  // email.
  const match = {
    ownerId: needClientId(platform, request),
    ...(status && { status }),
    ...(search && { anyOf: [{ name: containing(search) }, { email: containing(search) }] }),
  }
  const members = platform.records.of(CLIENT_MEMBERS)
  const { page, limit, ...listing } = readPage(request)
  // Counts with the same conditions as the list but without paging. 41 matches at 20 a page give 3
  // pages, and no matches still give 1.
  const total = members.count(match)
  return {
    members: members.list(match, { limit, ...listing }).map((member) => showClientMember(platform, member)),
    pagination: { total, page, limit, totalPages: Math.max(1, Math.ceil(total / limit)) },
  }
}

/** Stores the good rows, and says of each other one why it was left out. */
function importMembers(platform: Platform, request: IdRequest) {
  const clientId = needClientId(platform, request)
  const rows = listOf(bodyOf(request).all.members)
  // A list that is too long is refused as a whole, before any row is stored.
  if (rows.length > MAX_IMPORTED) throw badRequest(`Send at most ${MAX_IMPORTED} members at a time.`)
  const members: ReturnType<typeof showClientMember>[] = []
  const errors: { index: number; message: string }[] = []
  // A Refusal is caught for its own row, so the other rows stay. Any other error leaves the
  // transaction and undoes the whole import. `index` is the row's place in the sent list, starting
  // at 0.
  platform.records.transaction(() => {
    for (const [index, row] of rows.entries()) {
      try {
        // No mail goes out during an import. These members keep an empty `invitedAt` until a link
        // is sent to them.
        members.push(showClientMember(platform, addMember(platform, clientId, recordOf(row))))
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        errors.push({ index, message: error.message })
      }
    }
  })
  return { members, errors }
}

/** What a client does with the accounts of its members. */
export function memberRoutes(api: FastifyInstance, platform: Platform) {
  const { clock, events, outbox, records, signIns } = platform
  const resets = openResets(platform)
  // Five mails per address in 15 minutes, shared by the welcome mail and the route for reset
  // links.
  const resetMails = new RateLimit(clock.now, { allowed: 5, windowMs: 15 * 60_000 })
  events.on('platform.reset', () => resetMails.clear())
  const answer = (data: unknown) => ({ success: true, data })
  const sendResetLink = (member: Stored<ClientMember>) => {
    // Stops only suspended people who haven't accepted yet. findOffer passes over suspended offers
    // as well.
    if (!member.userId && member.status === 'suspended') throw new Refusal(409, 'This member is suspended.')
    const waitSeconds = resetMails.waitSeconds(member.email)
    if (waitSeconds > 0)
      throw tooManyTries(
        waitSeconds,
        'Too many attempts. Please wait a few minutes and try again.',
        'RESET_RATE_LIMITED',
      )
    // A mail to somebody without an account is an invitation and also counts towards that limit.
    // This comes before the count below, so a refused invitation doesn't use up one of the five
    // mails.
    if (!member.userId) countInvitation(platform, member.ownerId, member.email)
    resetMails.count(member.email)
    resets.send(member.email, { returnTo: '', isRoleInvite: false, offer: member })
    // Returns the updated record, so the answers of both callers already show the new `invitedAt`.
    return records.of(CLIENT_MEMBERS).update(member.id, { invitedAt: clock.isoNow() })
  }

  api.get('/members/client/:id', (request: IdRequest) => answer(listMembers(platform, request)))
  api.post('/members/:id/import', upTo(MB), (request: IdRequest) => answer(importMembers(platform, request)))

  api.post('/members/:id', (request: IdRequest) => {
    const body = bodyOf(request)
    const clientId = needClientId(platform, request)
    // A member whose mail is refused is not there either, so that the form can be sent again.
    const member = records.transaction(() => {
      const added = addMember(platform, clientId, body.all)
      // Without the flag, the member is stored unmailed, and the link can be sent later through
      // the route for reset links.
      return body.flag('sendWelcomeEmail') ? sendResetLink(added) : added
    })
    return answer({ member: showClientMember(platform, member) })
  })

  for (const [action, { from, to, reason, done, news }] of Object.entries(STATUS_CHANGES)) {
    api.post(`/members/:id/${action}`, (request: IdRequest) => {
      const member = needMember(platform, request)
      if (!from.includes(member.status))
        throw new Refusal(
          409,
          member.status === 'suspended' ? 'This member is suspended.' : 'This member is flagged.',
        )
      const body = bodyOf(request)
      // The table names the field to read, so `unflag` takes its reason from `resolutionNote` and
      // `reactivate` from `notes`.
      const changed = setMemberStatus(platform, member, to, body.text(reason))
      // `member` still holds the status from before the change. Suspending somebody twice stores
      // the newer reason but adds no second entry to the log.
      if (member.status !== to) logChange(platform, member, done)
      const isToBeTold = news && member.userId && body.flag('notifyMember')
      // If delayMail returns anything but 0, the mail is left out. The new status stays, and the
      // request still succeeds.
      if (isToBeTold && delayMail(platform, member.ownerId, member.email, { isNew: false }) === 0)
        outbox.send(
          letter({
            to: member.email,
            fromName: senderName(platform.callers.need(request).user, brandNameOf(platform, member.ownerId)),
            subject: news,
            lines: [changed.statusReason ?? ''],
          }),
        )
      return answer({ member: showClientMember(platform, changed) })
    })
  }

  api.post('/members/:id/force-logout', (request: IdRequest) => {
    const { userId } = needMember(platform, request)
    // Somebody who hasn't accepted has no sign-ins to end, and the request succeeds all the same.
    if (userId) signIns.endAllOf(userId, 'revoked')
    return { success: true }
  })

  api.post('/members/:id/send-reset-link', (request: IdRequest) =>
    answer({ member: showClientMember(platform, sendResetLink(needMember(platform, request))) }),
  )

  api.get('/members/:id/login-history', (request: IdRequest) => {
    const { userId } = needMember(platform, request)
    const history = userId ? records.of(SIGN_INS).list({ userId }, readPage(request)) : []
    return answer(
      history.map(({ id, createdAt, ip, method, userAgent }) => ({
        _id: id,
        loginAt: createdAt,
        ipAddress: ip,
        method,
        userAgent,
      })),
    )
  })

  api.get('/members/:id/room-details', (request: IdRequest) => {
    const { userId } = needMember(platform, request)
    // Rooms for single sessions are left out. They have the session's name, which shows whom the
    // member meets.
    const rooms = userId ? records.of(ROOMS).list({ ownerId: userId, isStudioRoom: null }) : []
    // A room with a running state is `live`, even if it is marked inactive. Otherwise its own mark
    // decides, and a room without one counts as active.
    const statusOf = (id: string, isActive: boolean) => {
      if (liveOf(platform).rooms.byId(id)?.state) return 'live'
      return isActive ? 'active' : 'inactive'
    }
    return answer({
      roomCount: rooms.length,
      rooms: rooms.map(({ id, name, isActive = true }) => ({
        id,
        roomName: name,
        status: statusOf(id, isActive),
      })),
    })
  })
}
