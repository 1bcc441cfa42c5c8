import { type AnyRecord, isRecord } from '@protocol/fields'
import { signatureOfParty } from '@/elements/records/contract'
import type { Platform } from '../../platform'
import { type Colleague, isKeptFromVisits } from '../rooms/pastMeetings'
import { dataForOthers } from './libraryRecords'

/** An element of the library as a colleague gets it: in a clinic, whoever has signed a contract may be a patient. */
export function withoutPatients<Element extends AnyRecord>(
  platform: Pick<Platform, 'records'>,
  colleague: Colleague,
  element: Element,
): Element {
  const { type, data } = element
  const isSigned = type === 'contract' && isRecord(data) && signatureOfParty(data, 'participant')
  if (!isSigned || !isKeptFromVisits(platform, colleague)) return element
  return { ...element, data: dataForOthers({ type, data }) }
}
