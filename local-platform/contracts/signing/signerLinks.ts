import { timingSafeEqual } from 'node:crypto'
import { isContractExpired } from '@protocol/contracts/expiry'
import { isSignerToken } from '@protocol/contracts/formats'
import { isShutOut } from '../../accounts/invites/mailLimits'
import { isClosed } from '../../accounts/users/closedAccounts'
import { findColleague } from '../../accounts/users/colleagues'
import { digestOf } from '../../ground/oneTimeSecrets'
import type { Platform } from '../../platform'
import { COPIES, type Party, type StoredCopy } from '../copies/copyRecord'
import { type RefusalCode, refuseUnless } from '../refusals'

/** A link that the platform has handed out; it may have been replaced since, or have expired. */
export interface SignerLink {
  copy: StoredCopy
  party: Party
  /** Why it no longer opens the copy; null while it does. */
  fault: RefusalCode | null
}

/**
 * A token is its generation and role, and the platform's seal on them. No token is stored, each can be made again for
 * a reminder, and a replaced one is still recognized.
 */
function tokenOf({ seals }: Platform, copyId: string, roleId: string, generation: number): string {
  const head = generation.toString(16).padStart(8, '0') + digestOf(roleId).slice(0, 16)
  const seal = seals.fingerprint('contract-signer-link', `${copyId} ${roleId} ${generation}`)
  return `${head}.${Buffer.from(seal, 'base64url').toString('hex')}`
}

/** The party's current private link. The token stands in the fragment, which no server log sees. */
export const signerLinkOf = (platform: Platform, copy: StoredCopy, { roleId }: Party) =>
  `${platform.origin}/contracts/v1/sign/${copy.id}#${tokenOf(platform, copy.id, roleId, copy.linkGeneration)}`

/** Whose link this is. A made-up token and a deleted copy get the same refusal. */
export function readSignerLink(platform: Platform, copyId: string, token: string): SignerLink {
  const copy = platform.records.of(COPIES).get(copyId)
  refuseUnless(copy && !copy.isDeleted && isSignerToken(token), 'invalid_signer_link')
  const generation = Number.parseInt(token.slice(0, 8), 16)
  const party = copy.parties.find(({ roleId }) =>
    timingSafeEqual(Buffer.from(token), Buffer.from(tokenOf(platform, copy.id, roleId, generation))),
  )
  refuseUnless(party, 'invalid_signer_link')
  if (party.userId !== undefined) {
    // People who have left the team, or whose account is closed, can no longer sign in its name.
    const colleague = findColleague(platform, copy.ownerId, party.userId)
    refuseUnless(colleague && !isClosed(colleague), 'invalid_signer_link')
  }
  const signature = copy.signatures.find(({ roleId }) => roleId === party.roleId)
  // Somebody who has signed gets no newer link. Theirs goes on showing them the contract.
  if (signature && generation === (signature.linkGeneration ?? copy.linkGeneration))
    return { copy, party, fault: null }
  // Staff disable an account that does harm: nobody signs anything more with it.
  refuseUnless(!isShutOut(platform, copy.ownerId), 'invalid_signer_link')
  if (generation !== copy.linkGeneration) return { copy, party, fault: 'signer_link_changed' }
  return {
    copy,
    party,
    fault: isContractExpired(copy.expiresAt, platform.clock.now()) ? 'signer_link_expired' : null,
  }
}
