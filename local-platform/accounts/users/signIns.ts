import { DAY_MS } from '@protocol/durations'
import type { AnyRecord } from '@protocol/fields'
import type { Clock } from '../../ground/clock'
import type { EventBus } from '../../ground/events'
import { isDiskFull } from '../../ground/storage/database'
import { type Records, type RecordsOf, type Stored, recordKind } from '../../ground/storage/records'
import type { Tokens } from './tokens'
import { type User, USERS } from './users'

export interface SignIn {
  userId: string
  /** How the person proved who they are: "password", "invite", … */
  method: string
  ip: string
  userAgent: string
  isRemembered: boolean
  lastSeenAt: string
  expiresAt: string
  endedAt: string | null
  endReason: SignInEnd | null
  /** How often it has got a new token. Only the newest one works. */
  renewals?: number
  /** The browser that got it, as `deviceMarkOf` returns it. */
  renewedIn?: string
}

export const SIGN_INS = recordKind<SignIn>('sign-in', ['userId'])

export type SignInEnd = 'signed_out' | 'revoked' | 'account_deletion'

export interface StartedSignIn {
  token: string
  signIn: Stored<SignIn>
}

const REMEMBERED_DAYS = 60
const UNREMEMBERED_DAYS = 1
/**
 * An expired sign-in ends only after a pause of this length, or a day later. Nobody is signed out
 * during a meeting.
 */
const PAUSE_MS = 4 * 3_600_000
/** How exactly the last use is kept; writing at every request would cost more than it tells. */
const LAST_SEEN_STEP_MS = 60_000

const lifeOf = ({ isRemembered }: Pick<SignIn, 'isRemembered'>) =>
  (isRemembered ? REMEMBERED_DAYS : UNREMEMBERED_DAYS) * DAY_MS

/** Every sign-in is a record, and its token lives exactly as long as the record does. */
export class SignIns {
  readonly #records: RecordsOf<SignIn>
  readonly #users: RecordsOf<User>
  readonly #tokens: Tokens
  readonly #clock: Clock
  readonly #events: EventBus

  constructor({
    records,
    tokens,
    clock,
    events,
  }: {
    records: Records
    tokens: Tokens
    clock: Clock
    events: EventBus
  }) {
    this.#records = records.of(SIGN_INS)
    this.#users = records.of(USERS)
    this.#tokens = tokens
    this.#clock = clock
    this.#events = events
  }

  start(
    user: { id: string },
    how: Pick<SignIn, 'method' | 'ip' | 'userAgent' | 'isRemembered'>,
  ): StartedSignIn {
    const signIn = this.#records.create({
      ...how,
      userId: user.id,
      lastSeenAt: this.#clock.isoNow(),
      expiresAt: this.#clock.isoIn(lifeOf(how)),
      endedAt: null,
      endReason: null,
    })
    this.#users.update(user.id, { lastActiveAt: signIn.lastSeenAt })
    this.#events.announce('sign-in.started', user.id, { signInId: signIn.id, method: how.method })
    return { token: this.#tokens.sign({ userId: user.id, sessionId: signIn.id }), signIn }
  }

  /** Returns a new token for a running sign-in. Copies of the old one stop working. */
  renew({ id, userId, renewals = 0 }: Stored<SignIn>, renewedIn: string): string {
    this.#records.update(id, { renewals: renewals + 1, renewedIn })
    this.#events.announce('sign-in.renewed', userId, { signInId: id })
    return this.#tokens.sign({ userId, sessionId: id, renewals: renewals + 1 })
  }

  /** The running sign-in of a token, or null if the token is unknown or its sign-in has ended. */
  find(token: string): Stored<SignIn> | null {
    const signIn = this.findAny(token)
    if (!signIn || signIn.endedAt || Date.parse(signIn.expiresAt) <= this.#clock.now()) return null
    if (this.#clock.now() - Date.parse(signIn.lastSeenAt) >= LAST_SEEN_STEP_MS) this.#noteUse(signIn)
    return signIn
  }

  #noteUse(signIn: Stored<SignIn>) {
    const { id, userId, createdAt } = signIn
    const now = this.#clock.isoNow()
    const latestMs = Date.parse(createdAt) + lifeOf(signIn) + DAY_MS
    const endMs = Math.max(Date.parse(signIn.expiresAt), Math.min(this.#clock.now() + PAUSE_MS, latestMs))
    try {
      this.#records.update(id, { lastSeenAt: now, expiresAt: new Date(endMs).toISOString() })
      if (this.#users.get(userId)) this.#users.update(userId, { lastActiveAt: now })
    } catch (error) {
      // A full disk stops saving; it must not keep people from reading what they have.
      if (!isDiskFull(error)) throw error
    }
  }

  /** Also finds a sign-in that has ended, which says how. */
  findAny(token: string): Stored<SignIn> | null {
    const content = this.#tokens.read(token)
    const signIn = content && this.#records.get(content.sessionId)
    const isNewest = signIn?.userId === content?.userId && signIn?.renewals === content?.renewals
    return isNewest ? signIn : null
  }

  /** Whose token it is, also after sign-in and account are gone. */
  userIdOf(token: string): string | null {
    return this.#tokens.read(token)?.userId ?? null
  }

  listOf(userId: string): Stored<SignIn>[] {
    return this.#records.list({ userId, endedAt: null })
  }

  /** Makes its token useless at once, in requests and on sockets. The page there gets the details. */
  end(id: string, endReason: SignInEnd, details: AnyRecord = {}) {
    const signIn = this.#records.get(id)
    if (signIn && !signIn.endedAt) this.#end([signIn], endReason, details)
  }

  /** Removes all sign-ins of a deleted person. */
  forget(userId: string) {
    this.#records.removeWhere({ userId })
  }

  endAllOf(userId: string, endReason: SignInEnd, { exceptId = '', details = {} } = {}) {
    const others = this.listOf(userId).filter(({ id }) => id !== exceptId)
    this.#end(others, endReason, details)
  }

  /**
   * Ends sign-ins of one person with one announcement. There may be thousands, if a program signed
   * in every minute.
   */
  #end(signIns: readonly Stored<SignIn>[], reason: SignInEnd, details: AnyRecord) {
    const [first] = signIns
    if (!first) return
    const end = { endedAt: this.#clock.isoNow(), endReason: reason }
    for (const { id } of signIns) this.#records.update(id, end)
    const signInIds = signIns.map(({ id }) => id)
    this.#events.announce('sign-in.ended', first.userId, { signInIds, reason, details })
  }
}
