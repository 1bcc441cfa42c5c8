import { HOUR_MS } from '@protocol/durations'
import { letter } from '../../../ground/letters'
import { digestOf, newSecret } from '../../../ground/oneTimeSecrets'
import { badRequest, Refusal } from '../../../ground/refusal'
import { type Stored, recordKind } from '../../../ground/storage/records'
import { homeOf } from '../../../partners/agency/agencies'
import type { Platform } from '../../../platform'
import { type User, USERS } from '../../users/users'
import { challengesIn, closeChallenges } from '../challenges'
import { factorsOf } from '../factors'
import { forgetDevices } from '../rememberedDevices'
import { HELP_REQUESTS } from './helpRequests'

/** Somebody's request to replace a lost phone. */
export interface Recovery {
  userId: string
  state: 'requested' | 'waiting' | 'approved' | 'completed' | 'denied' | 'cancelled'
  /** These are digests: of the code that the person keeps, and of the two links in the mail. */
  requestDigest: string
  confirmDigest: string
  cancelDigest: string
  /**
   * Staff can't decide before this time. Until then the owner can cancel a request that somebody
   * else made.
   */
  waitUntil: number | null
  /** Null while it waits for staff, however long they take. */
  expiresAt: number | null
}

const RECOVERIES = recordKind<Recovery>('mfa-recovery', [
  'userId',
  'state',
  'requestDigest',
  'confirmDigest',
  'cancelDigest',
])

const CONFIRM_WITHIN_MS = 24 * HOUR_MS
const WAIT_MS = 24 * HOUR_MS
const FINISH_WITHIN_MS = 7 * 24 * HOUR_MS
/**
 * Somebody who took the last step of adding the new phone longer ago was interrupted, and may begin
 * again.
 */
const STEP_MS = 5 * 60_000

const recoveriesIn = ({ records }: Pick<Platform, 'records'>) => records.of(RECOVERIES)
const isExpired = ({ expiresAt }: Recovery, nowMs: number) => expiresAt !== null && expiresAt <= nowMs
const isOpen = (recovery: Recovery, nowMs: number) =>
  ['requested', 'waiting', 'approved'].includes(recovery.state) && !isExpired(recovery, nowMs)

const linkExpired = () =>
  badRequest('This request has expired or does not exist.', { code: 'MFA_CHALLENGE_EXPIRED' })
const unavailable = () =>
  new Refusal(409, 'This request can no longer be used.', { code: 'MFA_RECOVERY_UNAVAILABLE' })

export function openRecoveries(platform: Platform) {
  const { clock, outbox, records } = platform
  const recoveries = recoveriesIn(platform)

  function askStaff({ id, userId }: Stored<Recovery>, heldUntil: number) {
    const { email } = records.of(USERS).need(userId)
    const phone = factorsOf(platform, userId)?.phone ?? ''
    records
      .of(HELP_REQUESTS)
      .create({ ownerId: userId, email, phone, status: 'open', recoveryId: id, heldUntil })
  }

  return {
    request(user: Stored<User>) {
      if (recoveries.list({ userId: user.id }).some((other) => isOpen(other, clock.now()))) {
        throw new Refusal(409, 'A request is open already.', { code: 'MFA_RECOVERY_OPEN' })
      }
      const [requestToken, confirmToken, cancelToken] = [newSecret(), newSecret(), newSecret()]
      const expiresAt = clock.now() + CONFIRM_WITHIN_MS
      recoveries.create({
        ownerId: user.id,
        userId: user.id,
        state: 'requested',
        requestDigest: digestOf(requestToken),
        confirmDigest: digestOf(confirmToken),
        cancelDigest: digestOf(cancelToken),
        waitUntil: null,
        expiresAt,
      })
      outbox.send(requestLetter(homeOf(platform, user.email), user.email, confirmToken, cancelToken))
      return { requestToken, confirmWithinMs: CONFIRM_WITHIN_MS, expiresAt }
    },

    /** The request of the code that its owner keeps. One that nobody confirmed in time is forgotten. */
    need(requestToken: string): Stored<Recovery> {
      const recovery = recoveries.find({ requestDigest: digestOf(requestToken) })
      const isForgotten = recovery?.state === 'requested' && isExpired(recovery, clock.now())
      if (!recovery || isForgotten) throw linkExpired()
      return recovery
    },

    stateOf(recovery: Stored<Recovery>) {
      const { state, expiresAt } = recovery
      const waitUntil = (recovery.waitUntil ?? 0) > clock.now() ? recovery.waitUntil : null
      if (state !== 'approved') return { state, waitUntil, expiresAt }
      const isFinishing = challengesIn(platform)
        .list({ recoveryId: recovery.id })
        .some(({ updatedAt }) => Date.parse(updatedAt) + STEP_MS > clock.now())
      if (isExpired(recovery, clock.now())) return { state: 'expired', waitUntil, expiresAt }
      return { state: isFinishing ? 'completing' : state, waitUntil, expiresAt }
    },

    confirm(token: string) {
      const recovery = recoveries.find({ confirmDigest: digestOf(token) })
      if (!recovery || isExpired(recovery, clock.now())) throw linkExpired()
      if (recovery.state === 'waiting') return recovery
      if (recovery.state !== 'requested') throw unavailable()
      const waitUntil = clock.now() + WAIT_MS
      return records.transaction(() => {
        askStaff(recovery, waitUntil)
        return recoveries.update(recovery.id, { state: 'waiting', waitUntil, expiresAt: null })
      })
    },

    cancel(token: string) {
      const recovery = recoveries.find({ cancelDigest: digestOf(token) })
      if (!recovery) throw linkExpired()
      if (!isOpen(recovery, clock.now())) throw unavailable()
      recoveries.update(recovery.id, { state: 'cancelled' })
      records.of(HELP_REQUESTS).removeWhere({ recoveryId: recovery.id, status: 'open' })
      closeChallenges(platform, { recoveryId: recovery.id })
    },

    /** Refuses unless the person may add the new phone now. */
    needApproved(requestToken: string, userId: string): Stored<Recovery> {
      const recovery = this.need(requestToken)
      const isApproved = recovery.state === 'approved' && !isExpired(recovery, clock.now())
      if (recovery.userId !== userId || !isApproved) throw unavailable()
      return recovery
    },
  }
}

