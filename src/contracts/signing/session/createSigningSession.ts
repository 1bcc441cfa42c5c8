/*
 * Builds signing sessions for two ways in: by an invitation link, which needs a token, or in a
 * live meeting, which has none. Both run their setup through the same check before constructing
 * the session, so a malformed copy id or an absent operation ends in `contracts_unavailable`
 * before any request.
 */
import { isSignerToken } from '@protocol/contracts/formats'
import { recordOf } from '@protocol/fields'
import { ContractSigningSession, type SessionSetup } from './ContractSigningSession'
import { insist, type LiveSigningApi, SIGNING_OPERATIONS, type SigningApi } from './signingApi'

export type LiveSessionSetup = Omit<SessionSetup, 'api' | 'token'> & { api: LiveSigningApi }

function checkSetup(
  { copyId, api, inspectDocument }: SessionSetup | LiveSessionSetup,
  operations: readonly string[],
) {
  // An operation that the API lacks is read as undefined and fails the test for functions below.
  const functions = [inspectDocument, ...operations.map((name) => recordOf(api)[name])]
  const areThere = functions.every((operation) => typeof operation === 'function')
  insist(/^[a-f0-9]{24}$/.test(copyId) && areThere, 'contracts_unavailable')
}

/** The session of somebody who came by the link of an invitation. */
export function createContractSigningSession(setup: SessionSetup): ContractSigningSession {
  checkSetup(setup, [...SIGNING_OPERATIONS, 'requestCode', 'verifyCode'])
  insist(isSignerToken(setup.token), 'contracts_unavailable')
  return new ContractSigningSession(setup)
}

/** The session of a participant in a live meeting: no token, no email code, no intro. */
export function createLiveSigningSession(setup: LiveSessionSetup): ContractSigningSession {
  checkSetup(setup, SIGNING_OPERATIONS)
  const api: SigningApi = {
    ...setup.api,
    // Stands after the spread to replace the live upload, which takes the blob as a separate
    // argument instead of among the options.
    uploadSignatureImage: (copyId, { blob, requestKey, signal }) =>
      setup.api.uploadSignatureImage(copyId, blob, { requestKey, signal }),
  }
  return new ContractSigningSession({ ...setup, token: undefined, api })
}
