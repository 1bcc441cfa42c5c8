/** Contracts that are launched in a live session: every participant signs a copy of their own. */
import type { ContractExpiry, ContractRecipientView, ContractSettings } from './records'

/** All copies of one launch share such an id. */
export const isLiveContractGroupId = (value: unknown): value is string =>
  typeof value === 'string' && /^live:[a-f0-9]{40}$/.test(value)

/** The name under which the room's pen and laser know a shared launch. */
export const contractMarksIdOf = (groupId: string) => `contract:${groupId}`

export interface LiveLaunchRequest {
  templateId: string
  templateRevision: number
  /** The signer role that every participant takes. */
  roleId: string
  expiresAt: ContractExpiry
  sendOptions: { notifyHost: boolean }
  /** By team role id: another member than the template names, or null for nobody. */
  teamAssignments?: Record<string, string | null>
}

export interface LiveLaunchReceipt {
  groupId: string
  created: number
  failed: number
  items: { ok: boolean; copyId?: string }[]
}

/** A copy in its participant's own list. */
export interface OwnLiveCopy {
  copyId: string
  groupId: string
  revision: number
  name: string
  displaySize?: ContractSettings['displaySize']
}

/** A launched contract with those who are there, have not signed it, and have left no address to send it to. */
export interface UnsignedLaunch {
  title: string
  names: readonly string[]
}

/** A copy as somebody sees it who runs the room and does not sign. */
export type CohostContractView = Pick<
  ContractRecipientView,
  'document' | 'fields' | 'signatures' | 'recipients' | 'amendments'
>

/** Where the leader is: a page counted from 0, how far down that page, and the zoom factor. */
export interface ContractSharePosition {
  page: number
  offset: number
  zoom: number
}

export interface ContractShareView extends ContractSharePosition {
  groupId: string
  /** Viewers follow again when this time changes. */
  at: number
  leaderName?: string
  leaderParticipantId?: string
}

/** The launch that a stage shows. */
export interface LiveContractShare extends ContractShareView {
  sessionId?: string
  title: string
  /** When it was shared, by the room's clock. */
  sharedAt?: number
}
