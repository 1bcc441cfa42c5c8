import { HOUR_MS } from '@protocol/durations'
import { text } from '@/lib/language/text'
import { networkOf } from '../../ground/effort'
import { normalizeEmail } from '../../ground/http/fields'
import { RateLimit } from '../../ground/http/rateLimit'
import { tooManyTries } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { hasProvedAddress } from '../users/provedAddress'
import { type User, USERS } from '../users/users'

/** How long a workspace has to wait whose owner's account is disabled. */
const SHUT_SECONDS = 24 * 3_600

function openLimits({ clock, events }: Platform) {
  const limits = {
    toOneAddress: new RateLimit(clock.now, { allowed: 20, windowMs: HOUR_MS }),
    toSigner: new RateLimit(clock.now, { allowed: 200, windowMs: HOUR_MS }),
    ofUnproved: new RateLimit(clock.now, { allowed: 500, windowMs: 24 * HOUR_MS }),
    toPersonOfUnproved: new RateLimit(clock.now, { allowed: 1, windowMs: 24 * HOUR_MS }),
    ofProved: new RateLimit(clock.now, { allowed: 2_000, windowMs: 24 * HOUR_MS }),
    listedOfProved: new RateLimit(clock.now, { allowed: 20_000, windowMs: 24 * HOUR_MS }),
    codesFromNetwork: new RateLimit(clock.now, { allowed: 30, windowMs: HOUR_MS }),
  }
  events.on('platform.reset', () => Object.values(limits).forEach((limit) => limit.clear()))
  return limits
}

/**
 * Staff disable accounts that do harm. Then nobody can send mails for this workspace, colleagues
 * included.
 */
export const isShutOut = ({ records }: Pick<Platform, 'records'>, ownerId: string | null): boolean =>
  records.of(USERS).get(ownerId ?? '')?.staffBlock === 'disabled'

interface MailKind {
  /**
   * False for somebody who was invited before or has come by themselves. Then only the limit for
   * their address counts.
   */
  isNew?: boolean
  /**
   * For people on a list, such as the registrants of an event. Lists are long, so their limit is
   * higher.
   */
  isListed?: boolean
  /** For somebody who is to sign: they may have a hundred contracts. */
  isSigner?: boolean
  /**
   * News that somebody needs even from a disabled account, such as a refund or a cancelled
   * appointment.
   */
  isOwed?: boolean
}

const limitsByPlatform = new WeakMap<Platform, ReturnType<typeof openLimits>>()

function limitsOf(platform: Platform) {
  const limits = limitsByPlatform.get(platform) ?? openLimits(platform)
  limitsByPlatform.set(platform, limits)
  return limits
}

/**
 * Counts a mail to an address that people of a workspace chose. Returns how many seconds it has to
 * wait, or 0.
 * Hosts write the text, but the platform is the sender. The limits keep them from filling a mailbox
 * or mailing the whole world. Until an account has proved its own address, people who have come to
 * it by themselves count, too: a script can make strangers "come".
 */
export function delayMail(
  platform: Platform,
  ownerId: string | null,
  email: string,
  { isNew = true, isListed = false, isSigner = false, isOwed = false }: MailKind = {},
): number {
  if (isShutOut(platform, ownerId) && !isOwed) return SHUT_SECONDS
  const limits = limitsOf(platform)
  const owner = platform.records.of(USERS).get(ownerId ?? '')
  const person = `${ownerId} ${normalizeEmail(email)}`
  const counts: [RateLimit, string][] = [[isSigner ? limits.toSigner : limits.toOneAddress, person]]
  const isProved = owner !== null && hasProvedAddress(owner)
  if (isProved && isNew) counts.push([isListed ? limits.listedOfProved : limits.ofProved, owner.id])
  const isOwedToKnown = isOwed && !isNew
  // Each person counts once a day.
  const isCounted = limits.toPersonOfUnproved.waitSeconds(person) > 0
  if (!isProved && !isOwedToKnown && !isCounted)
    counts.push([limits.ofUnproved, ownerId ?? ''], [limits.toPersonOfUnproved, person])
  const seconds = Math.max(...counts.map(([limit, key]) => limit.waitSeconds(key)))
  if (seconds === 0) for (const [limit, key] of counts) limit.count(key)
  return seconds
}

