/** The window event that asks for the contracts dialog. A panel takes it by cancelling it. */
export const OPEN_CONTRACTS = 'halvo:open-contracts'

/** Makes a folder in the element library, and returns its record. */
export type CreateAssetFolder = (folder: { name: string }) => Promise<unknown>

export interface OpenContractsWish {
  /** Starts a new contract. */
  create?: boolean
  /** The element folder in which it was started. */
  folderId?: string | null
  createAssetFolder?: CreateAssetFolder
  /** Prepares this template's launch or send. It goes before `editTemplateId`. */
  launchTemplateId?: string
  editTemplateId?: string
}

/** Asks for the contracts dialog, and returns whether a panel took the request. */
export const openContracts = (detail: OpenContractsWish = {}): boolean =>
  !window.dispatchEvent(new CustomEvent(OPEN_CONTRACTS, { cancelable: true, detail }))
