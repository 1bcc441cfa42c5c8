import type { AccountDeletionStatus } from './accountDeletion'

/** The signed-in user as the API answers it; every key can also be read in the other naming style. */
export interface User {
  readonly id?: string
  readonly _id?: string
  readonly email?: string
  readonly name?: string
  readonly full_name?: string
  readonly username?: string
  readonly phone?: string
  readonly companyName?: string
  readonly role?: string
  readonly isAdmin?: boolean
  /** Staff role: "super_admin" or "viewer". */
  readonly adminRole?: string
  readonly account_id?: string
  readonly accountId?: string
  readonly teamMemberId?: string
  readonly locale?: string
  readonly timezone?: string
  readonly avatar_url?: string
  readonly logo?: string
  /** Until this moment, in milliseconds, a missing second factor is tolerated. */
  readonly mfaGraceUntil?: number
  /** What waits until this user has shown that the email address is theirs. */
  readonly awaitsProof?:
    | 'invitation'
    | 'contract'
    | 'guests'
    | 'follow-up'
    | 'second-factor'
    | 'share-link'
    | null
  /** Whether a code to prove it is in their mail. */
  readonly hasAddressCode?: boolean
  readonly deletionPending?: boolean
  readonly deletionStatus?: AccountDeletionStatus
  readonly contractSignaturesEnabled?: boolean
  readonly installed_overlay_packs?: readonly string[]
  readonly purchased_overlay_packs?: readonly string[]
  readonly studioSettings?: Readonly<Record<string, unknown>>
  readonly onboarding_completed?: boolean
  readonly [field: string]: unknown
}

/** The user's id as text; empty when there is no user or the record has none. */
export function getUserId(user: User | null | undefined): string {
  return String(user?.id || user?._id || '')
}
