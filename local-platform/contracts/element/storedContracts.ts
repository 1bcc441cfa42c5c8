import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { toCamelCase } from '@protocol/recordKeys'
import type { StageElement } from '@protocol/room/records'
import {
  contractSignatureList,
  findNewSignature,
  mergeSignatures,
  withSignature,
  withSignatureList,
} from '@/elements/records/contract'
import { text } from '@/lib/language/text'
import { Refusal } from '../../ground/refusal'
import type { Seat } from '../../live/socket/seat'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'

/** The library's record of a contract that is shown in this room; null when the room's owner has none. */
export const findStoredContract = ({ live, room }: Seat, id: string) =>
  live.platform.records.of(ELEMENTS).find({ id, ownerId: room.ownerId, type: 'contract' })

/** Data with changed fields. Their second spellings go, for those would still hold the old values. */
export function withChanges(data: unknown, changes: AnyRecord): AnyRecord {
  const stale = Object.keys(changes).map(toCamelCase)
  const kept = Object.entries(recordOf(data)).filter(([key]) => !stale.includes(key))
  return { ...Object.fromEntries(kept), ...changes }
}

/**
 * A contract's data as it is stored after a write of its owner. No write loses a signature or changes the text above it,
 * and only the host's own can be added this way: a guest signs in the room.
 */
export function reviseContractData(stored: AnyRecord, written: AnyRecord, stamp: { at: number; ip: string }) {
  if (contractSignatureList(stored).length > 0 && textOf(written.content) !== textOf(stored.content))
    throw new Refusal(409, text('The text cannot change once somebody has signed.'))
  const kept = withSignatureList(written, contractSignatureList(stored))
  const ofHost = contractSignatureList(written).filter(({ party }) => party === 'host')
  const fresh = findNewSignature({ signatures: ofHost }, stored)
  if (!fresh) return kept
  const evidence = withChanges(fresh, { signed_at: new Date(stamp.at).toISOString(), ip_address: stamp.ip })
  return { ...kept, ...withSignature(stored, evidence as unknown as typeof fresh) }
}

/** The data with which a contract goes on stage. A page's copy may be old, so the signatures are the server's. */
export function renewContract(
  seat: Seat,
  shown: StageElement | undefined,
  { id, data }: StageElement,
): AnyRecord {
  const stored = findStoredContract(seat, id)
  const contractRunId = data.contractRunId ?? shown?.data.contractRunId
  if (stored?.sharedSourceElementId) return { ...stored.data, contractRunId }
  const known = [stored?.data, shown?.data].map((source) => contractSignatureList(source ?? {}))
  return withSignatureList(data, mergeSignatures(...known))
}