/** The staff's word on a recovery whose waiting period is over; the person learns it by mail. */
export function decideRecovery(platform: Platform, recoveryId: string, state: 'approved' | 'denied') {
  const { clock, outbox, records } = platform
  const recovery = recoveriesIn(platform).get(recoveryId)
  if (recovery?.state !== 'waiting') throw unavailable()
  recoveriesIn(platform).update(recoveryId, { state, expiresAt: clock.now() + FINISH_WITHIN_MS })
  const { email } = records.of(USERS).need(recovery.userId)
  outbox.send(reviewLetter(homeOf(platform, email), email, state))
}

/**
 * Called when the new phone is proved. The old one no longer counts, all browsers have to prove the
 * second factor again, and other sign-ins end.
 * This browser's own sign-in stays: otherwise its open pages would sign out the new session, too.
 */
export function finishRecovery(platform: Platform, recoveryId: string, ownSessionToken: string) {
  const { userId } = recoveriesIn(platform).update(recoveryId, { state: 'completed' })
  closeChallenges(platform, { userId })
  forgetDevices(platform, userId)
  const exceptId = platform.signIns.find(ownSessionToken)?.id
  platform.signIns.endAllOf(userId, 'revoked', { exceptId })
}

type Home = ReturnType<typeof homeOf>

const requestLetter = ({ name, origin }: Home, to: string, confirmToken: string, cancelToken: string) =>
  letter({
    to,
    fromName: name,
    subject: 'Confirm that you lost your verification phone',
    lines: [
      `Somebody with your password asked to replace the phone that protects your ${name} account.`,
      'Was it you? Confirm within 24 hours. If not, cancel the request and reset your password.',
    ],
    links: [
      {
        label: 'Confirm the request',
        address: `${origin}/mfa/recovery?action=confirm#token=${confirmToken}`,
      },
      { label: 'Cancel the request', address: `${origin}/mfa/recovery?action=cancel#token=${cancelToken}` },
    ],
  })

const reviewLetter = ({ name }: Home, to: string, state: 'approved' | 'denied') =>
  letter({
    to,
    fromName: name,
    subject: state === 'approved' ? 'You can add your new phone' : 'Your recovery request was declined',
    lines: [
      state === 'approved'
        ? 'Sign in, choose "I no longer have this phone" and paste your recovery code to finish. You have seven days. Other devices are signed out then, also the lost one.'
        : 'We could not confirm that the request came from you. Please contact support.',
      'If you did not ask for a new phone, set a new password at once: somebody knows yours.',
    ],
  })
