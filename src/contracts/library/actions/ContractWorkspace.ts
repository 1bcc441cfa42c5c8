import { createLive } from '@/lib/live/Live'
import { isSentCopy, type SentCopy } from '../../copies/sentCopy'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { isSignerRole } from '../../core/document/roles'
import { CONTRACT_TEMPLATES_UPDATED } from '../../core/operations/templateOperations'
import { createHostSignAttempt, type HostSignAttempt } from '../../host-signing/hostSignAttempt'
import type { GroupRow, LibraryRow, TemplateRow } from '../rows/libraryRows'
import { getRowActions, obstacleOf, type RowAction } from '../rows/rowActions'
import { canAct, ContractLibraryStore } from '../state/ContractLibraryStore'
import { type CopyChanges, createCopyChanges } from './copyChanges'
import { createDownloads, type Downloads, openEarlierContract } from './downloads'

/** The one dialog that is open. It holds its rows as they were, so a retry repeats the same request. */
export type WorkspaceDialog =
  | { name: 'copy'; action: RowAction; copy: SentCopy }
  | { name: 'renewGroup'; title: string; copies: SentCopy[] }
  | { name: 'deleteDraft'; draft: TemplateRow }

/** Sending is the panel's business. */
export interface SendHandlers {
  onSend: (templateId: string) => void
  onResumeEmailDraft: (draftId: string) => void
}

/** Outside a live room nobody tells the page of a signature. */
const QUIET_REFRESH_MS = 30_000

/** The library at work: its lists, what the actions of its rows do, and the dialog that they open. */
export class ContractWorkspace {
  readonly library: ContractLibraryStore
  readonly changes: CopyChanges
  readonly downloads: Downloads
  readonly dialog = createLive<WorkspaceDialog | null>(null)
  readonly #hostSignAttempts = new Map<string, HostSignAttempt>()

  constructor(api: ContractManagerApi, folderId?: string) {
    this.library = new ContractLibraryStore(api, folderId)
    this.changes = createCopyChanges(this.library)
    this.downloads = createDownloads(this.library)
  }

  /** Reads the library and keeps it current; returns what ends that. */
  start(): () => void {
    const life = new AbortController()
    const { signal } = life
    const refreshQuietly = () => document.hidden || void this.library.refreshCopies()
    window.addEventListener(CONTRACT_TEMPLATES_UPDATED, () => void this.library.refresh(), { signal })
    window.addEventListener('halvo:contracts-changed', refreshQuietly, { signal })
    document.addEventListener('visibilitychange', refreshQuietly, { signal })
    const timer = setInterval(refreshQuietly, QUIET_REFRESH_MS)
    signal.addEventListener('abort', () => clearInterval(timer))
    signal.addEventListener('abort', this.library.start())
    signal.addEventListener('abort', this.downloads.end)
    return () => life.abort()
  }

  /** Runs an action if its row still offers it. Gives a promise only when there is something to wait for. */
  run(action: RowAction, row: LibraryRow, handlers: SendHandlers): Promise<unknown> | void {
    const state = this.library.get()
    if (!getRowActions(row, state.hostSignEligibility).includes(action) || obstacleOf(row, action))
      return undefined
    if (row.kind === 'earlier') return openEarlierContract(row.fileUrl)
    if (row.kind === 'copy' && action === 'onDownload') return this.downloads.downloadContractPdf(row.copy)
    if (row.kind === 'group' && action === 'onGroupDownload')
      return this.downloads.downloadGroupSignedPdfs(row.first.groupId)
    if (!canAct(state)) return undefined
    if (row.kind === 'template') return this.#runOnTemplate(action, row, handlers)
    if (row.kind === 'group') return this.#runOnGroup(action, row)
    const { copy } = row
    if (!isSentCopy(copy)) return undefined
    return action === 'onEdit' ? this.library.editCopy(copy) : this.dialog.set({ name: 'copy', action, copy })
  }

  /** A request without an answer may have changed something, so the copies are read again. */
  readonly closeDialog = () => {
    this.dialog.set(null)
    void this.library.refreshCopies()
  }

  /** The same for each opening of a copy's signing dialog: an unconfirmed signature is retried, never made twice. */
  hostSignAttemptFor({ id, revision }: SentCopy): HostSignAttempt {
    const attempt = this.#hostSignAttempts.get(`${id}:${revision}`) ?? createHostSignAttempt()
    this.#hostSignAttempts.set(`${id}:${revision}`, attempt)
    return attempt
  }

  #runOnTemplate(action: RowAction, row: TemplateRow, { onSend, onResumeEmailDraft }: SendHandlers) {
    if (action === 'onSend') return onSend(row.id)
    if (action === 'onDelete') return this.dialog.set({ name: 'deleteDraft', draft: row })
    return row.template.emailDraft ? onResumeEmailDraft(row.id) : this.library.openDraft(row.id)
  }

  #runOnGroup(action: RowAction, { title, first, copies }: GroupRow) {
    if (action === 'onGroupEdit') return this.library.openDraft(first.templateId)
    const unsigned = copies
      .map(({ copy }) => copy)
      .filter(isSentCopy)
      .filter(hasUnsignedSigner)
    return this.dialog.set({ name: 'renewGroup', title, copies: unsigned })
  }
}

const hasUnsignedSigner = ({ recipients }: SentCopy) =>
  recipients.some((one) => isSignerRole(one) && !one.signed)
