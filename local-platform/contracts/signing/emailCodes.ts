import { randomBytes } from 'node:crypto'
import type { SignerIntro } from '@protocol/contracts/records'
import { DAY_MS } from '@protocol/durations'
import { mayMailSigner } from '../../accounts/invites/mailLimits'
import { normalizeEmail } from '../../ground/http/fields'
import { digestOf, newSixDigits } from '../../ground/oneTimeSecrets'
import { within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { hasSigned } from '../copies/copyLife'
import { mailAsSender } from '../copies/copyMails'
import type { StoredCopy } from '../copies/copyRecord'
import { refusal, refuseUnless } from '../refusals'
import type { SignerLink } from './signerLinks'

const CODE_LIFE_SECONDS = 600
const RESEND_AFTER_SECONDS = 60
/** How long a used code can be repeated, in case its answer was lost. After that, a new one can be sent. */
const REPEATED_FOR_MS = RESEND_AFTER_SECONDS * 1000
const MAX_WRONG_TRIES = 5
const LOCKED_FOR_MS = 15 * 60_000
/** For all signers of an account together; a few of them who mistype don't come near it. */
const MAX_WRONG_TRIES_PER_DAY = 1000
const SESSION_LIFE_MS = 2 * 3_600_000
/** A signer may have the link open on a few devices. */
const MAX_SESSIONS = 5

/** What stands between one link and its copy. Codes and sessions are kept only as fingerprints. */
interface LinkGuard {
  link: string
  code: string | null
  codeSentAt: number
  /** Missing until the code has opened the contract. */
  codeUsedAt?: number
  sessions: { digest: string; expiresAt: number }[]
}

const GUARDS = recordKind<LinkGuard>('contract-link-guard', ['link'])

/** A wrong code that was tried for a mailbox. */
const WRONG_TRIES = recordKind<{ mailbox: string }>('contract-wrong-code', [
  ['ownerId', 'mailbox'],
  'createdAt',
])

/**
 * The key of a link's guard. Somebody who has signed keeps their link and its sessions when the
 * others get new ones.
 */
function nameOf({ copy, party: { roleId } }: Pick<SignerLink, 'copy' | 'party'>): string {
  const signature = copy.signatures.find((one) => one.roleId === roleId)
  return `${copy.id} ${roleId} ${signature?.linkGeneration ?? copy.linkGeneration}`
}

const fingerprintOf = ({ seals }: Platform, link: SignerLink, code: string) =>
  seals.fingerprint('contract-signer-code', `${nameOf(link)} ${code}`)

/** Whose mailbox the codes go to, also when it is written with a tag ("ada+1@example.com"). */
const mailboxOf = ({ copy: { ownerId }, party }: SignerLink) => ({
  ownerId,
  mailbox: normalizeEmail(party.email ?? '').replace(/\+[^@]*/, ''),
})

/**
 * Wrong tries are counted by mailbox. A new code, link or contract, which the host can make, gives
 * no further ones.
 */
function isLocked({ records, clock }: Platform, link: SignerLink): boolean {
  const inLast = (ms: number) => ({
    createdAt: within({ from: clock.isoIn(-ms) }),
  })
  const tries = records.of(WRONG_TRIES)
  return (
    tries.count({ ...mailboxOf(link), ...inLast(LOCKED_FOR_MS) }) >= MAX_WRONG_TRIES ||
    tries.count({ ownerId: link.copy.ownerId, ...inLast(DAY_MS) }) >= MAX_WRONG_TRIES_PER_DAY
  )
}

function needUnlockedGuard(platform: Platform, link: SignerLink) {
  refuseUnless(!isLocked(platform, link), 'code_locked')
  const fresh = { link: nameOf(link), code: null, codeSentAt: 0, sessions: [] }
  const guards = platform.records.of(GUARDS)
  return guards.find({ link: fresh.link }) ?? guards.create({ ...fresh, ownerId: link.copy.ownerId })
}

const codeEndsAt = ({ codeSentAt, codeUsedAt = Infinity }: LinkGuard) =>
  Math.min(codeSentAt + CODE_LIFE_SECONDS * 1000, codeUsedAt + REPEATED_FOR_MS)

const isCodeOpen = (guard: LinkGuard, now: number) => guard.code !== null && now < codeEndsAt(guard)

/** "g•••@example.com": enough to know which mailbox to open. */
export const maskAddress = (email: string | null) => email?.replace(/^(.)[^@]*/u, '$1•••') ?? ''

export function sendCode(platform: Platform, link: SignerLink) {
  const { copy, party } = link
  const now = platform.clock.now()
  refuseUnless(party.email, 'recipient_email_required')
  const guard = needUnlockedGuard(platform, link)
  refuseUnless(now - guard.codeSentAt >= RESEND_AFTER_SECONDS * 1000, 'code_rate_limited')
  refuseUnless(mayMailSigner(platform, copy.ownerId, party.email), 'code_rate_limited')
  const code = newSixDigits()
  platform.records.of(GUARDS).update(guard.id, {
    code: fingerprintOf(platform, link, code),
    codeSentAt: now,
    codeUsedAt: undefined,
  })
  mailAsSender(platform, copy, {
    to: party.email,
    subject: `Your code to open ${copy.title}`,
    heading: code,
    lines: [`Enter ${code} on the signing page. The code works once, for ${CODE_LIFE_SECONDS / 60} minutes.`],
    smallPrint:
      'If you did not ask for it, somebody else has your link. Tell the sender, and share this code with nobody.',
  })
  const to = maskAddress(party.email)
  return { sent: true, to, expiresInSeconds: CODE_LIFE_SECONDS, resendAfterSeconds: RESEND_AFTER_SECONDS }
}

/**
 * How long the mailed code still works. Many phones close the page while the signer reads the mail,
 * and then open the link again.
 */
export function sentCodeOf(platform: Platform, link: SignerLink): SignerIntro['sentCode'] {
  const guard = platform.records.of(GUARDS).find({ link: nameOf(link) })
  const now = platform.clock.now()
  if (!guard || !isCodeOpen(guard, now) || isLocked(platform, link)) return undefined
  const sentAgo = Math.floor((now - guard.codeSentAt) / 1000)
  return {
    expiresInSeconds: Math.ceil((codeEndsAt(guard) - now) / 1000),
    resendAfterSeconds: Math.max(0, RESEND_AFTER_SECONDS - sentAgo),
  }
}

/** Exchanges the code for a session. */
export function verifyCode(platform: Platform, link: SignerLink, code: string) {
  const guards = platform.records.of(GUARDS)
  const tries = platform.records.of(WRONG_TRIES)
  const now = platform.clock.now()
  const guard = needUnlockedGuard(platform, link)
  refuseUnless(isCodeOpen(guard, now), 'code_expired')
  if (guard.code !== fingerprintOf(platform, link, code)) {
    tries.removeWhere({ createdAt: within({ before: new Date(now - DAY_MS).toISOString() }) })
    tries.create(mailboxOf(link))
    throw refusal(isLocked(platform, link) ? 'code_locked' : 'code_invalid')
  }
  const session = randomBytes(32).toString('hex')
  const expiresAt = now + SESSION_LIFE_MS
  const sessions = [...guard.sessions, { digest: digestOf(session), expiresAt }].slice(-MAX_SESSIONS)
  guards.update(guard.id, { sessions, codeUsedAt: guard.codeUsedAt ?? now })
  tries.removeWhere(mailboxOf(link))
  return { session, expiresAt: new Date(expiresAt).toISOString() }
}

export function hasSession({ records, clock }: Platform, link: SignerLink, session: string): boolean {
  const sessions = records.of(GUARDS).find({ link: nameOf(link) })?.sessions ?? []
  return sessions.some(({ digest, expiresAt }) => digest === digestOf(session) && expiresAt > clock.now())
}

/**
 * Keeps the sessions of unsigned parties when their links are renewed, as with a reminder to all of
 * them. One may be signing in that moment, and has proved the address to which the new link goes.
 */
export function keepSessions({ records }: Platform, before: StoredCopy, after: StoredCopy) {
  const guards = records.of(GUARDS)
  for (const [index, party] of after.parties.entries()) {
    const guard = guards.find({ link: nameOf({ copy: before, party }) })
    if (!guard || hasSigned(after, party.roleId) || before.parties[index]?.email !== party.email) continue
    const { ownerId, sessions } = guard
    guards.create({ ownerId, link: nameOf({ copy: after, party }), code: null, codeSentAt: 0, sessions })
  }
}
