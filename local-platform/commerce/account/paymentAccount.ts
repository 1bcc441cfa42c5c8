import { deletionOf } from '../../accounts/deletion/deletionRecord'
import type { Caller } from '../../accounts/users/callers'
import { USERS } from '../../accounts/users/users'
import { badRequest, forbidden, Refusal } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'

/** The Stripe account into which a workspace is paid. */
export interface PaymentAccount {
  status: 'pending' | 'connected'
  /** An account that its owner already had, not one that was made for the workspace. */
  isViaOAuth: boolean
  /** Who has connected it. Earlier versions did not keep it. */
  connectedBy?: string
}

export const PAYMENT_ACCOUNTS = recordKind<PaymentAccount>('payment-account', ['status'])

export const findPaymentAccount = ({ records }: Platform, ownerId: string): Stored<PaymentAccount> | null =>
  records.of(PAYMENT_ACCOUNTS).find({ ownerId })

/** The id of a seller's connected account at Stripe; null while there is none. */
export function findStripeAccount(platform: Platform, ownerId: string | null): string | null {
  const account = findPaymentAccount(platform, ownerId ?? '')
  return account?.status === 'connected' ? `acct_${account.id}` : null
}

export const takesCards = (platform: Platform, ownerId: string): boolean =>
  findStripeAccount(platform, ownerId) !== null

/** Like `findStripeAccount`, but throws a refusal if there is none. */
export function needPaymentAccount(platform: Platform, ownerId: string): string {
  const account = findStripeAccount(platform, ownerId)
  if (account) return account
  const code = 'STRIPE_NOT_CONNECTED'
  throw badRequest('Stripe is not connected. Connect a Stripe account first.', { code })
}

/**
 * Whether an account can still sell. While it is deleted, its orders are, too, so nobody would
 * deliver what was paid for.
 */
export function maySell({ records }: Platform, ownerId: string | null): boolean {
  const seller = records.of(USERS).get(ownerId ?? '')
  return seller !== null && seller.staffBlock !== 'disabled' && deletionOf({ records }, seller.id) === null
}

/** Whether somebody manages what the workspace sells: its owner, and admins of all rooms. */
export const managesSelling = ({ role, member }: Pick<Caller, 'role' | 'member'>): boolean =>
  role === 'owner' || (role === 'admin' && member?.allRooms === true)

/** A refusal that pages show in their own words. The rest of the record can still be changed. */
export const forSellers = (message: string) => new Refusal(403, message, { code: 'FOR_SELLERS' })

export function needSeller(caller: Caller): Caller {
  if (!managesSelling(caller)) throw forbidden('Your workspace role may not do this.')
  return caller
}
