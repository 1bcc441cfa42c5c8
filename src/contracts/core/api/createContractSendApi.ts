import { createContractSendClient } from '../client/createContractSendClient'
import { type ContractsSession, createContractManagerTransport, guardContractsApi } from './managerTransport'

/** What a signed-in host needs to send contracts by email. Another user needs a new object. */
export function createContractSendApi(session: ContractsSession) {
  const { current, transport } = createContractManagerTransport(session, { sending: true })
  return Object.freeze(guardContractsApi(createContractSendClient({ fetchImpl: transport }), current))
}

export type ContractSendApi = ReturnType<typeof createContractSendApi>
