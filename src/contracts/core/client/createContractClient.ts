import { copyEditOperations } from '../operations/copyEditOperations'
import { copyManagerOperations } from '../operations/copyManagerOperations'
import { copyReadOperations } from '../operations/copyReadOperations'
import { hostSignOperations } from '../operations/hostSignOperations'
import { recipientOperations } from '../operations/recipientOperations'
import { templateOperations } from '../operations/templateOperations'
import { type ContractTransport, createContractRequest } from './contractRequest'
import { refuseUnless } from './errors'

export const CONTRACTS_BASE_PATH = '/api/contracts-v1'

interface ContractClientOptions {
  transport?: ContractTransport
  /** A function is asked anew before every request. */
  enabled?: boolean | (() => boolean)
  basePath?: string
}

/**
 * Every operation of the contracts service. Each checks its arguments before it sends, and its answer before anybody
 * sees it; none repeats a request by itself. Who may call what is the transport's business.
 */
export function createContractClient({
  transport,
  enabled = false,
  basePath = CONTRACTS_BASE_PATH,
}: ContractClientOptions = {}) {
  refuseUnless(/^\/[\w/-]+$/.test(basePath), 'invalid_api_path')
  const isAvailable = () =>
    typeof transport === 'function' && Object.is(typeof enabled === 'function' ? enabled() : enabled, true)
  const request = createContractRequest({ transport, isAvailable, basePath: basePath.replace(/\/$/, '') })
  return Object.freeze({
    isAvailable,
    ...hostSignOperations(request),
    ...templateOperations(request),
    ...copyReadOperations(request),
    ...copyManagerOperations(request),
    ...copyEditOperations(request),
    ...recipientOperations(request),
  })
}

export type ContractClient = ReturnType<typeof createContractClient>
