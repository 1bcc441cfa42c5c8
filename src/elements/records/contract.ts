import {
  type AnyRecord,
  choiceOf,
  idText,
  isRecord,
  listOf,
  recordOf,
  textOf,
  trimmedTextOf,
} from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'

export const MAX_PROPOSAL_LENGTH = 4000

export const CONTRACT_PARTIES = ['host', 'participant'] as const
export type ContractParty = (typeof CONTRACT_PARTIES)[number]

const STATUSES = ['draft', 'pending', 'signed', 'completed'] as const
export type ContractElementStatus = (typeof STATUSES)[number]

export type DrawnOrTyped = 'drawn' | 'typed'

/** One collected signature. The server sets who signed, when and from where. */
export interface ContractSignature {
  party: ContractParty
  user_id?: string
  user_name: string
  /** The address of the signer's account, if it was proved. */
  user_email?: string
  /** False when nothing but the name says who signed. Older signatures don't tell. */
  is_address_proved?: boolean
  /** A PNG as a data address, or the typed text. */
  signature_data: string
  signature_type?: DrawnOrTyped
  signature_source?: 'in_room_local'
  /** The host's label over the signature, as the signer saw it. */
  label?: string
  signed_at: string
  ip_address?: string
  /** The meeting in which it was given. */
  session_id?: string
  /** Of a shared contract: the text that the signer had on the screen. */
  reviewedContent?: string
  /** A digest of the document that the signer had on the screen. */
  document_digest?: string
  /** The time of the other party's signature that the signer saw on the screen; empty for none. */
  seen_signature?: string
}

export interface ContractSignatureField {
  id: string
  label: string
  role: 'host' | 'guest' | 'witness'
  required: boolean
}

export interface ContractSignatureSettings {
  enabled: boolean
  type: DrawnOrTyped | 'both'
  fields: ContractSignatureField[]
  require_date: boolean
  require_initials: boolean
}

interface ContractElementIntegration {
  /** "none", or the key of an e-signature provider. */
  provider: string
  sync_enabled: boolean
  envelope_id?: string
  sent_at?: string
  last_sync?: string
}

/** The data of a contract element: the host's settings, and what happened to it on stage. */
export interface ContractElement {
  id?: string
  name: string
  content: string
  file_url: string
  file_name: string
  /** The settings until somebody signs; from then on the collected signatures. */
  signatures: ContractSignatureSettings | ContractSignature[]
  mode: 'interactive' | 'static'
  display_mode: 'modal' | 'fullscreen'
  participant_email: string
  allow_proposals: boolean
  integration: ContractElementIntegration
  status?: ContractElementStatus
  sent_for_signature_at?: string
  sent_to_participant_id?: string
  sent_to_user_id?: string
  sent_to_name?: string
  /** What the platform knows the receiver's browser by. */
  sent_to_device?: string
  host_email?: string
  /** Names one showing of a shared contract. */
  contractRunId?: string
  /** On stage: a digest of the name, the text and the file as they are shown. */
  _documentDigest?: string
  sharedSourceElementId?: string | null
  sharedContractTemplate?: boolean
  requiresSignatureInvite?: boolean
  readOnlyTemplate?: boolean
  /** The server's word on whether this viewer is the one who signs. */
  canSign?: boolean
  /** These two mark what an update of a shared contract is for. They are never stored. */
  _sendForSignature?: boolean
  _termsSave?: boolean
}

type Contract = Partial<ContractElement>

export interface Signer {
  participantId?: string | null
  userId?: string | null
}

const DEFAULT_FIELDS = [
  { id: 'host', label: 'Host signature', role: 'host' },
  { id: 'guest', label: 'Guest signature', role: 'guest' },
]

function readSettings(settings: AnyRecord): ContractSignatureSettings {
  const fields = Array.isArray(settings.fields) ? settings.fields.map(recordOf) : DEFAULT_FIELDS
  return {
    enabled: settings.enabled !== false,
    type: choiceOf(settings.type, ['drawn', 'typed'], 'both'),
    fields: fields.map((field: AnyRecord, index) => ({
      id: idText(field.id) || String(index),
      label: textOf(field.label),
      role: choiceOf(field.role, ['host', 'witness'], 'guest'),
      required: field.required !== false,
    })),
    require_date: settings.require_date !== false,
    require_initials: settings.require_initials === true,
  }
}

