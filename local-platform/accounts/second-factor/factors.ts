import { networkOf } from '../../ground/effort'
import { within } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { sendSecurityNotice } from '../users/securityNotices'
import { SIGN_INS } from '../users/signIns'
import { type User, USERS } from '../users/users'
import { lastFour } from './phoneNumbers'

/** A person's second factors: a phone, an authenticator app, or both. */
export interface Factors {
  userId: string
  phone: string | null
  /** The key of the authenticator app, encrypted. */
  appKey: string | null
  /** The time step of the last accepted app code: it counts only once. */
  lastAppStep: number
  /** When a phone or an app was last changed. Missing until then. */
  changedAt?: string
}

export const FACTORS = recordKind<Factors>('second-factor', ['userId'])

const APP_KEY = 'authenticator-key'

export function factorsOf({ records }: Pick<Platform, 'records'>, userId: string) {
  const factors = records.of(FACTORS).find({ userId })
  return factors && (factors.phone || factors.appKey) ? factors : null
}

const RECENT = { descending: true, limit: 100 }

/** Whether somebody has signed in from this network since they set up a second factor. */
export function hasPassedFrom({ records }: Pick<Platform, 'records'>, userId: string, ip: string): boolean {
  const since = records.of(FACTORS).find({ userId })?.createdAt
  const signIns = since
    ? records.of(SIGN_INS).list({ userId, createdAt: within({ from: since }) }, RECENT)
    : []
  return signIns.some((signIn) => networkOf(signIn.ip) === networkOf(ip))
}

/** Long enough for people who read Friday evening's mail on Monday. */
const NEW_FOR_MS = 3 * 24 * 3_600_000

/**
 * Whether a second factor was set up or replaced recently. A thief may have done this to keep the
 * owner out: the first factor only needs the password, and fake sign-in pages also collect codes.
 * Always false for staff. Their colleagues remove such factors.
 */
export function hasNewFactor(
  { clock, records }: Pick<Platform, 'clock' | 'records'>,
  { id: userId, adminRole }: Stored<User>,
): boolean {
  const factors = records.of(FACTORS).find({ userId })
  const changedAt = factors?.changedAt ?? factors?.createdAt
  return !adminRole && changedAt !== undefined && Date.parse(changedAt) >= clock.now() - NEW_FOR_MS
}

const NOTHING_YET = { phone: null, appKey: null, lastAppStep: -1 }

/**
 * Changes somebody's second factors and tells them by mail. From then on sign-ins ask for one, and
 * the deadline to set one up is gone.
 */
export function saveFactor(platform: Platform, userId: string, change: Partial<Omit<Factors, 'userId'>>) {
  const { clock, records } = platform
  const [all, users] = [records.of(FACTORS), records.of(USERS)]
  records.transaction(() => {
    const before = all.find({ userId })
    const { phone, appKey, lastAppStep } = { ...NOTHING_YET, ...before, ...change }
    const lines = [
      ...(phone === (before?.phone ?? null) ? [] : [describePhone(phone)]),
      ...(appKey === (before?.appKey ?? null) ? [] : [describeApp(appKey)]),
    ]
    const changedAt = lines.length > 0 ? clock.isoNow() : before?.changedAt
    if (before) all.update(before.id, { phone, appKey, lastAppStep, changedAt })
    else all.create({ ownerId: userId, userId, phone, appKey, lastAppStep })
    const user = users.update(userId, { secondFactorDueAt: undefined })
    if (lines.length > 0)
      sendSecurityNotice(platform, user, { subject: 'Your sign-in codes have changed', lines })
  })
}

const describePhone = (phone: string | null) =>
  phone
    ? `Sign-in codes now go to the phone ending in ${lastFour(phone)}.`
    : 'Sign-in codes no longer come by text message.'
const describeApp = (appKey: string | null) =>
  appKey
    ? 'A new authenticator app now gives your sign-in codes.'
    : 'Your authenticator app no longer gives sign-in codes.'

export const encryptAppKey = ({ seals }: Pick<Platform, 'seals'>, setupKey: string) =>
  seals.encrypt(APP_KEY, setupKey)
export const decryptAppKey = ({ seals }: Pick<Platform, 'seals'>, hidden: string) =>
  seals.decrypt(APP_KEY, hidden)
