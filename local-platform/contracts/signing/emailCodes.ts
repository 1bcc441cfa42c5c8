import { randomBytes } from 'node:crypto'
import { digestOf, newSixDigits } from '../../ground/oneTimeSecrets'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { mailAsSender } from '../copies/copyMails'
import { refusal, refuseUnless } from '../refusals'
import type { SignerLink } from './signerLinks'

const CODE_LIFE_SECONDS = 600
const RESEND_AFTER_SECONDS = 60
const MOST_WRONG_TRIES = 5
const LOCKED_FOR_MS = 15 * 60_000
const SESSION_LIFE_MS = 2 * 3_600_000
/** A signer may have the link open on a few devices. */
const MOST_SESSIONS = 5

/** What stands between one link and its copy. Codes and sessions are kept only as fingerprints. */
interface LinkGuard {
  link: string
  code: string | null
  codeSentAt: number
  /** Counted over all codes: asking for a new one buys no further tries. */
  wrongTries: number
  lockedUntil: number
  sessions: { digest: string; expiresAt: number }[]
}

const GUARDS = recordKind<LinkGuard>('contract-link-guard', ['link'])

const nameOf = ({ copy, party }: SignerLink) => `${copy.id} ${party.roleId} ${copy.linkGeneration}`

const fingerprintOf = ({ seals }: Platform, link: SignerLink, code: string) =>
  seals.fingerprint('contract-signer-code', `${nameOf(link)} ${code}`)

function needUnlockedGuard({ records, clock }: Platform, link: SignerLink) {
  const fresh = { link: nameOf(link), code: null, codeSentAt: 0, wrongTries: 0, lockedUntil: 0, sessions: [] }
  const guards = records.of(GUARDS)
  const guard = guards.find({ link: fresh.link }) ?? guards.create({ ...fresh, ownerId: link.copy.ownerId })
  refuseUnless(guard.lockedUntil <= clock.now(), 'code_locked')
  return guard
}

/** "g•••@example.com": enough to know which mailbox to open. */
export const maskAddress = (email: string | null) => email?.replace(/^(.)[^@]*/u, '$1•••') ?? ''

export function sendCode(platform: Platform, link: SignerLink) {
  const { copy, party } = link
  const now = platform.clock.now()
  refuseUnless(party.email, 'recipient_email_required')
  const guard = needUnlockedGuard(platform, link)
  refuseUnless(now - guard.codeSentAt >= RESEND_AFTER_SECONDS * 1000, 'code_rate_limited')
  const code = newSixDigits()
  platform.records.of(GUARDS).update(guard.id, { code: fingerprintOf(platform, link, code), codeSentAt: now })
  mailAsSender(platform, copy, {
    to: party.email,
    subject: `Your code to open ${copy.title}`,
    heading: code,
    lines: [`Enter ${code} on the signing page. The code works for ${CODE_LIFE_SECONDS / 60} minutes.`],
    smallPrint:
      'If you did not ask for it, somebody else has your link. Tell the sender, and share this code with nobody.',
  })
  const to = maskAddress(party.email)
  return { sent: true, to, expiresInSeconds: CODE_LIFE_SECONDS, resendAfterSeconds: RESEND_AFTER_SECONDS }
}

/** Exchanges the code for a session. The code stays good for its time, so that a lost answer can be asked for again. */
export function verifyCode(platform: Platform, link: SignerLink, code: string) {
  const guards = platform.records.of(GUARDS)
  const now = platform.clock.now()
  const guard = needUnlockedGuard(platform, link)
  refuseUnless(guard.code && now - guard.codeSentAt < CODE_LIFE_SECONDS * 1000, 'code_expired')
  if (guard.code !== fingerprintOf(platform, link, code)) {
    const wrongTries = guard.wrongTries + 1
    const isLocked = wrongTries >= MOST_WRONG_TRIES
    guards.update(
      guard.id,
      isLocked ? { wrongTries: 0, code: null, lockedUntil: now + LOCKED_FOR_MS } : { wrongTries },
    )
    throw refusal(isLocked ? 'code_locked' : 'code_invalid')
  }
  const session = randomBytes(32).toString('hex')
  const expiresAt = now + SESSION_LIFE_MS
  const sessions = [...guard.sessions, { digest: digestOf(session), expiresAt }].slice(-MOST_SESSIONS)
  guards.update(guard.id, { wrongTries: 0, sessions })
  return { session, expiresAt: new Date(expiresAt).toISOString() }
}

export function hasSession({ records, clock }: Platform, link: SignerLink, session: string): boolean {
  const sessions = records.of(GUARDS).find({ link: nameOf(link) })?.sessions ?? []
  return sessions.some(({ digest, expiresAt }) => digest === digestOf(session) && expiresAt > clock.now())
}
