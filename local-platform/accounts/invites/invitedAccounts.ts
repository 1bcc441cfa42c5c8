import { shareLinksIn } from '../../events/campaigns/campaignRecords'
import { WEBINAR_ROLES } from '../../events/schedule/storeSession'
import { listHolding } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { acceptOffer, CLIENT_MEMBERS } from '../../workspace/members/clientMembers'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { createAccount } from '../users/newAccounts'
import { type User, TEAM_MEMBERS } from '../users/users'

const findPlace = ({ records }: Pick<Platform, 'records'>, email: string) =>
  records.of(TEAM_MEMBERS).find({ email, status: 'pending' })

/** Whether somebody with this address was given a part in a room or an event. Only an account can take it. */
export const hasPartToTake = ({ records }: Pick<Platform, 'records'>, email: string): boolean =>
  (records.of(WEBINAR_ROLES).find({ email }) ??
    records.of(ROOMS).find({ coHostInvites: listHolding(email) })) !== null

/** Whether somebody with this address has a campaign's share link. Only an account is rewarded for its guests. */
export const holdsShareLink = ({ records }: Pick<Platform, 'records'>, email: string): boolean =>
  shareLinksIn({ records }).find({ holderEmail: email, status: 'active' }) !== null

/**
 * If people can't sign up by themselves, a part in a room or event and a share link count as invitations, like a place
 * in a team.
 */
export const isInvited = (platform: Platform, email: string) =>
  findPlace(platform, email) !== null ||
  (platform.settings.STUDIO_SIGNUP_DISABLED === '1' &&
    (hasPartToTake(platform, email) || holdsShareLink(platform, email)))

/**
 * While sign-up is closed, invited people still get an account: they set its password with a reset mail, which also
 * proves that the address is theirs, and agree to the terms when they accept.
 */
const createInvitedAccount = (platform: Platform, email: string): Stored<User> =>
  createAccount(platform, {
    email,
    name: findPlace(platform, email)?.name || (email.split('@', 1)[0] ?? email),
    passwordHash: null,
    ownsWorkspace: false,
    acceptedTermsAt: null,
  })

/**
 * Creates the account that was offered to this address: by a client if the mail had an `offerId`,
 * otherwise for a place in a team. Null if the offer is gone.
 */
export function openWaitingAccount(platform: Platform, email: string, offerId?: string): Stored<User> | null {
  if (!offerId) return isInvited(platform, email) ? createInvitedAccount(platform, email) : null
  const offer = platform.records.of(CLIENT_MEMBERS).get(offerId)
  return offer && !offer.userId && offer.status !== 'suspended' ? acceptOffer(platform, offer) : null
}
