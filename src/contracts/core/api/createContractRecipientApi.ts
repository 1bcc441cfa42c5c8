import { PRIVATE_REQUEST } from '../client/contractRequest'
import { type ContractClient, createContractClient } from '../client/createContractClient'
import { contractsUnavailableError } from '../client/errors'
import { type ContractsConnection, resolveContractsUrl } from './resolveContractsUrl'

const SIGNING_PATH =
  /^\/api\/contracts-v1\/sign\/[a-f0-9]{24}(\/(status|document-pdf|final-pdf|signature-image(\/[a-f0-9]{64})?|commands|code(\/verify)?|intro|recovery|request-new-link))?$/

/** The client of a signer's link: only the signing paths pass, and never a cookie or a session token. */
export const createContractRecipientApi = ({
  fetchImpl = fetch,
  apiBase,
}: ContractsConnection = {}): ContractClient =>
  createContractClient({
    enabled: true,
    async transport(path, init) {
      if (!SIGNING_PATH.test(path)) throw contractsUnavailableError()
      return fetchImpl(resolveContractsUrl(path, apiBase), { ...init, ...PRIVATE_REQUEST })
    },
  })
