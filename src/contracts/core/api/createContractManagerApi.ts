/*
 * Builds one frozen object from a session by joining the contract client, the signature profile
 * client and an availability probe. The client and the probe share one transport, which checks the
 * session before and after a request. The client's operations are guarded once more on their
 * result, while the probe and the profile client check the session themselves as they read a body.
 */
import * as read from '@protocol/contracts/readers'
import type { SignatureProfileChange } from '@protocol/contracts/savedSignatures'
import { discardBody, mediaTypeOf, readCappedStream } from '../client/bytes'
import { CONTRACTS_BASE_PATH } from '../client/connectContracts'
import type { CallOptions } from '../client/contractRequest'
import { createContractClient } from '../client/createContractClient'
import { contractErrorCode, contractsUnavailableError } from '../client/errors'
import { createContractSignatureProfileClient } from './createContractSignatureProfileClient'
import { type ContractsSession, createContractManagerTransport, guardContractsApi } from './managerTransport'

/** These say "no contracts for this workspace"; every other failure is worth another try, as when the server is away. */
const NOT_OFFERED = [403, 404]
const AVAILABILITY_MAX_BYTES = 4096

/**
 * The id must already be in lower case; one with capitals fails here, and the probe reports
 * contracts as unavailable.
 */
const AVAILABLE = read.shape({
  available: read.exactly(true),
  canManage: read.exactly(true),
  accountId: read.suchThat(read.recordId, (id) => id === id.toLowerCase()),
})

async function probeAvailability(
  { current, transport }: ReturnType<typeof createContractManagerTransport>,
  signal: AbortSignal | undefined,
) {
  const response = await transport(`${CONTRACTS_BASE_PATH}/availability`, { method: 'GET', signal })
  // The body is dropped first, as none of these answers is read further. Then a 404 gives null,
  // while a 500, or a 200 that is not JSON, throws.
  if (!response.ok || !response.body || mediaTypeOf(response) !== 'application/json') {
    discardBody(response)
    if (NOT_OFFERED.includes(response.status)) return null
    throw contractsUnavailableError()
  }
  // Runs around each chunk, so a session that ends halfway through the body stops the read.
  const check = () => {
    if (!current() || signal?.aborted) throw contractsUnavailableError()
  }
  // An answer over the cap arrives here as "invalid_response" and becomes "unavailable"; other
  // failures, such as a stream that falls silent, keep their own code.
  const bytes = await readCappedStream(response.body, { cap: AVAILABILITY_MAX_BYTES, signal, check }).catch(
    (error: unknown) => {
      throw contractErrorCode(error) === 'invalid_response' ? contractsUnavailableError() : error
    },
  )
  const answer: unknown = JSON.parse(new TextDecoder().decode(bytes))
  return Object.freeze(read.readWhole(AVAILABLE, answer, contractsUnavailableError))
}

/** All that a signed-in host does with contracts, sending aside. Another user needs a new object. */
export function createContractManagerApi(session: ContractsSession) {
  const connection = createContractManagerTransport(session)
  const { current, transport } = connection
  const profile = createContractSignatureProfileClient(session)
  return Object.freeze({
    ...guardContractsApi(createContractClient({ enabled: current, transport }), current),
    getSignatureProfile: profile.get,
    // "add" needs no entry id, so null passes the check in `mutate` and the request goes to
    // "/entries".
    saveProfileSignature: (body: SignatureProfileChange, signal?: AbortSignal) =>
      profile.mutate('add', null, body, signal),
    /** The account whose contracts the user manages; null where there are none for them. */
    availability: ({ signal }: CallOptions = {}) => probeAvailability(connection, signal),
  })
}

export type ContractManagerApi = ReturnType<typeof createContractManagerApi>
