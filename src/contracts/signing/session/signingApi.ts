import type { SignatureImageReceipt } from '@protocol/contracts/records'
import { ContractsApiError } from '../../core/client/errors'
import type { RecipientEmailApi } from '../../core/client/retry'
import type { ContractRecipientOperations } from '../../core/operations/recipientOperations'

type Operations<Needed extends keyof ContractRecipientOperations> = Pick<
  ContractRecipientOperations,
  Needed
> &
  Partial<ContractRecipientOperations>

/** Without these no copy can be signed. */
export const SIGNING_OPERATIONS = [
  'getRecipientView',
  'readDocumentPdf',
  'readFinalPdf',
  'uploadSignatureImage',
  'submitCommand',
] as const

/** What a signing session asks of a client. A link's session also needs `requestCode` and `verifyCode`. */
export type SigningApi = Operations<(typeof SIGNING_OPERATIONS)[number]>

/** The client of a participant in a live meeting, whose right to a copy comes from the admission. */
export interface LiveSigningApi
  extends Omit<SigningApi, 'uploadSignatureImage'>, Partial<Pick<RecipientEmailApi, 'saveRecipientEmail'>> {
  uploadSignatureImage: (
    copyId: string,
    blob: Blob,
    options: { requestKey: string; signal?: AbortSignal },
  ) => Promise<SignatureImageReceipt>
}

/** Fails with a code of the session's own. Such an error has no status, so nobody takes it for a lost answer. */
export function insist(isMet: unknown, code: string): asserts isMet {
  if (!isMet) throw new ContractsApiError(code)
}
