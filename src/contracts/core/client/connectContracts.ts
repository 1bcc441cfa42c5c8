import { type ContractTransport, createContractRequest } from './contractRequest'
import { refuseUnless } from './errors'

export const CONTRACTS_BASE_PATH = '/api/contracts-v1'

export interface ContractClientOptions {
  transport?: ContractTransport
  /** A function is asked anew before every request. */
  enabled?: boolean | (() => boolean)
  basePath?: string
}

/**
 * Connects operations to a transport. It imports none of them, so that a signer's page loads only a
 * signer's operations.
 */
export function connectContracts({
  transport,
  enabled = false,
  basePath = CONTRACTS_BASE_PATH,
}: ContractClientOptions = {}) {
  refuseUnless(/^\/[\w/-]+$/.test(basePath), 'invalid_api_path')
  const isAvailable = () =>
    typeof transport === 'function' && Object.is(typeof enabled === 'function' ? enabled() : enabled, true)
  const request = createContractRequest({ transport, isAvailable, basePath: basePath.replace(/\/$/, '') })
  return { isAvailable, request }
}
