import type { FastifyRequest } from 'fastify'
import type { Clock } from '../../ground/clock'
import type { EventBus } from '../../ground/events'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { badRequest, notSignedIn } from '../../ground/refusal'
import { within } from '../../ground/storage/conditions'
import type { Records, Stored } from '../../ground/storage/records'
import { isPassword } from './passwords'
import type { SignIn, SignIns } from './signIns'
import { type StoredTeamRole, type TeamMember, type User, USERS, TEAM_MEMBERS } from './users'

/** Who sends a request, and in whose workspace they work. */
export interface Caller {
  user: Stored<User>
  signIn: Stored<SignIn>
  /** Owner of the workspace, by whose id all of its records go. */
  accountId: string
  /** The place in that workspace; null for the owner. */
  member: Stored<TeamMember> | null
  role: StoredTeamRole | null
}

export class Callers {
  readonly #records: Records
  readonly #signIns: SignIns
  readonly #passwordTries: RateLimit

  constructor({
    records,
    signIns,
    clock,
    events,
  }: {
    records: Records
    signIns: SignIns
    clock: Clock
    events: EventBus
  }) {
    this.#records = records
    this.#signIns = signIns
    this.#passwordTries = new RateLimit(clock.now, { allowed: 5, windowMs: 15 * 60_000 })
    events.on('platform.reset', () => this.#passwordTries.clear())
  }

  /** The signed-in person; 401 for a missing or dead token, and for nothing else. */
  need(request: FastifyRequest): Caller {
    const caller = this.find(request)
    if (!caller) throw notSignedIn()
    return caller
  }

  /**
   * The signed-in person, after they have typed their password again. For actions that an open
   * session alone must not allow.
   * The password check is slow, so the caller is read after it. Use it before the next `await`, or
   * it may be outdated.
   */
  async needWithPassword(request: FastifyRequest, password: string): Promise<Caller> {
    const { id, passwordHash } = this.need(request).user
    // Counted before the slow check. Otherwise a hundred requests at once would count as one try.
    countTry(this.#passwordTries, id, 'Too many attempts. Please try again later.', 'PASSWORD_RATE_LIMITED')
    const isRight = await isPassword(password, passwordHash)
    const caller = this.need(request)
    if (!isRight || caller.user.passwordHash !== passwordHash) {
      throw badRequest('The current password is incorrect.', { code: 'PASSWORD_INCORRECT' })
    }
    this.#passwordTries.forget(id)
    return caller
  }

  /**
   * The signed-in person, or null for a guest. An expired token makes a guest, because public pages
   * still send it.
   */
  find(request: FastifyRequest): Caller | null {
    const signIn = this.#signIns.find(tokenOf(request))
    const user = signIn && this.#records.of(USERS).get(signIn.userId)
    return user ? this.describe(user, signIn) : null
  }

  describe = (user: Stored<User>, signIn: Stored<SignIn>): Caller => ({ ...this.describeUser(user), signIn })

  /** What somebody is at this moment, whether or not they are signed in. */
  describeUser(user: Stored<User>): Omit<Caller, 'signIn'> {
    const member = this.#records.of(TEAM_MEMBERS).find({ userId: user.id, status: 'active' })
    if (member) return { user, member, accountId: member.ownerId ?? user.id, role: member.role }
    return { user, member: null, accountId: user.id, role: user.ownsWorkspace ? 'owner' : null }
  }
}

/** Whether the caller is a colleague who works in some of the workspace's rooms only. */
export const isRoomScoped = ({ member }: Pick<Caller, 'member'>): boolean =>
  member !== null && !member.allRooms

/** Whether the caller is the owner of the workspace, or an admin of all its rooms. */
export const managesWorkspace = (caller: Pick<Caller, 'role' | 'member'>): boolean =>
  caller.role === 'owner' || (caller.role === 'admin' && !isRoomScoped(caller))

/**
 * Since when a colleague makes records for themselves. What they made while they managed the workspace,
 * or in an earlier time in its team, is the workspace's.
 */
const ownSince = ({ member }: Pick<Caller, 'member'>): string =>
  member?.managedUntil ?? member?.createdAt ?? ''

/** Whether a colleague has made a record for themselves, and so may change more of it than of others. */
export const isOwnRecord = (
  caller: Pick<Caller, 'user' | 'member'>,
  { createdBy, createdAt }: Stored<{ createdBy?: unknown }>,
): boolean => createdBy === caller.user.id && createdAt >= ownSince(caller)

/** A search for such records. */
export const ownRecordsOf = (caller: Pick<Caller, 'user' | 'member'>) => ({
  createdBy: caller.user.id,
  createdAt: within({ from: ownSince(caller) }),
})

/** Whether a room of the caller's workspace is one of those they work in. */
export const mayActInRoom = ({ member }: Pick<Caller, 'member'>, roomId: string): boolean =>
  member === null || member.allRooms || member.roomIds.includes(roomId)

export function tokenOf(request: FastifyRequest): string {
  const [, token = ''] = /^Bearer\s+(\S+)$/i.exec(request.headers.authorization ?? '') ?? []
  return token
}
