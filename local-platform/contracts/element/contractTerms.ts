import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { contractSignatureList, contractStatusOf, haveBothSigned } from '@/elements/records/contract'
import { digestOf } from '../../ground/oneTimeSecrets'
import type { Platform } from '../../platform'
import { lettersOf, underOneName } from '../../workspace/entities/platformFields'

/** The fields of a contract's data that people sign, beside its name. */
const TERMS = ['content', 'file_url', 'file_name'] as const

/**
 * The terms, the signatures, and the template that a contract was made from. On stage these are
 * always the library's.
 */
const SETTLED = [...TERMS, 'signatures', 'status', 'sharedSourceElementId']

/**
 * These are dropped: `templateId` makes pages read a pack's settings, too, and only a stage has
 * `_documentDigest`.
 */
const OF_OTHERS = ['templateid', 'documentdigest']

/** A contract element, stored or on a stage. */
type ContractRecord = Readonly<AnyRecord>

/** A contract's data with one spelling for each `SETTLED` field, and without `OF_OTHERS`. */
export function readContractData(data: unknown): AnyRecord {
  const fields = Object.entries(underOneName(SETTLED, recordOf(data)))
  return Object.fromEntries(fields.filter(([name]) => !OF_OTHERS.includes(lettersOf(name))))
}

/** The data that a page has sent, with the `SETTLED` fields of the stored contract. */
export const withSettled = (sent: unknown, stored: unknown): AnyRecord => {
  const settled = readContractData(stored)
  return {
    ...readContractData(sent),
    ...Object.fromEntries(SETTLED.map((name) => [name, settled[name]])),
  }
}

/** A digest of all that a signer reads. Files never change, so a key stands for the content. */
export function documentDigestOf({ files }: Pick<Platform, 'files'>, { name, data }: ContractRecord): string {
  const { content, file_url, file_name } = readContractData(data)
  const file = textOf(file_url) && (files.findByUrl(textOf(file_url))?.key ?? textOf(file_url))
  return digestOf(JSON.stringify([textOf(name), textOf(content), file, textOf(file_name)]))
}

/** Nobody declares a contract signed: that follows from its signatures. */
export function nextContractStatus(data: AnyRecord, before: AnyRecord): unknown {
  const status = contractStatusOf(data)
  if (haveBothSigned(data)) return 'completed'
  if (contractSignatureList(data).length > 0) return status === 'pending' ? status : 'signed'
  return status === 'draft' || status === 'pending' ? data.status : before.status
}
