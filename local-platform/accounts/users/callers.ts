import type { FastifyRequest } from 'fastify'
import type { Records, Stored } from '../../ground/storage/records'
import { notSignedIn } from '../../ground/refusal'
import type { SignIn, SignIns } from './signIns'
import { type TeamMember, type TeamRole, type User, USERS, TEAM_MEMBERS } from './users'

/** Who sends a request, and in whose workspace they work. */
export interface Caller {
  user: Stored<User>
  signIn: Stored<SignIn>
  /** Owner of the workspace, by whose id all of its records go. */
  accountId: string
  /** The place in that workspace; null for the owner. */
  member: Stored<TeamMember> | null
  role: TeamRole | null
}

export class Callers {
  readonly #records: Records
  readonly #signIns: SignIns

  constructor(records: Records, signIns: SignIns) {
    this.#records = records
    this.#signIns = signIns
  }

  /** The signed-in person; 401 for a missing or dead token, and for nothing else. */
  need(request: FastifyRequest): Caller {
    const caller = this.find(request)
    if (!caller) throw notSignedIn()
    return caller
  }

  /** The signed-in person, or null for a guest. A dead token counts as none: public pages send what they hold. */
  find(request: FastifyRequest): Caller | null {
    const signIn = this.#signIns.find(tokenOf(request))
    const user = signIn && this.#records.of(USERS).get(signIn.userId)
    return user ? this.describe(user, signIn) : null
  }

  describe(user: Stored<User>, signIn: Stored<SignIn>): Caller {
    const member = this.#records.of(TEAM_MEMBERS).find({ userId: user.id, status: 'active' })
    if (member) return { user, signIn, member, accountId: member.ownerId ?? user.id, role: member.role }
    return { user, signIn, member: null, accountId: user.id, role: user.ownsWorkspace ? 'owner' : null }
  }
}

/** Whether the caller is a colleague who works in some of the workspace's rooms only. */
export const isRoomScoped = ({ member }: Caller): boolean => member !== null && !member.allRooms

/** Whether a room of the caller's workspace is one of those they work in. */
export const mayActInRoom = ({ member }: Caller, roomId: string): boolean =>
  member === null || member.allRooms || member.roomIds.includes(roomId)

export function tokenOf(request: FastifyRequest): string {
  const [, token = ''] = /^Bearer\s+(\S+)$/i.exec(request.headers.authorization ?? '') ?? []
  return token
}
