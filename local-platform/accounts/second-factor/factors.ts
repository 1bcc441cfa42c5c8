import { USERS } from '../users/users'
import type { Platform } from '../../platform'
import { recordKind } from '../../ground/storage/records'

/** What somebody proves besides the password; a person has one such record, with one way or both. */
export interface Factors {
  userId: string
  phone: string | null
  /** Of the authenticator app, hidden. */
  appKey: string | null
  /** The time step of the last accepted app code: it counts only once. */
  lastAppStep: number
}

export const FACTORS = recordKind<Factors>('second-factor', ['userId'])

const APP_KEY = 'authenticator-key'

export function factorsOf({ records }: Pick<Platform, 'records'>, userId: string) {
  const factors = records.of(FACTORS).find({ userId })
  return factors && (factors.phone || factors.appKey) ? factors : null
}

/** Adds a way, or replaces it. From then on it is asked for, and nobody has to enrol any more. */
export function saveFactor(platform: Platform, userId: string, change: Partial<Omit<Factors, 'userId'>>) {
  const { records } = platform
  const all = records.of(FACTORS)
  records.together(() => {
    const before = all.find({ userId })
    if (before) all.update(before.id, change)
    else all.create({ ownerId: userId, userId, phone: null, appKey: null, lastAppStep: -1, ...change })
    records.of(USERS).update(userId, { secondFactorDueAt: undefined })
  })
}

export const hideAppKey = ({ seals }: Pick<Platform, 'seals'>, setupKey: string) =>
  seals.hide(APP_KEY, setupKey)
export const revealAppKey = ({ seals }: Pick<Platform, 'seals'>, hidden: string) =>
  seals.reveal(APP_KEY, hidden)
