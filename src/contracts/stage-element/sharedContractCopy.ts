/*
 * Gets a shared contract ready for a room's stage. launchSharedContract asks the server for the
 * room's copy, or learns that the original is to be used, and returns the record with a flag for
 * whether everybody gets it. A failure ends in a toast and null, except when it carries no status
 * and the source has a sharedSourceElementId: then the saved record is shown to this person alone.
 * An abort gives null without a toast or a log entry.
 */
import { recordOf } from '@protocol/fields'
import { elementKey, type LibraryElement } from '@/elements/records/common/elementRecord'
import { requestJson } from '@/lib/api/requestJson'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { formatDayTime } from '@/lib/time/formats'
import { toast } from '@/lib/toasts/toast'

interface StagePlace {
  roomId: string
  roomDocId: string
  stage: string
}

interface CopyAnswer {
  original?: boolean
  element?: LibraryElement
  preview?: boolean
  readOnly?: boolean
}

/** What goes on stage for a shared contract, and whether for everybody. */
interface ContractLaunch {
  record: LibraryElement
  broadcast: boolean
}

const withData = (element: LibraryElement, data: object): LibraryElement => ({
  ...element,
  data: { ...element.data, ...data },
})

/** Asks for this room's copy of a contract that another account has shared. */
async function createSharedContractCopy(sourceElementId: string, place: StagePlace): Promise<CopyAnswer> {
  const body = { sourceElementId, ...place, label: formatDayTime(Date.now()) }
  const answer = await requestJson<CopyAnswer>('/element/shared-contract-copy', { method: 'POST', body })
  // Throwing here sends an answer without a contract down the same path as a request that failed
  // without a status.
  if (!answer.original && !answer.element) throw new Error('No contract copy returned')
  return answer
}

function tellFailure(status: unknown, { roomId, roomDocId }: StagePlace): void {
  // With neither id there is no room to open the contract in, so this message comes first whatever
  // the status was.
  if (!roomId && !roomDocId) return void toast.error(translate('Open a room to use this contract.'))
  const reasons = new Map<unknown, string>([
    [403, translate('This room is not available')],
    [409, translate('The contract changed while you were opening it. Try again.')],
  ])
  const description = reasons.get(status) ?? translate('Something went wrong. Please try again.')
  toast.error(translate("Couldn't open the contract"), { description })
}

/** Prepares a shared contract, or a copy of one, for a stage. Null: there is nothing to show, and the host knows why. */
export async function launchSharedContract(
  source: LibraryElement,
  place: StagePlace,
  wanted: AbortSignal,
): Promise<ContractLaunch | null> {
  try {
    const {
      original,
      element = source,
      preview,
      readOnly,
    } = await createSharedContractCopy(elementKey(source), place)
    if (wanted.aborted) return null
    if (original) return { record: element, broadcast: !preview }
    // A copy for everybody gets a fresh run id each time it is launched. A preview gets only its
    // read-only mark and is not broadcast.
    const marks = preview ? { readOnlyTemplate: readOnly } : { contractRunId: crypto.randomUUID() }
    return { record: withData(element, marks), broadcast: !preview }
  } catch (error) {
    if (wanted.aborted) return null
    logger.error('[Studio] Shared contract copy failed:', error)
    const { status } = recordOf(error)
    // A status means that the server has answered, so a 403 or 409 is reported and the saved
    // record is not shown in its place.
    if (status || !source.sharedSourceElementId) {
      tellFailure(status, place)
      return null
    }
    toast(translate('Preview (only you)'), {
      description: translate("Couldn't connect to the room. You can still review the saved contract."),
    })
    return { record: source, broadcast: false }
  }
}
