import type { ContractExpiry, ContractObserver, SavedContractTemplate } from './records'

export const CONTRACT_MAX_ATTACHMENTS = 5
/** Of one attachment, and of all attachments of a send together. */
export const CONTRACT_ATTACHMENT_MAX_BYTES = 10 * 1024 * 1024
export const CONTRACT_MAX_OBSERVERS = 20
/** Signers of one send of separate copies. */
export const CONTRACT_MAX_BATCH = 200
/** Followed by a person's id: the role of a signer who gets a signature page added to the document. */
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
  /** Separate copies, by role id: who takes that other signer role in every copy. */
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

/** What became of the signer at `index` of `people`. */
export type SendItem = { index: number } & (({ ok: true } & SentCopyReceipt) | { ok: false; code: string })

export interface SendResult {
  groupId: string
  total: number
  created: number
  failed: number
  items: SendItem[]
  /** All signers share one copy, and with it one failure. */
  sharedCopy?: boolean
}

export interface EmailDraft {
  draftId: string
  draftRevision: number
  setup: SendSetup
  /** As it was when the draft was saved. */
  template: SavedContractTemplate
  /** The send that was recorded. */
  attempt: { draftRevision: number; at: string } | null
  result: SendResult | null
  /** Nobody knows yet what the recorded send has done. */
  uncertain: boolean
  sending: boolean
}

/** A send without a draft; what it leaves out is as in a new form. The key stays through retries. */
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
