import { isRecord, textOf } from '@protocol/fields'

interface ChallengeCore {
  /** Prove a factor, or set one up. */
  readonly mode: 'challenge' | 'enroll'
  /** The server's name for this sign-in; every later call sends it back. */
  readonly challenge: string
}

type MfaMethod = 'sms' | 'totp'

export interface AuthenticatorChallenge extends ChallengeCore {
  readonly method: 'totp'
  /** When enrolling: the secret for the authenticator app, and the address its QR code holds. */
  readonly setupKey: string
  readonly setupUri: string
  readonly methods: readonly MfaMethod[]
  readonly email: string
  readonly phoneLast4: string
}

interface TextMessageChallenge extends ChallengeCore {
  readonly method?: undefined
  readonly maskedPhone: string
  /** Time before which no other text may be asked for; 0 when unknown. */
  readonly resendAfter: number
}

export type MfaChallenge = AuthenticatorChallenge | TextMessageChallenge

/** A challenge on a page: each one that arrives has its own `id`, so that its step starts afresh. */
export type ShownChallenge = MfaChallenge & { readonly id: number }

export type MfaState =
  | { readonly kind: 'none' }
  /** The answer asks for a second factor in a way that nobody can act on. Never sign in from it. */
  | { readonly kind: 'unusable' }
  | { readonly kind: 'challenge'; readonly challenge: MfaChallenge }

const LONGEST_CHALLENGE = 200
const LONGEST_SETUP_URI = 600
const LONGEST_EMAIL = 254
const LONGEST_MASKED_PHONE = 32
const SETUP_KEY = /^[A-Z2-7]{32}$/

/** A number that the server may also send as text; 0 unless it is a positive time. */
export function positiveNumber(value: unknown): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) && number > 0 ? number : 0
}

function readAuthenticator(block: Record<string, unknown>, core: ChallengeCore): MfaChallenge | null {
  const setupKey = textOf(block.setupKey)
  const setupUri = textOf(block.setupUri)
  const canSetUp =
    SETUP_KEY.test(setupKey) && setupUri.startsWith('otpauth://totp/') && setupUri.length <= LONGEST_SETUP_URI
  if (core.mode === 'enroll' && !canSetUp) return null
  const offered: unknown[] = Array.isArray(block.methods) ? block.methods : []
  const methods = offered.filter((method): method is MfaMethod => method === 'sms' || method === 'totp')
  const email = textOf(block.email)
  const phoneLast4 = textOf(block.phoneLast4)
  return {
    ...core,
    method: 'totp',
    setupKey,
    setupUri,
    methods: methods.length > 0 ? methods : ['totp'],
    email: email.length <= LONGEST_EMAIL ? email : '',
    phoneLast4: /^\d{4}$/.test(phoneLast4) ? phoneLast4 : '',
  }
}

function readTextMessage(block: Record<string, unknown>, core: ChallengeCore): MfaChallenge | null {
  const maskedPhone = textOf(block.maskedPhone).trim()
  if (maskedPhone.length > LONGEST_MASKED_PHONE) return null
  if (core.mode === 'challenge' && !maskedPhone) return null
  return {
    ...core,
    maskedPhone: core.mode === 'challenge' ? maskedPhone : '',
    resendAfter: positiveNumber(block.resendAfter),
  }
}

function readChallenge(answer: Record<string, unknown>, block: Record<string, unknown>): MfaChallenge | null {
  if (block.required !== true || answer.success !== true) return null
  // An answer never both signs in and challenges.
  if (answer.token || answer.user || answer.userData) return null
  const { mode, challenge } = block
  if (mode !== 'challenge' && mode !== 'enroll') return null
  if (typeof challenge !== 'string' || !challenge || challenge.length > LONGEST_CHALLENGE) return null
  const read = block.method === 'totp' ? readAuthenticator : readTextMessage
  return read(block, { mode, challenge })
}

/** What an answer says about a second factor. */
export function parseMfaState(answer: unknown): MfaState {
  const block = isRecord(answer) ? answer.mfa : undefined
  if (!isRecord(answer) || !isRecord(block) || !Object.hasOwn(block, 'required')) return { kind: 'none' }
  const challenge = readChallenge(answer, block)
  return challenge ? { kind: 'challenge', challenge } : { kind: 'unusable' }
}

/** Whether the raw text of an answer names a challenge, even where the rest of it could not be read. */
export const hasRawChallengeField = (rawAnswer: string): boolean => /"challenge"\s*:/.test(rawAnswer)
