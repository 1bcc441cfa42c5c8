import { text } from '@/lib/language/text'
import { placeOf } from '../../ground/effort'
import { tooManyTries } from '../../ground/refusal'
import { normalizeEmail } from '../../ground/http/fields'
import { TryLimit } from '../../ground/http/tryLimit'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { hasProvedAddress } from '../users/provedAddress'
import { type User, USERS } from '../users/users'

const HOUR_MS = 3_600_000
/** When to ask again for what is shut. */
const SHUT_SECONDS = 24 * 3_600

function openLimits({ clock, events }: Platform) {
  const limits = {
    toOneAddress: new TryLimit(clock.now, { allowed: 20, windowMs: HOUR_MS }),
    toSigner: new TryLimit(clock.now, { allowed: 200, windowMs: HOUR_MS }),
    ofUnproved: new TryLimit(clock.now, { allowed: 500, windowMs: 24 * HOUR_MS }),
    toPersonOfUnproved: new TryLimit(clock.now, { allowed: 1, windowMs: 24 * HOUR_MS }),
    ofProved: new TryLimit(clock.now, { allowed: 2_000, windowMs: 24 * HOUR_MS }),
    listedOfProved: new TryLimit(clock.now, { allowed: 20_000, windowMs: 24 * HOUR_MS }),
    codesFromPlace: new TryLimit(clock.now, { allowed: 30, windowMs: HOUR_MS }),
  }
  events.on('platform.reset', () => Object.values(limits).forEach((limit) => limit.clear()))
  return limits
}

/** Staff disable an account that does harm: nor do its colleagues, or a second account of its owner's, mail in its name. */
export const isShutOut = ({ records }: Pick<Platform, 'records'>, ownerId: string | null): boolean =>
  records.of(USERS).get(ownerId ?? '')?.staffBlock === 'disabled'

interface MailKind {
  /** False for somebody whom the workspace has invited or who has come to it: it counts for the address alone. */
  isNew?: boolean
  /** For somebody on a list of the host's, as an event's registrants or a campaign's team: such lists are long. */
  isListed?: boolean
  /** For somebody who is to sign: they may have a hundred contracts. */
  isSigner?: boolean
  /** News that somebody needs, whatever the workspace has done: their refund, or that an appointment is off. */
  isOwed?: boolean
}

const limitsByPlatform = new WeakMap<Platform, ReturnType<typeof openLimits>>()

function limitsOf(platform: Platform) {
  const limits = limitsByPlatform.get(platform) ?? openLimits(platform)
  limitsByPlatform.set(platform, limits)
  return limits
}

/**
 * Counts a mail that people of a workspace send to an address of their choice, and answers how many seconds it has to
 * wait; 0 when it may go. Its words are theirs, too, and the sender is the platform: nobody fills a mailbox with them, or
 * invites the whole world. Until an account has proved its own address, everybody to whom it writes within a day counts: with
 * a script, strangers can be made to "come" to it.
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
  const counts: [TryLimit, string][] = [[isSigner ? limits.toSigner : limits.toOneAddress, person]]
  if (owner && hasProvedAddress(owner)) {
    if (isNew) counts.push([isListed ? limits.listedOfProved : limits.ofProved, owner.id])
  } else if ((isNew || !isOwed) && limits.toPersonOfUnproved.waitSeconds(person) === 0)
    counts.push([limits.ofUnproved, ownerId ?? ''], [limits.toPersonOfUnproved, person])
  const seconds = Math.max(...counts.map(([limit, key]) => limit.waitSeconds(key)))
  if (seconds === 0) for (const [limit, key] of counts) limit.failed(key)
  return seconds
}

function countIn(limit: TryLimit, subject: string): boolean {
  if (limit.waitSeconds(subject) > 0) return false
  limit.failed(subject)
  return true
}

/** Counts a mail with news of one thing, such as a seat at an event, and answers whether it may go, however often a host changes that. */
export const mayTellOf = (platform: Platform, subject: string): boolean =>
  countIn(limitsOf(platform).toOneAddress, subject)

/**
 * The same for a code that a signer waits for. They may have a hundred contracts to open, but a script could ask for codes
 * without end.
 */
export const mayMailSigner = (platform: Platform, ownerId: string | null, email: string): boolean =>
  countIn(limitsOf(platform).toSigner, `${ownerId} ${normalizeEmail(email)}`)

/**
 * Whether those may be mailed who register by themselves: with a script, anybody could send an event's words to the whole
 * world. That counts as inviting them, until the host has proved an address.
 */
export function mayMailRegistrant(platform: Platform, ownerId: string | null, email: string): boolean {
  const owner = platform.records.of(USERS).get(ownerId ?? '')
  return !owner || hasProvedAddress(owner) || delayMail(platform, ownerId, email, { isListed: true }) === 0
}

/** Text messages cost money, and any phone can be named: nobody sends them who has not even proved their own address. */
export function isOwnerProved({ records }: Pick<Platform, 'records'>, ownerId: string | null): boolean {
  const owner = records.of(USERS).get(ownerId ?? '')
  return owner !== null && hasProvedAddress(owner)
}

export const mayText = (platform: Platform, ownerId: string | null, phone: string): boolean =>
  isOwnerProved(platform, ownerId) && mayTellOf(platform, `text ${phone}`)

/**
 * Counts a sign-in code that is texted to a phone which somebody has only named, and answers how many seconds it has to
 * wait; 0 when it may go. Accounts cost nothing: before their address is proved, all of one place share a few texts.
 */
export function delayCodeToNamedPhone(platform: Platform, userId: string, ip: string): number {
  if (isOwnerProved(platform, userId)) return 0
  const { codesFromPlace } = limitsOf(platform)
  const seconds = codesFromPlace.waitSeconds(placeOf(ip))
  if (seconds === 0) codesFromPlace.failed(placeOf(ip))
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

/** Counts a mail like `delayMail` for whoever waits for an answer: refuses one that may not go yet. */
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

/** Whether an account may be mailed: whoever signs up with a stranger's address must not fill that mailbox. */
export function mayMailAccount(platform: Platform, userId: string): boolean {
  const user = platform.records.of(USERS).need(userId)
  return hasProvedAddress(user) || delayMail(platform, userId, user.email, { isNew: false }) === 0
}
