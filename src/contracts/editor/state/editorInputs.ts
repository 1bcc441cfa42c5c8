import type { ContractFolder, ContractTemplate } from '@protocol/contracts/records'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import type { KeyedOptions } from '../../core/client/contractRequest'
import type { DraftSource } from '../../core/document/contractDraft'

export type TemplateReceipt = Awaited<ReturnType<ContractManagerApi['saveTemplate']>>
export type CopyReceipt = Awaited<ReturnType<ContractManagerApi['saveCopyEdit']>>

/** A confirmed save, with what was sent. */
export type SavedContract<Receipt = TemplateReceipt | CopyReceipt> = Receipt & { template: ContractTemplate }

export interface EditorHost {
  roleId?: string
  identityKey?: string
  email?: string
  timeZone?: string
}

/** What an editor starts from, and whom it asks. */
export interface EditorInputs {
  adapters?: Partial<
    Pick<ContractManagerApi, 'uploadPdf' | 'readPdf' | 'createFolder' | 'saveTemplate' | 'listFolders'>
  >
  /** Shown beside the folders that the editor reads itself. */
  folders?: readonly ContractFolder[]
  /** Makes a folder of the same name among the workspace's assets, before the contracts folder is made. */
  createAssetFolder?: (folder: { name: string }) => Promise<unknown>
  host?: EditorHost
  initialTemplate?: DraftSource | null
  initialPdf?: Blob | null
  /** Uploaded as soon as the editor opens. */
  initialFile?: File | null
  /** Edits a copy that was sent: its document and its people are fixed. */
  editingCopy?: boolean
  /** Starts at the expiry. */
  renewExpiry?: boolean
  onSaveCopy?: (template: ContractTemplate, options: KeyedOptions) => Promise<CopyReceipt>
  onSaved?: (saved: SavedContract) => void
}
