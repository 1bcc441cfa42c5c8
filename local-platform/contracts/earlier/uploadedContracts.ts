import { type AnyRecord, listOf, recordOf } from '@protocol/fields'
import { Refusal } from '../../ground/refusal'
import { entityKind } from '../../workspace/entities/entityRules'
import type { EntityWrite } from '../../workspace/entities/entityWrites'
import { lettersOf, underOneName } from '../../workspace/entities/platformFields'

/** Contracts that were uploaded as a document, for one signer. */
export const UPLOADED_CONTRACTS = entityKind('contract')

/** Only the platform writes these fields of a signer. They are removed from what pages send. */
const EVIDENCE = [
  'signaturedata',
  'signaturetype',
  'ipaddress',
  'geolocation',
  'signedat',
  'documentsha256',
  'isaddressproved',
]

/** Also a form that was opened before the signature came must not write over it. */
export function needUnlocked({ status }: AnyRecord) {
  if (status === 'signed' || status === 'expired')
    throw new Refusal(409, 'This contract is locked and can no longer be changed.')
}

const withoutEvidence = (signer: unknown) =>
  Object.fromEntries(Object.entries(recordOf(signer)).filter(([name]) => !EVIDENCE.includes(lettersOf(name))))

export function reviseUploadedContract({ content, stored }: EntityWrite): AnyRecord {
  if (stored) needUnlocked(stored)
  const { signers, ...fields } = underOneName(['signers'], content)
  return signers === undefined ? fields : { ...fields, signers: listOf(signers).map(withoutEvidence) }
}
