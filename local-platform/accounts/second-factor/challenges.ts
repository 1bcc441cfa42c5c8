import { MINUTE_MS } from '@protocol/durations'
import { digestOf, newSecret } from '../../ground/oneTimeSecrets'
import { badRequest } from '../../ground/refusal'
import { within } from '../../ground/storage/conditions'
import { type Stored, recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Entry } from '../users/answerSignIn'
import type { User } from '../users/users'
import { CHANGES } from './factorChanges'
import { type Factors, encryptAppKey } from './factors'
import { lastFour, maskPhone } from './phoneNumbers'
import { newSetupKey, setupUri } from './totp'

export type FactorMethod = 'sms' | 'totp'

/** A sign-in that waits for its second factor. */
export interface Challenge {
  userId: string
  secretDigest: string
  mode: 'challenge' | 'enroll'
  entry: Entry
  /** The phone that the last text went to. */
  phone: string | null
  /** The texted code, encrypted. It stays the same until the challenge is over, so a text that comes late still counts. */
  code: string | null
  /** When another text to the same phone may be asked for, in milliseconds. */
  resendAfter: number
  /** The key for a new authenticator app, encrypted. */
  appKey: string | null
  /** The recovery that this sign-in finishes, after a lost phone. */
  recoveryId?: string
  expiresAt: string
}

const CHALLENGES = recordKind<Challenge>('mfa-challenge', [
  'secretDigest',
  'userId',
  'recoveryId',
  'expiresAt',
])

const LIFE_MS = 15 * MINUTE_MS
/** Long enough to install an app first. */
const ENROLLMENT_LIFE_MS = 30 * MINUTE_MS

export const challengesIn = ({ records }: Pick<Platform, 'records'>) => records.of(CHALLENGES)

type Opening = Pick<Challenge, 'mode' | 'entry'> & Partial<Pick<Challenge, 'appKey' | 'recoveryId'>>

function open(platform: Platform, user: Stored<User>, opening: Opening): string {
  const { clock } = platform
  const secret = newSecret()
  forgetOld(platform)
  challengesIn(platform).create({
    ownerId: user.id,
    userId: user.id,
    secretDigest: digestOf(secret),
    phone: null,
    code: null,
    resendAfter: 0,
    appKey: null,
    expiresAt: clock.isoIn(opening.mode === 'enroll' ? ENROLLMENT_LIFE_MS : LIFE_MS),
    ...opening,
  })
  return secret
}

function forgetOld(platform: Platform) {
  challengesIn(platform).removeWhere({ expiresAt: within({ before: platform.clock.isoNow() }) })
}

/**
 * Cancels unfinished sign-ins and changes of second factors. They began with a password, phone or
 * app that no longer counts.
 */
export function closeChallenges(platform: Platform, match: Partial<Challenge>) {
  challengesIn(platform).removeWhere(match)
  if (match.userId) platform.records.of(CHANGES).removeWhere({ ownerId: match.userId })
}

/** Asks for the code of the authenticator app. People without one get a text to their phone. */
export function askForFactor(platform: Platform, user: Stored<User>, factors: Factors, entry: Entry) {
  const challenge = open(platform, user, { mode: 'challenge', entry })
  const { phone, appKey } = factors
  if (!appKey) return blockOf({ mode: 'challenge', challenge, maskedPhone: maskPhone(phone ?? '') })
  return blockOf({
    mode: 'challenge',
    challenge,
    method: 'totp',
    methods: phone ? ['sms', 'totp'] : ['totp'],
    email: user.email,
    phoneLast4: phone ? lastFour(phone) : '',
  })
}

/** Lets a person choose between texts and an app, and set up what they choose. */
export function askToEnroll(platform: Platform, user: Stored<User>, entry: Entry) {
  const setupKey = newSetupKey()
  const challenge = open(platform, user, { mode: 'enroll', entry, appKey: encryptAppKey(platform, setupKey) })
  return blockOf({
    mode: 'enroll',
    challenge,
    method: 'totp',
    methods: ['sms', 'totp'],
    email: user.email,
    phoneLast4: '',
    setupKey,
    setupUri: setupUri(setupKey, user.email),
  })
}

/**
 * Asks for a new phone only, without offering an app: in a running session, and when a phone was
 * lost.
 */
export function askForPhone(platform: Platform, user: Stored<User>, entry: Entry, recoveryId?: string) {
  const challenge = open(platform, user, { mode: 'enroll', entry, recoveryId })
  return blockOf({ mode: 'enroll', challenge, maskedPhone: '' })
}

const blockOf = (block: Record<string, unknown>) => ({ success: true, mfa: { required: true, ...block } })

const challengeExpired = () =>
  badRequest('Your verification expired. Please sign in again.', { code: 'MFA_CHALLENGE_EXPIRED' })

/** The running challenge of a secret that a page brings back. */
export function needChallenge(platform: Platform, secret: string): Stored<Challenge> {
  const challenge = challengesIn(platform).find({ secretDigest: digestOf(secret) })
  if (!challenge || Date.parse(challenge.expiresAt) <= platform.clock.now()) throw challengeExpired()
  return challenge
}
