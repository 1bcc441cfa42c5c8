/*
 * Sends contract signatures, edits and proposals, and reads proposals and recipients back. The
 * methods report failure in different ways, which callers must respect. Saving a contract, listing
 * proposals and marking them read throw an error; sending a proposal returns the raw answer, and
 * listing recipients gives null.
 */
import type { RoomPayload } from '@protocol/room/events'
import { translate } from '@/lib/language/translate'
import { emitRoomRequest } from '../../delivery/emitRoomRequest'
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import type { RoomCore } from '../RoomCore'
import type { ContractActions } from './RoomActions'

const ANSWER_WAIT_MS = 3_500

type ContractChange = 'meeting-state:contract-signature' | 'meeting-state:contract-update'

export function createContractActions({ socket, inputs }: RoomCore): ContractActions {
  const { meetingId } = inputs

  // Resolves only with the saved contract. An answer that is ok but holds no contract is treated
  // as a failure too, and the translated text is used when the server gave no error message.
  const change = async <Name extends ContractChange>(event: Name, payload: RoomPayload<Name>) => {
    const answer = await emitRoomRequest(socket, event, payload)
    const { ok, error, contract } = answer as {
      ok: boolean
      error?: string
      contract?: Record<string, unknown>
    }
    if (!ok || !contract) throw new Error(error || translate('The contract could not be saved. Try again.'))
    return contract
  }

  return {
    emitContractSignature: (contractId, signature, contractRunId) =>
      change('meeting-state:contract-signature', {
        meetingId,
        contractId,
        signature,
        ...(contractRunId ? { contractRunId } : {}),
      }),
    // The ids follow the changes in the spread, so a field of the same name in the changes cannot
    // point the update at another contract.
    emitDemoContractUpdate: (contractId, contractRunId, changes) =>
      change('meeting-state:contract-update', { ...changes, meetingId, contractId, contractRunId }),
    // Without a requestId, a new one is made on each call. A caller that repeats the same proposal
    // has to pass the earlier id to keep it the same.
    emitContractProposal: (contractId, message, requestId = crypto.randomUUID()) =>
      emitRoomRequest(socket, 'meeting-state:contract-proposal', {
        meetingId,
        contractId,
        message,
        requestId,
      }),
    async listContractProposals(contractId, cursor) {
      const question = { meetingId, contractId, cursor }
      const answer = await emitRoomRequest(socket, 'meeting-state:contract-proposals', question)
      // The presence of the proposals key decides between success and failure. The defaults below
      // only fill in values that are undefined.
      if (!('proposals' in answer)) throw new Error(answer.error)
      const { proposals = [], unreadCount = 0, nextCursor = null } = answer
      return { proposals, unreadCount, nextCursor }
    },
    async markContractProposalsRead(contractId, ids) {
      const read = { meetingId, contractId, ids }
      const answer = await emitRoomRequest(socket, 'meeting-state:contract-proposals-read', read)
      if (!answer.ok) throw new Error(answer.error)
    },
    async listDemoContractRecipients() {
      if (!socket.connected) return null
      const event = 'meeting-state:contract-recipients'
      const people: unknown = await sendWithAnswer(socket, event, { meetingId }, ANSWER_WAIT_MS)
      // Null means that no list was received, because the socket was down, the wait ran out or the
      // answer was no array. An empty array means that the server answered with nobody.
      return Array.isArray(people) ? (people as { participantId: string; name: string }[]) : null
    },
  }
}
