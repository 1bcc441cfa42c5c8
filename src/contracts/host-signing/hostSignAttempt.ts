import type {
  ContractSignCommand,
  ContractSignValue,
  SignatureImageReceipt,
} from '@protocol/contracts/records'
import type { SavedSignatureKind, SignatureProfileChange } from '@protocol/contracts/savedSignatures'
import type { SigningForm } from '../signing/dialog/signingForm'
import type { CheckedValue } from '../signing/session/readSigningDetails'

/** A copy as the caller has listed it. */
export interface HostSignCopy {
  id: string
  revision: number
  title: string
}

/** What the dialog's inputs hold. */
export interface HostSignForm extends SigningForm {
  timeZone: string
}

/** A checked signature, ready for any copy with the same terms. */
export interface HostSignPlan {
  value: Omit<ContractSignValue, 'values'> & { values: Record<string, CheckedValue> }
  /** By digest. */
  drawings: Map<string, Blob>
  terms: string
}

/** How far the signing of one copy has come. Once the command is built, only that command is sent. */
export interface CopyAttempt {
  /** By digest; they hold for `uploadRevision` only. */
  uploads: Map<string, SignatureImageReceipt>
  uploadRevision?: number
  command?: ContractSignCommand
  done?: boolean
}

/** All that must outlive the dialog, so that a retry repeats requests and never makes new ones. */
export interface HostSignAttempt extends CopyAttempt {
  /** Identifies the revision and the value that `command` was built for. */
  fingerprint?: string
  input?: HostSignForm
  /** There once the first copy is signed. */
  plan?: HostSignPlan
  /** The other copies of a launch, by id. */
  group: Map<string, CopyAttempt>
  profileSaves: Partial<
    Record<SavedSignatureKind, { marker: string; command: SignatureProfileChange; isSaved?: boolean }>
  >
}

/** Keep one for each copy and revision, and hand it to every opening of the dialog. */
export const createHostSignAttempt = (): HostSignAttempt => ({
  uploads: new Map(),
  group: new Map(),
  profileSaves: {},
})
