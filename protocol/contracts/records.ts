/** The records that travel between pages and the contracts service. Times are ISO texts, digests SHA-256 in lowercase hex. */

export const CONTRACT_FIELD_KINDS = ['signature', 'initials', 'date', 'email', 'text', 'checkbox'] as const
export const CONTRACT_ROLE_KINDS = ['host', 'signer', 'team'] as const
export const SIGNATURE_METHODS = ['typed', 'drawn', 'either'] as const
export const SIGNATURE_FONTS = ['script', 'serif', 'sans'] as const
export const HOST_DETAILS = ['legalName', 'email', 'phone', 'company', 'timeZone'] as const
/** While a copy has one of these, it can be signed. */
export const OPEN_COPY_STATUSES = ['sent', 'partially_signed', 'changes_requested'] as const
/** The copies that a library lists. A signer may also meet "deleted". */
export const LISTED_COPY_STATUSES = [...OPEN_COPY_STATUSES, 'completed', 'expired'] as const
export const ARTIFACT_STATUSES = ['none', 'pending', 'ready', 'failed'] as const
export const RECIPIENT_STATUSES = ['signed', 'next', 'ready', 'waiting'] as const
export const FINAL_COPY_EMAIL_STATUSES = ['accepted', 'queued', 'preparing', 'failed', 'unavailable'] as const

export type ContractFieldType = (typeof CONTRACT_FIELD_KINDS)[number]
export type ContractRoleKind = (typeof CONTRACT_ROLE_KINDS)[number]
export type SignatureMethod = (typeof SIGNATURE_METHODS)[number]
export type SignatureFont = (typeof SIGNATURE_FONTS)[number]
export type HostDetail = (typeof HOST_DETAILS)[number]
export type ListedCopyStatus = (typeof LISTED_COPY_STATUSES)[number]
export type ContractCopyStatus = ListedCopyStatus | 'deleted'
export type ArtifactStatus = (typeof ARTIFACT_STATUSES)[number]
/** When the signing links end; null for never. */
export type ContractExpiry = string | null

/** The size of a page at scale 1, in points, as it is shown: after turning and cropping. */
export interface ContractPageSize {
  width: number
  height: number
}

/** A field on a page. Its place and size are fractions of the page, from the top left corner. */
export interface ContractWireField {
  id: string
  type: ContractFieldType
  roleId: string
  required: boolean
  /** Counts from 0. */
  page: number
  x: number
  y: number
  width: number
  height: number
  label?: string
}

/** A field as a signer gets it; only text fields have a placeholder. */
export interface ContractViewField extends ContractWireField {
  placeholder?: string
}

export type ContractFieldMetadata = Record<string, { placeholder?: string; hostDetail?: HostDetail }>

export interface ContractTemplateRole {
  roleId: string
  identityKey: string
  name: string
  /** Empty when unknown. */
  email: string
  kind: ContractRoleKind
  color: string
  /** Team roles only: who signs. */
  memberUserId?: string
}

export interface ContractSettings {
  sequential: boolean
  allowProposals: boolean
  signatureMethod: SignatureMethod
  displaySize: 'modal' | 'fullscreen'
  /** Only when it differs from the default agreement. */
  consentText?: string
}

/** A library template or a one-off contract, as it is saved and read. */
export interface ContractTemplate {
  name: string
  isTemplate: boolean
  folderId: string
  /** With `templateRevision`: the saved template that this one replaces. */
  templateId?: string
  templateRevision?: number
  expiresAt: ContractExpiry
  /** In place of a date: how many days the links of each copy work, counted from when it is sent. */
  expiresInDays?: number
  document: { storageKey: string; sha256: string; pages: ContractPageSize[] }
  /** In signing order. */
  recipients: ContractTemplateRole[]
  fields: ContractWireField[]
  fieldMetadata: ContractFieldMetadata
  settings: ContractSettings
}

