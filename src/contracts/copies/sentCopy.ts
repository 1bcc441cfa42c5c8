import { isRevision } from '@protocol/contracts/formats'
import type { ContractCopy } from '@protocol/contracts/records'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import type { CopyChanges } from '../library/actions/copyChanges'

/** A copy that can be changed: every change names the revision that it was made on. */
export type SentCopy = ContractCopy & { revision: number }

export const isSentCopy = (copy: ContractCopy): copy is SentCopy => isRevision(copy.revision)

/** What every dialog about one copy is given. */
export interface CopyDialogProps {
  copy: SentCopy
  api: ContractManagerApi
  changes: CopyChanges
  onClose: () => void
}
