/*
 * Holds an attendee's contract requests: reading the contract, signing it and proposing a change.
 * They all pass through `ask`, which sets the room's path, the admission headers and the time
 * limit; the two that write go through `post`, which adds the attendee's identity to the body.
 * Answers are checked field by field before the stage gets them.
 */
import { type AnyRecord, idText, isRecord, recordOf, textOf } from '@protocol/fields'
import type { ContractSignature } from '@/elements/records/contract'
import { ApiError } from '@/lib/api/ApiError'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/text'
import { logger } from '@/lib/logging/logger'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import { viewerFields, type ViewerIdentity, viewerQueryParams } from '../../identity/viewerCredentials'

/** The contract on stage, as the server lets this attendee see it. */
export interface ViewerContract {
  id: string
  data: AnyRecord
  /**
   * Absent when the server sent no boolean, which keeps "not said" apart from a plain no.
   * `canPropose` has no such third state: whatever is not `true` counts as false.
   */
  canSign?: boolean
  canPropose: boolean
}

const ANSWER_WAIT_MS = 12_000

/**
 * The caller's request is spread last, so it can replace any of these defaults.
 */
const ask = ({ roomId }: ViewerIdentity, action: string, request: JsonRequest) =>
  requestJson(`/agora/meeting-state/${encodeURIComponent(roomId)}/${action}`, {
    headers: admissionGrantHeaders(roomId),
    timeoutMs: ANSWER_WAIT_MS,
    mustBeJson: true,
    ...request,
  })

/**
 * The identity is spread after the fields, so a field of the same name cannot replace it.
 */
const post = (viewer: ViewerIdentity, action: string, fields: object, fallbackText?: string) =>
  ask(viewer, action, { method: 'POST', body: { ...fields, ...viewerFields(viewer) }, fallbackText })

/** The server's own sentence in a refusal; empty when it gave none. */
export function sentenceIn(error: unknown): string {
  // An error that is not an `ApiError`, such as a failed connection, has no payload and gives an
  // empty sentence. Callers then use their own text.
  const answer = error instanceof ApiError ? error.payload : {}
  return textOf(answer.error) || textOf(answer.message)
}

/** Null when there is none for this attendee. */
export async function fetchViewerContract(
  viewer: ViewerIdentity,
  signal?: AbortSignal,
): Promise<ViewerContract | null> {
  const { contract } = await ask(viewer, `contracts?${viewerQueryParams(viewer)}`, { signal }).catch(
    (error: unknown) => {
      // An aborted read is expected when the query is dropped, so it is not logged. The error is
      // thrown on in either case: returning null would look like "no contract" and stop the
      // query's retries.
      if (!signal?.aborted) logger.warn('[Viewer] Failed to fetch contracts:', error)
      throw error
    },
  )
  if (!isRecord(contract)) return null
  const { canSign, canPropose } = contract
  return {
    id: idText(contract.id ?? contract._id),
    data: recordOf(contract.data),
    canPropose: canPropose === true,
    ...(typeof canSign === 'boolean' && { canSign }),
  }
}

/** Returns the contract's data with the signature in it. */
export async function submitViewerContractSignature(
  viewer: ViewerIdentity,
  { id: contractId, data: { contractRunId } }: ViewerContract,
  signatureData: ContractSignature,
): Promise<AnyRecord> {
  // The run id goes along with the contract id, so the signature names the run that the attendee
  // had in front of them.
  const signed = { contractId, contractRunId, signatureData }
  const answer = await post(viewer, 'contract-signature', signed, 'Failed to submit signature: {status}')
  return recordOf(recordOf(answer.contract).data)
}

/** Counts as sent only when the server says so. A retry carries the same `requestId`. */
export async function sendViewerContractProposal(
  viewer: ViewerIdentity,
  proposal: { contractId: string; message: string; requestId: string },
): Promise<{ ok: true }> {
  const unconfirmed = text('Delivery was not confirmed. Please retry the same proposal.')
  // A refusal and a lost answer both become an error with a sentence fit to show; the original
  // stays in `cause`.
  const answer = await post(viewer, 'contract-proposal', proposal).catch((error: unknown) => {
    throw new Error(sentenceIn(error) || unconfirmed, { cause: error })
  })
  // A good HTTP status is not enough. An answer of `{}` has neither `ok` nor a sentence, so it is
  // reported as unconfirmed.
  if (answer.ok !== true) throw new Error(textOf(answer.error) || textOf(answer.message) || unconfirmed)
  return { ok: true }
}
