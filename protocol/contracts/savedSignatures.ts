import type { ContractFieldMetadata, SignatureFont } from './records'

/** The largest PNG that a saved signature may be. */
export const SIGNATURE_IMAGE_MAX_BYTES = 64 * 1024
export const MAX_SAVED_SIGNATURES = 40
export const SAVED_SIGNATURE_KINDS = ['signature', 'initials'] as const

export type SavedSignatureKind = (typeof SAVED_SIGNATURE_KINDS)[number]

/** A signature or initials that a user keeps; `image` is a PNG in base64. */
export type SavedSignatureEntry = { id: string; kind: SavedSignatureKind; label: string } & (
  | { method: 'typed'; text: string; font: SignatureFont }
  | { method: 'drawn' | 'uploaded'; mimeType: 'image/png'; image: string }
)

export interface ContractSignatureProfile {
  version: number
  operationEpoch: number
  entries: SavedSignatureEntry[]
  defaultSignatureId?: string | null
  defaultInitialsId?: string | null
}

export type NewSavedSignature = { kind: SavedSignatureKind; label: string } & (
  | { text: string; font: SignatureFont }
  | { method: 'drawn' | 'uploaded'; image: string }
)

/** A change names the profile that it was made on, and has a key that stays through its retries. */
export type SignatureProfileChange = {
  expectedVersion: number
  operationEpoch: number
  requestKey: string
} & (NewSavedSignature | { label?: string; makeDefault?: boolean; replacementDefaultId?: string })

/** The values that a signing host's form starts with. */
export interface HostSigningDefaults {
  user: { name?: string; email?: string; timezone?: string; phone?: string; companyName?: string }
  profile: ContractSignatureProfile
  fieldMetadata: ContractFieldMetadata
}
