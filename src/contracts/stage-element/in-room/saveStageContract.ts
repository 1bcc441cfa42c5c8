import { type AnyRecord, recordOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { changedFields } from '@/components/forms/changedFields'
import { mergeElementEdit } from '@/elements/records/common/mergeElementEdit'
import {
  type ContractElement,
  contractSignatureList,
  findNewSignature,
  isSharedContractElement,
  mergeSignatures,
  withSignatureList,
} from '@/elements/records/contract'
import { apiClient } from '@/lib/api/apiClient'
import { isForbiddenError } from '@/lib/api/ApiError'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import type { ContractActions } from '@/realtime/room/client/actions/RoomActions'

/** A contract on this page's stage, as it is right now. */
export interface StageContract {
  id: string
  latest: ContractElement
  /** Only this page shows it. */
  isStaged: boolean
  room: Pick<ContractActions, 'emitContractSignature' | 'emitDemoContractUpdate'>
  /** Shows stored data on the stage; missing for somebody who does not control contracts. */
  present?: (data: AnyRecord) => Promise<unknown>
}

const fail = (title: string, description: string) => {
  toast.error(title, { description })
  return false
}

function reportStudioModalError(error: unknown, action: string): boolean {
  if (recordOf(error).name === 'AbortError') return false
  logger.error(`[StudioModals] ${action} failed:`, error)
  if (!isForbiddenError(error))
    return fail(translate("Couldn't save contract"), translate('Something went wrong. Please try again.'))
  return fail(
    translate("You don't have permission to do that"),
    translate(
      'This contract belongs to another account. Only its owner or a same-account teammate can change it.',
    ),
  )
}

const askRoom = (request: Promise<unknown>, failureTitle: string): Promise<unknown> =>
  request.catch((error: unknown) => fail(failureTitle, describeFailure(translate, error)))

async function storeInLibrary(
  { id, latest, present }: StageContract,
  updated: ContractElement,
): Promise<boolean> {
  const { Element } = apiClient.entities
  const { id: _, name: __, ...written } = updated
  const signatures = mergeSignatures(contractSignatureList(latest), contractSignatureList(updated))
  const data = withSignatureList(written, signatures)
  try {
    // A signature stands under the text on this stage. Otherwise a colleague may have mended the text in the library.
    const newest = findNewSignature(updated, latest) ? null : await Element.get(id)
    const stored = await Element.update(id, {
      data: newest ? mergeElementEdit(recordOf(newest.data), changedFields(data, latest)) : data,
    })
    await present?.(recordOf(stored.data))
    return true
  } catch (error) {
    return reportStudioModalError(error, 'Save contract')
  }
}

/**
 * Takes a changed contract where it belongs: signatures and shared contracts to the room, the rest to
 * the library. Returns false if it was not stored.
 */
export async function saveStageContract(on: StageContract, updated: ContractElement): Promise<unknown> {
  const { id, latest, room } = on
  const signature = findNewSignature(updated, latest)
  if (signature && !on.isStaged)
    return askRoom(
      room.emitContractSignature(id, { ...signature }, latest.contractRunId),
      translate("Couldn't save signature"),
    )
  if (!on.present) return false
  if (!isSharedContractElement(latest)) return storeInLibrary(on, updated)
  const changes = {
    send: updated._sendForSignature === true,
    ...(updated._sendForSignature && { recipientParticipantId: updated.sent_to_participant_id }),
    ...(updated._termsSave && { content: updated.content }),
  }
  return askRoom(
    room.emitDemoContractUpdate(id, latest.contractRunId ?? '', changes),
    translate("Couldn't save contract"),
  )
}
