import { copyEditOperations } from '../operations/copyEditOperations'
import { copyManagerOperations } from '../operations/copyManagerOperations'
import { copyReadOperations } from '../operations/copyReadOperations'
import { hostSignOperations } from '../operations/hostSignOperations'
import { recipientOperations } from '../operations/recipientOperations'
import { templateOperations } from '../operations/templateOperations'
import { connectContracts, type ContractClientOptions } from './connectContracts'

/**
 * Every operation of the contracts service. Each checks its arguments before it sends, and its answer before anybody
 * sees it; none repeats a request by itself. Who may call what is the transport's business.
 */
export function createContractClient(options?: ContractClientOptions) {
  const { isAvailable, request } = connectContracts(options)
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
