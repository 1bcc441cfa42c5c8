import {
  type ContractCopy,
  type ContractCopyRecipient,
  type ContractTemplateRow,
  LISTED_COPY_STATUSES,
} from '@protocol/contracts/records'
import { choiceOf, idText, listOf, recordOf, textOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { countSignerProgress, isSignerRole } from '../../core/document/roles'
import { isMarkedByHand, readUploadedContract } from '../../earlier/library/uploadedContract'

/** "draft" is a saved template; "unfinished" a contract that was prepared and never sent. */
export const LIBRARY_STATUSES = ['draft', 'unfinished', ...LISTED_COPY_STATUSES] as const
export type LibraryStatus = (typeof LIBRARY_STATUSES)[number] | 'unknown'

/** Only the signers of a sent copy have a role id and a standing. */
export type RowRecipient = Pick<ContractCopyRecipient, 'name' | 'email'> & Partial<ContractCopyRecipient>

interface Row {
  id: string
  title: string
  status: LibraryStatus
  updatedAt: string
  recipients: readonly RowRecipient[]
}

/** A contract that was uploaded as a finished file. */
interface EarlierRow extends Row {
  kind: 'earlier'
  fileUrl: string
  /** Only the host says that it is signed. */
  isMarkedByHand: boolean
}

export interface TemplateRow extends Row {
  kind: 'template'
  template: ContractTemplateRow
}

interface CopyRow extends Row {
  kind: 'copy'
  copy: ContractCopy
  isInGroup: boolean
}

/** The copies that one send has made. */
export interface GroupRow extends Row {
  kind: 'group'
  /** It speaks for the group: template, source and summary are the same in all copies. */
  first: ContractCopy
  copies: readonly CopyRow[]
  signedCount: number
  totalSigners: number
}

export type LibraryRecord = EarlierRow | TemplateRow | CopyRow | GroupRow

/** A row with what the list needs to tell it from the others. */
export type LibraryRow<Kind extends LibraryRecord = LibraryRecord> = Kind & {
  uiKey: string
  /** False when the id does not name this row alone. */
  actionable: boolean
}

/** An uploaded file that is still a draft is no template. */
const EARLIER_STATUSES = new Map<string, LibraryStatus>([
  ['signed', 'completed'],
  ['draft', 'unfinished'],
])

function earlierRow(contract: unknown): EarlierRow {
  const { id, _id, name, status, signers, updatedAt, signedAt, createdAt, fileUrl, file_url } =
    recordOf(contract)
  const word = textOf(status).toLowerCase() || 'draft'
  return {
    kind: 'earlier',
    id: `legacy:${idText(id ?? _id)}`,
    title: textOf(name).trim() || translate('Untitled contract'),
    status: EARLIER_STATUSES.get(word) ?? choiceOf(word, LIBRARY_STATUSES, 'unknown'),
    updatedAt: textOf(updatedAt || signedAt || createdAt),
    recipients: listOf(signers)
      .map(recordOf)
      .map((signer) => ({
        name: textOf(signer.name) || translate('Unnamed signer'),
        email: textOf(signer.email),
      })),
    fileUrl: textOf(fileUrl || file_url),
    isMarkedByHand: isMarkedByHand(readUploadedContract(recordOf(contract))),
  }
}

function templateRow(template: ContractTemplateRow): TemplateRow {
  const { id, title, updatedAt, recipients, isTemplate } = template
  const status = isTemplate === false ? 'unfinished' : 'draft'
  return { kind: 'template', id, title, status, updatedAt, recipients, template }
}

function copyRow(copy: ContractCopy, isInGroup: boolean): CopyRow {
  const { id, title, status, updatedAt, recipients } = copy
  return { kind: 'copy', id, title, status, updatedAt, recipients, copy, isInGroup }
}

/** The person whom this copy of a group was made for. */
export const participantOf = ({ recipients, participantRoleId }: ContractCopy) =>
  recipients.length === 1 ? recipients[0] : recipients.find(({ roleId }) => roleId === participantRoleId)

function groupStatus(first: ContractCopy, copies: readonly ContractCopy[]): LibraryStatus {
  const count = (status: LibraryStatus) => copies.filter((copy) => copy.status === status).length
  const { total, completed, expired, changesRequested, partiallySigned } = first.groupSummary ?? {
    total: copies.length,
    completed: count('completed'),
    expired: count('expired'),
    changesRequested: count('changes_requested'),
    partiallySigned: count('partially_signed'),
  }
  if (completed === total) return 'completed'
  if (completed + expired === total) return 'expired'
  if (changesRequested > 0) return 'changes_requested'
  return partiallySigned + completed > 0 ? 'partially_signed' : 'sent'
}

function groupRow(first: ContractCopy, copies: readonly ContractCopy[]): GroupRow {
  return {
    kind: 'group',
    id: `group:${first.groupId}`,
    title: first.title,
    status: groupStatus(first, copies),
    updatedAt: copies.reduce((latest, { updatedAt }) => (updatedAt > latest ? updatedAt : latest), ''),
    recipients: [],
    first,
    copies: copies.map((copy) => copyRow(copy, true)),
    signedCount:
      first.groupSummary?.signersSigned ?? copies.filter((copy) => participantOf(copy)?.signed).length,
    totalSigners: first.groupSummary?.total ?? copies.length,
  }
}

/** Earlier contracts, then templates and drafts, then the copies, gathered by the send that made them. */
export function buildLibraryRecords(
  earlier: readonly unknown[],
  templates: readonly ContractTemplateRow[],
  copies: readonly ContractCopy[],
): LibraryRecord[] {
  const sends = new Map<string, [ContractCopy, ...ContractCopy[]]>()
  for (const copy of copies) {
    const send = sends.get(copy.groupId)
    if (send) send.push(copy)
    else sends.set(copy.groupId, [copy])
  }
  const sent = [...sends.values()].map((send) => {
    const [first] = send
    const standsAlone =
      send.length === 1 && !/^(live|email):/.test(first.groupId) && (first.groupSummary?.total ?? 1) === 1
    return standsAlone ? copyRow(first, false) : groupRow(first, send)
  })
  return [...earlier.map(earlierRow), ...templates.map(templateRow), ...sent]
}

/** A top-level row; the copies of a group have their keys too. */
export type ListedRow = LibraryRow & { nested: readonly LibraryRow<CopyRow>[] }

/** Gives each row a key that survives a refresh. Rows that share an id get no actions: those could hit the wrong one. */
export function normalizeLibraryRows(records: readonly LibraryRecord[]): ListedRow[] {
  const copiesOf = (record: LibraryRecord) => (record.kind === 'group' ? record.copies : [])
  const uses = new Map<string, number>()
  for (const { id } of [...records, ...records.flatMap(copiesOf)]) uses.set(id, (uses.get(id) ?? 0) + 1)
  const keyed = <Kind extends LibraryRecord>(record: Kind, position: string): LibraryRow<Kind> => {
    const actionable = uses.get(record.id) === 1
    return { ...record, actionable, uiKey: actionable ? `id:${record.id}` : `row:${position}` }
  }
  return records.map((record, index) => ({
    ...keyed(record, String(index)),
    nested: copiesOf(record).map((copy, inner) => keyed(copy, `${index}.${inner}`)),
  }))
}

const WAITING: readonly LibraryStatus[] = ['sent', 'partially_signed']

/** Whose turn it is to sign; empty where nobody's is, or for a group that is not listed whole. */
export function namesInTurn(row: LibraryRecord): string[] {
  const isWhole = row.kind === 'group' && row.copies.length >= row.totalSigners
  const copies = isWhole ? row.copies : [row].filter(({ kind }) => kind === 'copy')
  const inTurn = copies
    .filter(({ status }) => WAITING.includes(status))
    .flatMap(({ recipients }) => recipients.filter(({ status }) => status === 'next' || status === 'ready'))
  return [...new Set(inTurn.map(({ name }) => name))]
}

/** The colleague who has left the team before signing the copy, or copies of the group. */
export function lostSignerOf(row: LibraryRecord): string | undefined {
  const copies = row.kind === 'group' ? row.copies : [row]
  return copies.flatMap((one) => (one.kind === 'copy' && one.copy.lostSigner) || [])[0]
}

/**
 * The copies of a group that a signer has yet to sign, and still can. That may also be somebody who signs all of
 * them, such as a witness, whom `signedCount` leaves out.
 */
export const unsignedCopiesOf = ({ copies }: Pick<GroupRow, 'copies'>): ContractCopy[] =>
  copies
    .map(({ copy }) => copy)
    .filter(
      ({ recipients, lostSigner }) =>
        !lostSigner && recipients.some((one) => isSignerRole(one) && !one.signed),
    )

/** How many signers have signed; null where signatures are not collected here. */
export function progressOf(row: LibraryRecord): { signed: number; total: number } | null {
  if (row.kind === 'group') return { signed: row.signedCount, total: row.totalSigners }
  return row.kind === 'copy' ? countSignerProgress(row.copy) : null
}
