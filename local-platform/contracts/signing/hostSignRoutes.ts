/*
 * Registers the routes under which a user with an account signs a copy, sees it and learns whether
 * they may sign. The routes that open one copy for signing go through needSigner, which turns a
 * request into a copy, a role and the road "account", and the shared signing routes get the same
 * function. The eligibility routes and the team list answer for copies on which signing may be
 * impossible, so they look up the caller and the copies themselves. In all of them partyOf decides
 * which role the caller stands for.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import * as read from '@protocol/contracts/readers'
import type { HostSignEligibility } from '@protocol/contracts/records'
import type { HostSigningDefaults } from '@protocol/contracts/savedSignatures'
import { recordOf, textOf } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import { oneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { companyOf } from '../../workspace/account/workspaces'
import { copiesInReach, needCopy } from '../copies/changeCopy'
import { hasSigned } from '../copies/copyLife'
import { COPIES, type Copy, type StoredCopy } from '../copies/copyRecord'
import { whyCannotSignNow } from '../copies/lostSigner'
import { showHostSignView, showTeamCopy } from '../copies/showCopy'
import { ensureFinalPdf } from '../copies/signedPdfs'
import { listSessionCopies } from '../inRooms'
import { readSent, refuseUnless } from '../refusals'
import { managesContracts, numberInQuery, pageOf, paramOf } from '../requests'
import { readProfile, showProfile } from '../saved-signatures/signatureProfiles'
import { type Signer, signingRoutes } from './signingRoutes'

const PATH = '/copies/:id/host-sign'
const MAX_TEAM_COPIES = 60

/** The role that the user signs: of several, the first that is still open. */
function partyOf(copy: Copy, { user }: Caller) {
  // One user can hold several roles on the same copy, or none.
  const own = copy.parties.filter(({ userId }) => userId === user.id)
  // With role A signed and role B open, this gives B. When both are signed it gives A, so the user
  // still counts as a party and can look at the copy. Without any role it is undefined, which
  // callers must handle.
  return own.find(({ roleId }) => !hasSigned(copy, roleId)) ?? own[0]
}

function eligibilityOf(platform: Platform, copy: StoredCopy, caller: Caller): HostSignEligibility {
  // A caller without a role goes in as the empty role id, so this function itself doesn't refuse
  // them.
  const reason = whyCannotSignNow(platform, copy, partyOf(copy, caller)?.roleId ?? '')
  return { copyId: copy.id, revision: copy.revision, canSign: reason === null, reason }
}

function showDefaults(
  platform: Platform,
  { user, accountId }: Caller,
  { fieldMetadata }: Copy,
): HostSigningDefaults {
  // The profile is looked up by the user, not by the copy or the account.
  const profile = showProfile(readProfile(platform, user.id))
  // Only the defaults: a whole profile may be four times too large for this answer. The dialog
  // reads the others itself.
  const entries = profile.entries.filter(
    ({ id }) => id === profile.defaultSignatureId || id === profile.defaultInitialsId,
  )
  const { name, email, phone, timezone } = user
  const companyName = companyOf(platform, accountId)
  // The shortened entries must stand after the spread, or the full list would replace them again.
  return {
    user: { name, email, phone: textOf(phone), timezone: textOf(timezone), companyName },
    profile: { ...profile, entries },
    fieldMetadata,
  }
}

/** The sender and the named team members sign in the application. They need no right to manage contracts for that. */
export function hostSignRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, clock, records } = platform

  // Throws when the caller has no role on the copy, so a returned signer has a party.
  function needSigner(request: FastifyRequest): Signer {
    const caller = callers.need(request)
    const copy = needCopy(platform, caller, paramOf(request, 'id'))
    const party = partyOf(copy, caller)
    refuseUnless(party, 'recipient_not_authorized')
    // The query wins over the header. A missing or unreadable header becomes NaN, which counts as
    // no revision, and the check below is skipped. With "3" in the header and a copy at revision
    // 4, the request is refused.
    const revision = numberInQuery(request, 'revision') || Number(request.headers['x-contract-revision'])
    refuseUnless(!revision || revision === copy.revision, 'revision_changed')
    return { copy, party, road: 'account' }
  }

  signingRoutes(api, platform, PATH, needSigner)

  api.get(PATH, (request) => {
    const { copy, party } = needSigner(request)
    ensureFinalPdf(platform, copy)
    return showHostSignView(platform, copy, party)
  })

  // Calling needSigner here also limits the defaults to parties of the copy, and applies the
  // revision check.
  api.get(`${PATH}/defaults`, (request) =>
    showDefaults(platform, callers.need(request), needSigner(request).copy),
  )

  // Doesn't use needSigner: somebody without a role gets an answer with a reason, and the current
  // revision is returned instead of being compared.
  api.get(`${PATH}/eligibility`, (request) => {
    const caller = callers.need(request)
    return eligibilityOf(platform, needCopy(platform, caller, paramOf(request, 'id')), caller)
  })

  api.post('/host-sign/eligibility', (request) => {
    const caller = callers.need(request)
    // An empty list is refused, and so are 51 ids.
    const copyIds = readSent(read.list(read.recordId, { least: 1, most: 50 }), recordOf(request.body).copyIds)
    // Ids that are deleted, unknown or out of reach are left out without an error, so the answer
    // can have fewer items than were asked for. Clients must match them by copyId.
    const copies = records
      .of(COPIES)
      .list({ id: oneOf(copyIds), ...copiesInReach(platform, caller), isDeleted: false })
    // Somebody who manages contracts gets an answer for copies they don't sign, too. Others learn
    // only of those on which they have a role.
    const known = copies.filter((copy) => managesContracts(caller) || partyOf(copy, caller))
    return { items: known.map((copy) => eligibilityOf(platform, copy, caller)) }
  })

  api.get('/host-sign/team-copies', (request) => {
    const caller = callers.need(request)
    const { roomId, sessionId } = recordOf(request.query)
    const session = { roomId: textOf(roomId), sessionId: textOf(sessionId) }
    const hasCallerSigned = (copy: Copy) => hasSigned(copy, partyOf(copy, caller)?.roleId ?? '')
    // The session is named by the client, so the copies are narrowed here to the caller's own
    // account and to those on which they have a role.
    const copies = listSessionCopies(platform, session, hasCallerSigned).filter(
      (copy) => copy.ownerId === caller.accountId && partyOf(copy, caller),
    )
    return { items: pageOf(copies, MAX_TEAM_COPIES, (copy) => showTeamCopy(copy, clock.now())).items }
  })
}
