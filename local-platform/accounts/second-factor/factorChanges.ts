import { recordKind } from '../../ground/storage/records'

export const ACTIONS = ['set_sms', 'set_totp', 'remove_sms', 'remove_totp'] as const

/** A change of somebody's second factor that is under way. It belongs to the sign-in that began it. */
export interface FactorChange {
  userId: string
  signInId: string
  secretDigest: string
  action: (typeof ACTIONS)[number]
  stage: 'verify' | 'setup_sms' | 'setup_totp'
  /**
   * The change began with only the password. If another factor is set up meanwhile, it ends,
   * because that one must be proved first.
   */
  isFirst?: true
  /** The last text: where it went, and its code, encrypted. */
  text?: { phone: string; code: string }
  /** The key for the new app, encrypted. */
  appKey?: string
  expiresAt: number
}

export const CHANGES = recordKind<FactorChange>('mfa-change', ['secretDigest'])