/** A contract's data with every setting filled in. Collected signatures and unknown keys stay as they are. */
export function readContract(value: unknown): ContractElement {
  const data = recordOf(value)
  const integration = recordOf(data.integration)
  const signatures = contractSignatureList(data)
  return {
    ...data,
    name: textOf(data.name),
    content: textOf(data.content),
    file_url: textOf(data.file_url),
    file_name: textOf(data.file_name),
    signatures: signatures.length > 0 ? signatures : readSettings(recordOf(data.signatures)),
    mode: data.mode && data.mode !== 'interactive' ? 'static' : 'interactive',
    display_mode: data.display_mode && data.display_mode !== 'modal' ? 'fullscreen' : 'modal',
    participant_email: textOf(data.participant_email),
    allow_proposals: data.allow_proposals === true,
    integration: {
      ...integration,
      provider: textOf(integration.provider) || 'none',
      sync_enabled: integration.sync_enabled === true,
    },
  }
}

/** The collected signatures; none while `signatures` still holds the settings. */
export const contractSignatureList = (contract: { signatures?: unknown }): ContractSignature[] =>
  listOf(contract.signatures).filter(
    (entry): entry is ContractSignature => isRecord(entry) && !!choiceOf(entry.party, CONTRACT_PARTIES, null),
  )

/** The settings for signing; null once somebody has signed. */
export const signatureSettingsOf = ({ signatures }: ContractElement) =>
  Array.isArray(signatures) ? null : signatures

/** The ways to sign that a signer is offered, the usual one first. */
export function signatureMethodsOf(contract: ContractElement): [DrawnOrTyped, ...DrawnOrTyped[]] {
  const type = signatureSettingsOf(contract)?.type ?? 'both'
  return type === 'both' ? ['drawn', 'typed'] : [type]
}

export const signatureOfParty = (contract: { signatures?: unknown }, party: ContractParty) =>
  contractSignatureList(contract).find((entry) => entry.party === party)

export const signatureOfOther = (contract: { signatures?: unknown }, party: ContractParty) =>
  contractSignatureList(contract).find((entry) => entry.party !== party)

/**
 * The other party's signature, if this party signed without seeing it. A typed one may hold more
 * than a name.
 */
export function signatureNotSeen(contract: { signatures?: unknown }, party: ContractParty) {
  const [own, other] = [signatureOfParty(contract, party), signatureOfOther(contract, party)]
  return own?.seen_signature === '' && other && timeOf(other) <= timeOf(own) ? other : undefined
}

/** The host's label over a party's signature, if any. Signing copies it from the settings. */
export function labelOfParty(contract: ContractElement, party: ContractParty): string | undefined {
  const role = party === 'host' ? 'host' : 'guest'
  const settings = signatureSettingsOf(contract)
  const label =
    signatureOfParty(contract, party)?.label ?? settings?.fields.find((field) => field.role === role)?.label
  return DEFAULT_FIELDS.some((usual) => usual.label === label) ? undefined : label
}

export const haveBothSigned = (contract: { signatures?: unknown }): boolean =>
  CONTRACT_PARTIES.every((party) => signatureOfParty(contract, party))

export const contractStatusOf = ({ status }: { status?: unknown }): ContractElementStatus =>
  choiceOf(status, STATUSES, 'draft')

/** Whether it was made from another account's template: the room then keeps its changes. */
export const isSharedContractElement = (contract: Contract): boolean =>
  Boolean(
    contract.sharedSourceElementId || contract.sharedContractTemplate || contract.requiresSignatureInvite,
  )

/** A shared contract may carry the host's signature before it is sent. */
function isSentForSignature(contract: Contract): boolean {
  const status = contractStatusOf(contract)
  if (contract.sent_for_signature_at || status === 'pending' || status === 'completed') return true
  return status === 'signed' && !isSharedContractElement(contract)
}

const isSameId = (one: unknown, other: unknown) => idText(one) !== '' && idText(one) === idText(other)

/** Any guest may sign the host's own contract; a shared one only the guest who received it. */
export function isDesignatedSigner(contract: Contract, viewer?: Signer): boolean {
  const { canSign, sent_to_participant_id: participantId, sent_to_user_id: userId } = contract
  if (!isSharedContractElement(contract)) return true
  if (typeof canSign === 'boolean') return canSign
  if (!participantId && !userId) return false
  return !viewer || isSameId(viewer.participantId, participantId) || isSameId(viewer.userId, userId)
}

/** Whether this viewer may sign as the participant. */
export const canSignStageContract = (contract: Contract, viewer?: Signer): boolean =>
  !isSharedContractElement(contract) ||
  (contract.status !== 'completed' && isSentForSignature(contract) && isDesignatedSigner(contract, viewer))

/** Whether the contract can still be signed: it is neither for review only nor complete. */
export const takesSignatures = (contract: ContractElement): boolean =>
  contract.mode === 'interactive' &&
  signatureSettingsOf(contract)?.enabled !== false &&
  contract.status !== 'completed'

export const canProposeChanges = (contract: Contract): boolean =>
  contract.allow_proposals === true && contract.status !== 'completed' && !haveBothSigned(contract)

