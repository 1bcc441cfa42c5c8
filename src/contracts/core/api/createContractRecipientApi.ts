/*
 * Passes a signer's operations through a transport of its own, which tests each path before it
 * builds the address, so an unlisted path is refused and nothing is sent.
 */
import { connectContracts } from '../client/connectContracts'
import { PRIVATE_REQUEST } from '../client/contractRequest'
import { contractsUnavailableError } from '../client/errors'
import { recipientOperations } from '../operations/recipientOperations'
import { type ContractsConnection, resolveContractsUrl } from './resolveContractsUrl'

/**
 * Both ends are anchored and ids are lower-case hexadecimal, so neither a capital in the id nor a
 * query after "/status" gets through.
 */
const SIGNING_PATH =
  /^\/api\/contracts-v1\/sign\/[a-f0-9]{24}(\/(status|document-pdf|final-pdf|signature-image(\/[a-f0-9]{64})?|commands|code(\/verify)?|intro|recovery|request-new-link))?$/

/** The client of a signer's link: only the signing paths pass, and never a cookie or a session token. */
export function createContractRecipientApi({ fetchImpl = fetch, apiBase }: ContractsConnection = {}) {
  const { isAvailable, request } = connectContracts({
    enabled: true,
    async transport(path, init) {
      if (!SIGNING_PATH.test(path)) throw contractsUnavailableError()
      // `PRIVATE_REQUEST` is spread last, so its options win over those in `init`.
      return fetchImpl(resolveContractsUrl(path, apiBase), { ...init, ...PRIVATE_REQUEST })
    },
  })
  return Object.freeze({ isAvailable, ...recipientOperations(request) })
}