/** A template as it is read back. */
export interface SavedContractTemplate extends ContractTemplate {
  templateId: string
  templateRevision: number
  document: ContractTemplate['document'] & { documentId: string }
}

export interface ContractFolder {
  id: string
  name: string
}

/** The receipt of an uploaded PDF. */
export interface ContractDocument {
  documentId: string
  storageKey: string
  sha256: string
  pages: ContractPageSize[]
}

/** One page of a list; `nextCursor` is the id of its last item while there are more. */
export interface ContractPage<Item> {
  items: Item[]
  nextCursor: string | null
}

/** A template or an unsent email draft as the library lists it. */
export interface ContractTemplateRow {
  id: string
  folderId: string
  title: string
  templateRevision: number | null
  status: 'Draft'
  source: 'Uploaded PDF' | null
  recipients: { name: string; email: string | null; roleKind?: ContractRoleKind }[]
  totalSigners: number
  signedCount: 0
  copies: never[]
  updatedAt: string
  isTemplate?: boolean
  emailDraft?: boolean
  activeInSession?: boolean
}

/** Somebody who signs a sent copy, as the library lists them. */
export interface ContractCopyRecipient {
  name: string
  email: string | null
  emailEditable?: boolean
  roleId: string
  roleName?: string
  roleKind?: ContractRoleKind
  /** Counts from 1. */
  order: number
  status: (typeof RECIPIENT_STATUSES)[number]
  signed: boolean
  signedAt: string | null
  proposal: { id: string; status: 'open'; createdAt: string } | null
}

/** Gets the mails of a copy and signs nothing. */
export interface ContractObserver {
  name: string
  email: string
}

/** Counts over all copies that were sent together, also those on other pages of the list. */
export interface ContractGroupSummary {
  total: number
  completed: number
  changesRequested: number
  partiallySigned: number
  expired: number
  signersSigned?: number
  newLinkRequested?: number
}

/** A sent copy as the library lists it. */
export interface ContractCopy {
  id: string
  templateId: string
  title: string
  status: ListedCopyStatus
  artifactStatus?: ArtifactStatus
  source: 'Uploaded PDF' | null
  sourceName?: string
  /** Begins with "email:", "email-shared:" or "live:"; any other group was sent by copied link. */
  groupId: string
  groupSummary?: ContractGroupSummary
  sentAt?: string
  /** Sent back as `tokenGeneration` when the links are renewed. */
  linkGeneration?: number
  linkRequestedAt?: string | null
  /** Who has left the team before signing, so that nobody else can complete the copy. */
  lostSigner?: string
  updatedAt: string
  expiresAt: ContractExpiry
  editable?: boolean
  sequential?: boolean
  /** The role that is taken by a different person in each copy of a group. */
  participantRoleId?: string
  /** The live session that the copy was sent from. */
  sourceContext?: { roomId: string; sessionId: string }
  revision: number | null
  recipients: ContractCopyRecipient[]
  observers: ContractObserver[]
  signedCount: number
  totalSigners: number
  copies: never[]
}

export interface TypedMark {
  method: 'typed'
  text: string
  font: SignatureFont
}

export interface DrawnMark {
  method: 'drawn'
  sha256: string
  mimeType: 'image/png'
}

/** What stands in a signed field: a text, a tick, or a signature. */
export type ContractFieldValue = string | boolean | null | TypedMark | DrawnMark

/** One role's signature on a copy; `values` go by field id. */
export interface ContractSignatureRecord {
  roleId: string
  legalName?: string
  signerEmail?: string
  signedAt?: string
  values: Record<string, ContractFieldValue>
}

interface ContractViewRecipient {
  roleId: string
  name: string
  email?: string | null
  roleKind?: ContractRoleKind
}

/** The final signed PDF; a ready one names its revision and digest. */
export interface ContractArtifact {
  status: ArtifactStatus
  revision?: number
  sha256?: string
}

