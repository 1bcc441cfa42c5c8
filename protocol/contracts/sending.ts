import type { ContractExpiry, ContractObserver, SavedContractTemplate } from './records'

export const CONTRACT_MAX_ATTACHMENTS = 5
/** Of one attachment, and of all attachments of a send together. */
export const CONTRACT_ATTACHMENT_MAX_BYTES = 10 * 1024 * 1024
export const CONTRACT_MAX_OBSERVERS = 20
/** The most signers of one send in separate copies. */
export const CONTRACT_MAX_BATCH = 200
/**
 * Begins the role id of a signer for whom a signature page is added to the document. A person's id
 * follows.
 */
export const ADDED_PAGE_ROLE_PREFIX = 'shared-signer:'

export interface ContractAttachment {
  id: string
  name: string
  size: number
}

/** Where a signer's name and address come from. */
export type SignerBinding =
  | { source: 'external'; name: string; email: string }
  | { source: 'member'; userId: string }
  | { source: 'attendee'; roomId: string; sessionId: string; participantId: string }

export interface SendPerson {
  id: string
  roleId: string
  name: string
  email: string
  binding?: SignerBinding
}

/** Who gets a template, and how. */
export interface SendSettings {
  templateId: string
  templateRevision: number
  /** Separate copies: the role that every signer takes. */
  roleId: string
  people: SendPerson[]
  copyType: 'separate' | 'shared'
  /** Separate copies: the people in the other signer roles, the same in every copy. By role id. */
  shared: Record<string, { name: string; email: string }>
  sequential: boolean
  expiry: ContractExpiry
  fromName: string
  fromEmail: string
  subject: string
  message: string
  notifyHost: boolean
  /** By team role id: the member's user id, or null to leave the role out. */
  teamAssignments: Record<string, string | null>
  redirect: boolean
  url: string
  target: 'same' | 'new'
  files: ContractAttachment[]
  observers: ContractObserver[]
}

/** All that the send form holds, so that a draft reopens where it was left. */
export interface SendSetup extends SendSettings {
  step: number
  newPerson: SendPerson
  observerDraft: ContractObserver
}

/** The copy that a send has made. */
export interface SentCopyReceipt {
  copyId: string
  revision: number
  status: string | null
}

/** The result for the signer at `index` of `people`. */
export type SendItem = { index: number } & (({ ok: true } & SentCopyReceipt) | { ok: false; code: string })

export interface SendResult {
  groupId: string
  total: number
  created: number
  failed: number
  items: SendItem[]
  /** All signers share one copy, so it is made for all of them or for none. */
  sharedCopy?: boolean
}

export interface EmailDraft {
  draftId: string
  draftRevision: number
  setup: SendSetup
  /** As it was when the draft was saved. */
  template: SavedContractTemplate
  /** The send that was recorded. Only its sender may retry it, until they have left the team. */
  attempt: { draftRevision: number; at: string; hasSenderLeft: boolean } | null
  result: SendResult | null
  /** Nobody knows yet what the recorded send has done. */
  uncertain: boolean
  sending: boolean
}

/**
 * A send without a draft. Missing fields have the values of a new form. The key stays the same when
 * it is sent again.
 */
export type SendRequest = Pick<SendSettings, 'templateId' | 'templateRevision'> &
  Partial<Omit<SendSettings, 'expiry' | 'people'>> & {
    requestKey: string
    people: (Pick<SendPerson, 'name' | 'email'> & Partial<SendPerson>)[]
    expiresAt?: ContractExpiry
  }

/** People with an address who attended a room, by session, newest first. */
export interface PastRecipients {
  sessions: { sessionId: string; title: string; startedAt: string; people: ContractObserver[] }[]
}
