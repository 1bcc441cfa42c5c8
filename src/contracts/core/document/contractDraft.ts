import {
  type ContractPageSize,
  type ContractSettings,
  type ContractTemplateRole,
  type ContractViewField,
  HOST_DETAILS,
  type HostDetail,
} from '@protocol/contracts/records'
import { choiceOf, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'

/** What signers agree to, unless the contract has a text of its own. */
export const DEFAULT_CONSENT_TEXT = text(
  'I reviewed this contract and its amendments and agree to sign electronically.',
)
export const CONSENT_TEXT_MAX_LENGTH = 1000
const PLACEHOLDER_MAX_LENGTH = 200

/** One color for each role that a contract can have. */
export const CONTRACT_ROLE_COLORS: readonly string[] = `
  #2563eb #9333ea #0f766e #be123c #b45309 #4338ca #0369a1 #a21caf #15803d #c2410c
  #4d7c0f #475569 #7e22ce #0e7490 #9f1239 #92400e #1e40af #047857 #6d28d9 #334155`
  .trim()
  .split(/\s+/)

/** A field as the editor holds it. On the wire, its placeholder and host detail travel in `fieldMetadata`. */
export interface ContractField extends ContractViewField {
  hostDetail?: HostDetail | ''
}

/** A contract that is being edited. */
export interface ContractDraft {
  name: string
  isTemplate: boolean
  folderId: string
  templateId?: string
  templateRevision?: number
  document: { storageKey: string; sha256: string; pages: ContractPageSize[] } | null
  fields: ContractField[]
  expiresAt: string | null
  expiresInDays?: number
  /** In signing order. */
  recipients: ContractTemplateRole[]
  settings: ContractSettings
}

/** A saved template or an earlier draft; whatever it lacks takes the default. */
export interface DraftSource extends Partial<Omit<ContractDraft, 'document' | 'recipients' | 'settings'>> {
  document?: Partial<ContractDraft['document']>
  recipients?: readonly ({ roleId: string } & { [Member in keyof ContractTemplateRole]?: unknown })[]
  settings?: Partial<ContractSettings>
  fieldMetadata?: Record<string, { placeholder?: string; hostDetail?: string }>
}

/** A fresh id for a role or a field. */
export const newContractId = (prefix: string): string => `${prefix}:${crypto.randomUUID()}`

const DEFAULT_SETTINGS: ContractSettings = {
  sequential: false,
  allowProposals: false,
  signatureMethod: 'either',
  displaySize: 'modal',
}

function readRole(role: NonNullable<DraftSource['recipients']>[number], index: number): ContractTemplateRole {
  const kind = choiceOf(role.kind || (index === 0 && 'host'), ['host', 'team'], 'signer')
  const usualColor = CONTRACT_ROLE_COLORS[index % CONTRACT_ROLE_COLORS.length] ?? ''
  return {
    roleId: role.roleId,
    identityKey: textOf(role.identityKey) || `role:${role.roleId}`,
    name: textOf(role.name),
    email: textOf(role.email),
    kind,
    ...(kind === 'team' && { memberUserId: textOf(role.memberUserId) }),
    color: choiceOf(role.color, CONTRACT_ROLE_COLORS, usualColor),
  }
}

/** An earlier draft has no metadata: its fields carry both values themselves. */
function readField(field: ContractField, metadata: unknown, roles: ContractTemplateRole[]): ContractField {
  if (field.type !== 'text') return { ...field, hostDetail: '' }
  const { placeholder, hostDetail } = metadata ? recordOf(metadata) : field
  const isHosts = roles.some(({ roleId, kind }) => roleId === field.roleId && kind === 'host')
  return {
    ...field,
    ...(typeof placeholder === 'string' && { placeholder: placeholder.slice(0, PLACEHOLDER_MAX_LENGTH) }),
    hostDetail: isHosts ? choiceOf(hostDetail, HOST_DETAILS, '') : '',
  }
}

/** A complete draft: a blank one with the roles Host and Signer, or an independent copy of the source. */
export function createContractDraft(
  source: DraftSource | null,
  host: { roleId?: string; identityKey?: string; email?: string } = {},
): ContractDraft {
  const { fieldMetadata, ...given } = structuredClone(source ?? {})
  const roles = given.recipients ?? [
    { ...host, roleId: host.roleId || newContractId('host'), name: 'Host', kind: 'host' },
    { roleId: newContractId('signer'), name: 'Signer', kind: 'signer' },
  ]
  const recipients = roles.map(readRole)
  return {
    name: '',
    isTemplate: false,
    folderId: '',
    expiresAt: null,
    ...given,
    document: given.document ? { storageKey: '', sha256: '', pages: [], ...given.document } : null,
    fields: (given.fields ?? []).map((field) => readField(field, fieldMetadata?.[field.id], recipients)),
    recipients,
    settings: { ...DEFAULT_SETTINGS, ...given.settings },
  }
}

/** Moves a role to another place in the signing order. It changes the draft: call it inside an edit. */
export function moveContractRole(draft: ContractDraft, roleId: string, index: number): ContractDraft {
  const { recipients } = draft
  const position = recipients.findIndex((role) => role.roleId === roleId)
  if (position >= 0 && index >= 0 && index < recipients.length)
    recipients.splice(index, 0, ...recipients.splice(position, 1))
  return draft
}
