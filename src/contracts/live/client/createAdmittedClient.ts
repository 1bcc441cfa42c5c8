import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { createLiveContractsClient } from './createLiveContractsClient'

/** The client of whoever this page was admitted as. It stops answering when the page gives up its grant. */
export function createAdmittedClient(roomId: string, sessionId: string) {
  const admissionGrant = () => getLiveAdmissionGrant(roomId)
  return createLiveContractsClient({
    roomId,
    sessionId,
    admissionGrant,
    isCurrent: () => admissionGrant() !== null,
  })
}
