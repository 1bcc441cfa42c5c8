import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { contractSignatureList, contractStatusOf, haveBothSigned } from '@/elements/records/contract'
import { digestOf } from '../../ground/oneTimeSecrets'
import type { Platform } from '../../platform'
import { lettersOf, underOneName } from '../../workspace/entities/platformFields'

/** The fields of a contract's data that people sign, beside its name. */
const TERMS = ['content', 'file_url', 'file_name'] as const

/** What a page can't say about a contract: what is signed, who has signed it, and whose template it was made from. */
const SETTLED = [...TERMS, 'signatures', 'status', 'sharedSourceElementId']

/** What makes pages read a pack's settings as well, and what only a stage says. */
const OF_OTHERS = ['templateid', 'documentdigest']

/** A contract element, stored or on a stage. */
type ContractRecord = Readonly<AnyRecord>

/** A contract's data with one spelling of all that matters, and without a pack's settings that could say otherwise. */
export function readContractData(data: unknown): AnyRecord {
  const fields = Object.entries(underOneName(SETTLED, recordOf(data)))
  return Object.fromEntries(fields.filter(([name]) => !OF_OTHERS.includes(lettersOf(name))))
}

/** The data that a page sent, with everything that has been settled as the library has it. */
export const withSettled = (sent: unknown, stored: unknown): AnyRecord => {
  const settled = readContractData(stored)
  return {
    ...readContractData(sent),
    ...Object.fromEntries(SETTLED.map((name) => [name, settled[name]])),
  }
}

/** Stands for all that a signer reads. An own file never changes, so its key is as good as its content. */
export function documentDigestOf({ files }: Pick<Platform, 'files'>, { name, data }: ContractRecord): string {
  const { content, file_url, file_name } = readContractData(data)
  const file = textOf(file_url) && (files.findByUrl(textOf(file_url))?.key ?? textOf(file_url))
  return digestOf(JSON.stringify([textOf(name), textOf(content), file, textOf(file_name)]))
}

/** Nobody declares a contract signed: that follows from its signatures. */
export function statusOf(data: AnyRecord, before: AnyRecord): unknown {
  const status = contractStatusOf(data)
  if (haveBothSigned(data)) return 'completed'
  if (contractSignatureList(data).length > 0) return status === 'pending' ? status : 'signed'
  return status === 'draft' || status === 'pending' ? data.status : before.status
}
