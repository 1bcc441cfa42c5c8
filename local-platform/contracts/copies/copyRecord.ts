import type {
  ArtifactStatus,
  ContractExpiry,
  ContractFieldMetadata,
  ContractObserver,
  ContractPageSize,
  ContractProposal,
  ContractRoleKind,
  ContractSettings,
  ContractSignatureRecord,
  ContractViewField,
} from '@protocol/contracts/records'
import { dueKind } from '../../ground/dueWork'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { PersonKey } from '../../live/people/personKey'

/** Somebody who signs a copy. */
export interface Party {
  roleId: string
  roleName: string
  kind: ContractRoleKind
  color: string
  name: string
  email: string | null
  /** False when the address belongs to an account or a registration. */
  isEmailEditable: boolean
  /** Of a host or team role: the user who signs it in the application. */
  userId?: string
  /** Of a live copy: who signs it in the room. */
  participantId?: string
  /**
   * The address by which the room knows that person, from their account or registration. Their link
   * goes there if they haven't signed by the end.
   */
  knownEmail?: string
}

/** How a signer has proved who they are: by link and email code, by signing in, or by a room's admission. */
export type SigningRoad = 'link' | 'account' | 'room'

export interface Signature extends Required<ContractSignatureRecord> {
  timeZone: string
  road: SigningRoad
  /** Of somebody who signed in a room: the address of their account, once they had proved it. */
  accountEmail?: string
  /** The network address that the signature came from. */
  address: string
  /** The generation of the links that worked when this was signed. */
  linkGeneration?: number
  /**
   * Names of others who signed after this signer had opened the page. Anybody can write other words
   * in place of a name.
   */
  unseen?: readonly string[]
}

export interface Sender {
  userId: string
  name: string
  email: string
  company: string
  brandColor: string
}

/** What the invitations of a copy say and carry. */
interface CopyMail {
  subject: string
  message: string
  notifyHost: boolean
  files: { name: string; key: string }[]
}

/** A contract that was sent. Its status is not stored: `statusOf` derives it. */
export interface Copy {
  ownerId: string
  templateId: string
  groupId: string
  /** Names the copy within its group, so that a repeated send finds it. */
  creationKey: string
  /** The role that each copy of the group gives to another person. */
  participantRoleId?: string
  /** Of a live copy: its room by the key that pages know it by, and its session. */
  roomId?: string
  sessionId?: string
  /** Of a live copy: the account and the registration of its receiver. Guests have none. */
  personKeys?: readonly PersonKey[]
  sourceName?: string
  title: string
  sender: Sender
  mail: CopyMail
  observers: ContractObserver[]
  redirect?: { url: string; target: 'same' | 'new' }
  /** `sourcePages` counts the upload; signature pages may follow. */
  document: { fileId: string; sha256: string; pages: ContractPageSize[]; sourcePages: number }
  revision: number
  /** In signing order. */
  parties: Party[]
  fields: ContractViewField[]
  fieldMetadata: ContractFieldMetadata
  settings: ContractSettings
  expiresAt: ContractExpiry
  amendments: string
  signatures: Signature[]
  /** The open ones. */
  proposals: (ContractProposal & { roleId: string })[]
  /** Only links of this generation open the copy. */
  linkGeneration: number
  linkRequestedAt: string | null
  artifact: { status: ArtifactStatus; fileId?: string; sha256?: string }
  isDeleted: boolean
}

export type StoredCopy = Stored<Copy>

/** The signed PDF of a copy, due from its last signature on. */
export const FINAL_PDF = dueKind<{ copyId: string }>('contract-final-pdf')

export const COPIES = recordKind<Copy>('contract-copy', [
  ['groupId', 'creationKey'],
  'sessionId',
  'templateId',
])

/** The pictures that a signer has drawn. */
export const drawingsIn = ({ values }: Pick<Signature, 'values'>): string[] =>
  Object.values(values).flatMap((value) =>
    typeof value === 'object' && value?.method === 'drawn' ? [value.sha256] : [],
  )

/** The pictures of the drawn signatures on a copy. */
export const drawnDigestsOf = ({ signatures }: Copy): string[] => signatures.flatMap(drawingsIn)

/** Whether a signer has added to what the others sign: a text, or a tick. */
export const hasWrittenTerms = ({ fields }: Copy, { values }: Signature): boolean =>
  fields.some(
    ({ id, type }) => (type === 'text' || type === 'checkbox') && Object.hasOwn(values, id) && values[id],
  )

/** The members that a revision is made of. */
export const REVISION_MEMBERS = [
  'revision',
  'parties',
  'fields',
  'settings',
  'amendments',
  'signatures',
] as const

/** A revision that an edit or an amendment has closed, with the signatures that it had. */
export type ClosedRevision = Pick<Copy, (typeof REVISION_MEMBERS)[number]> & {
  copyId: string
  change: string
}

export const CLOSED_REVISIONS = recordKind<ClosedRevision>('contract-revision', ['copyId'])

/** One line of a copy's log. */
export const ACTIVITY = recordKind<{ copyId: string; text: string }>('contract-activity', ['copyId'])