/**
 * Counts a mail about one subject, such as a seat at an event. Returns whether it may be sent. A
 * host can change that seat as often as they like.
 */
export const mayTellOf = (platform: Platform, subject: string): boolean =>
  limitsOf(platform).toOneAddress.allow(subject)

/**
 * Like `mayTellOf`, for a code that a signer waits for. Somebody may have a hundred contracts to
 * open, but a script could ask for codes without end.
 */
export const mayMailSigner = (platform: Platform, ownerId: string | null, email: string): boolean =>
  limitsOf(platform).toSigner.allow(`${ownerId} ${normalizeEmail(email)}`)

/**
 * Whether people who register by themselves may get a mail. With a script, anybody could register
 * the whole world to send it an event's text. So these mails count as invitations until the host
 * has proved their address.
 */
export function mayMailRegistrant(platform: Platform, ownerId: string | null, email: string): boolean {
  const owner = platform.records.of(USERS).get(ownerId ?? '')
  return !owner || hasProvedAddress(owner) || delayMail(platform, ownerId, email, { isListed: true }) === 0
}

/**
 * Whether the owner has proved their address. Only then can they send text messages, which cost
 * money and can go to any phone.
 */
export function isOwnerProved({ records }: Pick<Platform, 'records'>, ownerId: string | null): boolean {
  const owner = records.of(USERS).get(ownerId ?? '')
  return owner !== null && hasProvedAddress(owner)
}

export const mayText = (platform: Platform, ownerId: string | null, phone: string): boolean =>
  isOwnerProved(platform, ownerId) && mayTellOf(platform, `text ${phone}`)

/**
 * Counts a sign-in code that is texted to a phone before it is proved. Returns how many seconds it
 * has to wait, or 0. Accounts are free, so those without a proved address share a few texts per
 * network.
 */
export function delayCodeToNamedPhone(platform: Platform, userId: string, ip: string): number {
  if (isOwnerProved(platform, userId)) return 0
  const { codesFromNetwork } = limitsOf(platform)
  const seconds = codesFromNetwork.waitSeconds(networkOf(ip))
  if (seconds === 0) codesFromNetwork.count(networkOf(ip))
  return seconds
}

/** Whether an account has invited as many people today as it may before its address is proved. */
export const needsProofToInvite = (platform: Platform, owner: Stored<User>): boolean =>
  !hasProvedAddress(owner) && limitsOf(platform).ofUnproved.waitSeconds(owner.id) > 0

const CONFIRM_ADDRESS_FIRST = text(
  'That is all for today, unless you confirm your email address at the top of your workspace.',
)
const SHUT_OUT = text('The account of this workspace’s owner is disabled, so it sends no mails.')

/** Why a workspace may not mail somebody new, where that has another reason than haste. */
export function whyNoMail(platform: Platform, ownerId: string | null): string | null {
  const owner = platform.records.of(USERS).get(ownerId ?? '')
  if (isShutOut(platform, ownerId)) return SHUT_OUT
  return owner && needsProofToInvite(platform, owner) ? CONFIRM_ADDRESS_FIRST : null
}

/** Counts a mail like `delayMail`, but throws a refusal if it can't be sent yet. */
export function countInvitation(
  platform: Platform,
  ownerId: string | null,
  email: string,
  kind?: MailKind,
): void {
  const seconds = delayMail(platform, ownerId, email, kind)
  if (seconds === 0) return
  const sentence = whyNoMail(platform, ownerId) ?? 'Too many attempts. Please try again later.'
  throw tooManyTries(seconds, sentence, 'INVITE_RATE_LIMITED')
}

/**
 * Whether an account may get a mail. People can sign up with a stranger's address, and must not
 * fill that mailbox.
 */
export function mayMailAccount(platform: Platform, userId: string): boolean {
  const user = platform.records.of(USERS).need(userId)
  return hasProvedAddress(user) || delayMail(platform, userId, user.email, { isNew: false }) === 0
}