interface ContractView {
  id: string
  revision: number
  name: string
  document: { sha256: string; pages: ContractPageSize[] }
  sequential: boolean
  signatureMethod: SignatureMethod
  expiresAt: ContractExpiry
  amendments: string
  /** The role that the reader signs as. */
  recipientRoleId: string
  consentText?: string
  recipients: ContractViewRecipient[]
  fields: ContractViewField[]
  signatures: ContractSignatureRecord[]
}

/**
 * What a signer's link shows. The client accepts any text as a status; the signing session checks
 * it.
 */
export interface ContractRecipientView extends ContractView {
  status: ContractCopyStatus
  /** Somebody has left the sender's team before signing: whoever signs the copy signs in vain. */
  hasLostSigner?: boolean
  allowProposals: boolean
  artifact?: ContractArtifact
  /** Where the signer is sent afterwards. */
  redirect?: { url: string; target: 'same' | 'new' }
  /** The mail that brings this signer the final PDF. */
  finalCopyEmail?: { status: (typeof FINAL_COPY_EMAIL_STATUSES)[number] }
}

/** What a host or team member sees who signs in the application. */
export interface ContractHostSignView extends ContractView {
  status: ListedCopyStatus
  canSign: boolean
  /** Why not, as a code. */
  reason?: string | null
}

export interface HostSignEligibility {
  copyId: string
  revision: number
  canSign: boolean
  reason: string | null
}

/** A live copy in the list of a team member who signs it. */
export interface ContractTeamCopy {
  id: string
  groupId: string
  revision: number
  title: string
  status: ListedCopyStatus
  participantRoleId?: string
  recipients: ContractCopyRecipient[]
}

export interface SignatureImageReceipt {
  storageKey: string
  sha256: string
  mimeType: 'image/png'
}

/** What a signer sends. Dates are the server's to fill; a drawn mark names its upload. */
export interface ContractSignValue {
  legalName: string
  signerEmail: string
  timeZone: string
  consent: true
  values: Record<string, string | boolean | TypedMark | (DrawnMark & { storageKey: string })>
}

export interface ContractSignCommand {
  requestKey: string
  revision: number
  value: ContractSignValue
  /** How many signatures the copy had when the signer read it. */
  readSignatures?: number
}

/** A repeat sends the same key and the same value. */
export type ContractCommand =
  | ({ type: 'sign' } & ContractSignCommand)
  | { type: 'propose'; requestKey: string; revision: number; value: { text: string } }

export interface ContractCommandReceipt {
  id: string
  requestKey: string
  type: 'sign' | 'propose'
  revision: number
  status: ContractCopyStatus
  at: string
}

/** What a signing link shows before the email code is entered. */
export interface SignerIntro {
  contractName: string
  senderName: string
  senderCompany: string
  brandColor: string
  maskedEmail: string
  /** About the code that was mailed to the signer, while it is valid. */
  sentCode?: { expiresInSeconds: number; resendAfterSeconds: number }
}

/** What an expired or replaced link still tells. */
export interface LinkRecovery {
  contractName: string
  senderName: string
  senderCompany?: string
  brandColor: string
  expiresAt: ContractExpiry
  canRequest: boolean
  requestedAt: string | null
}

/** A change that a signer asks for. */
export interface ContractProposal {
  id: string
  name: string
  text: string
  createdAt: string
}

/** A revision that an edit or an amendment has closed. */
export interface ContractHistoryItem {
  revision: number
  closedAt: string
  change: string
  order: string[]
  amendments: string
  amendmentsSha256: string | null
  signed: { roleId: string; name: string; legalName: string; signedAt: string }[]
}

/** What an edit of a sent copy may change. */
export interface ContractCopyEdit {
  fields: ContractViewField[]
  roleIds: string[]
  settings: Omit<ContractSettings, 'consentText'>
  expiresAt: ContractExpiry
  /** When the links ended as the editor was opened: an untouched expiry leaves a colleague's renewal as it is. */
  openedExpiresAt?: ContractExpiry
}