/** Tells one showing of a contract from the next. */
export const getContractRunKey = (contractId: unknown, contract?: Contract | null): string =>
  contract?.contractRunId ? `${idText(contractId)}:${contract.contractRunId}` : idText(contractId)

/** The signatures and the status after a party has signed, for the first time or again. */
export function withSignature(contract: { signatures?: unknown }, signature: ContractSignature) {
  const signatures = [
    ...contractSignatureList(contract).filter(({ party }) => party !== signature.party),
    signature,
  ]
  return { signatures, status: haveBothSigned({ signatures }) ? ('completed' as const) : ('signed' as const) }
}

/** Replaces the signatures, and makes the status agree with them. */
export function withSignatureList<Data extends { signatures?: unknown; status?: unknown }>(
  contract: Data,
  signatures: ContractSignature[],
): Data {
  if (signatures.length === 0)
    return Array.isArray(contract.signatures) ? { ...contract, signatures } : contract
  const status = contractStatusOf(contract)
  const whileOneLacks = status === 'draft' ? 'signed' : status
  return { ...contract, signatures, status: haveBothSigned({ signatures }) ? 'completed' : whileOneLacks }
}

const OF_ONE_SIGNING = /^(status|sent_.*|host_email|contract_run_id|shared_source_element_id)$/

/** A contract's data for a copy: its terms and settings, and nothing of who signed it or whom it was sent to. */
export function unsignedContract(data: AnyRecord): AnyRecord {
  const { signatures, integration, ...rest } = data
  const { provider, sync_enabled } = readContract({ integration }).integration
  // The former signer's address must go, or they get a mail when somebody signs the copy.
  const wasSigned = signatureOfParty(data, 'participant') !== undefined
  const isOfSigning = (key: string) => OF_ONE_SIGNING.test(key) || (wasSigned && key === 'participant_email')
  return {
    ...Object.fromEntries(Object.entries(rest).filter(([key]) => !isOfSigning(toSnakeCase(key)))),
    ...(isRecord(signatures) && { signatures }),
    integration: { provider, sync_enabled },
  }
}

const timeOf = ({ signed_at }: ContractSignature) => Date.parse(signed_at) || 0

/**
 * The newest signature of each party, in order of time. Of two with equal times the first stays.
 */
export function mergeSignatures(...lists: ContractSignature[][]): ContractSignature[] {
  const newestFirst = lists.flat().toSorted((one, other) => timeOf(other) - timeOf(one))
  return CONTRACT_PARTIES.flatMap(
    (party) => newestFirst.find((entry) => entry.party === party) ?? [],
  ).toSorted((one, other) => timeOf(one) - timeOf(other))
}

/** The signature that an update adds or renews. An outdated copy of a signature doesn't count. */
export function findNewSignature(updated: { signatures?: unknown }, held: { signatures?: unknown }) {
  return contractSignatureList(updated).find((entry) => {
    const before = signatureOfParty(held, entry.party)
    return !before || (before.signature_data !== entry.signature_data && timeOf(entry) > timeOf(before))
  })
}

/** The first of the values that is a text with content, trimmed. */
export const firstNonEmptyText = (...values: unknown[]): string =>
  values.map(trimmedTextOf).find(Boolean) ?? ''

const uniqueEmails = (list: readonly unknown[]): string[] => [
  ...new Set(list.map(trimmedTextOf).filter(Boolean)),
]

/** The mail about a new signature: it goes to the other party, and to both when the contract is complete. */
export function signatureNotice(
  { name, status }: Contract,
  signedBy: ContractParty,
  addresses: Record<ContractParty, unknown>,
) {
  const title = name || 'contract'
  if (status === 'completed')
    return {
      receivers: uniqueEmails([addresses.host, addresses.participant]),
      subject: `Contract Fully Executed: ${title}`,
      body: `All parties have signed the contract "${title}".`,
    }
  return {
    receivers: uniqueEmails([signedBy === 'host' ? addresses.participant : addresses.host]),
    subject: `Contract Signed: ${title}`,
    body: `The contract "${title}" has been signed. Waiting for the other party to sign.`,
  }
}

/** Whether a signature's data is a picture that is safe to show; anything else is shown as text. */
export const isDrawnSignature = (data: unknown): data is string =>
  /^data:image\/(png|jpeg);base64,/.test(textOf(data))

/** The address that was signed from. Older records hold a placeholder, which proves nothing. */
export const signingAddressOf = (address: unknown): string => (address === '0.0.0.0' ? '' : textOf(address))

/** The outside e-signature providers, by their key. */
export const ESIGN_PROVIDERS = new Map([
  ['docusign', 'DocuSign'],
  ['gohighlevel', 'GoHighLevel'],
])

export const providerNameOf = (provider: string): string => ESIGN_PROVIDERS.get(provider) ?? provider
