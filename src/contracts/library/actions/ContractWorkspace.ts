import type { QueryClient } from '@tanstack/react-query'
import { createLive } from '@/lib/live/Live'
import { isSentCopy, type SentCopy } from '../../copies/sentCopy'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { readAgain } from '../../core/client/readAgain'
import { CONTRACT_TEMPLATES_UPDATED } from '../../core/operations/templateOperations'
import { createHostSignAttempt, type HostSignAttempt } from '../../host-signing/hostSignAttempt'
import { type GroupRow, type LibraryRow, type TemplateRow, unsignedCopiesOf } from '../rows/libraryRows'
import { getRowActions, obstacleOf, type RowAction } from '../rows/rowActions'
import { LibraryEditor } from '../state/LibraryEditor'
import { libraryCopiesKey, libraryKey, type LibraryLists, type LibrarySource } from '../state/useLibraryLists'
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

/** The library at work: what the actions of its rows do, and the dialog or editor that they open. */
export class ContractWorkspace implements LibrarySource {
  readonly api: ContractManagerApi
  readonly id = crypto.randomUUID()
  readonly editor: LibraryEditor
  readonly changes: CopyChanges
  readonly downloads: Downloads
  readonly dialog = createLive<WorkspaceDialog | null>(null)
  readonly #cache: QueryClient
  readonly #hostSignAttempts = new Map<string, HostSignAttempt>()

  constructor(api: ContractManagerApi, cache: QueryClient) {
    this.api = api
    this.#cache = cache
    this.editor = new LibraryEditor(api)
    this.changes = createCopyChanges(this)
    this.downloads = createDownloads(this)
  }

  /** Has the lists read again when something changes elsewhere; returns what ends all that runs. */
  start(): () => void {
    const life = new AbortController()
    const { signal } = life
    window.addEventListener(CONTRACT_TEMPLATES_UPDATED, this.refresh, { signal })
    window.addEventListener('halvo:contracts-changed', this.refreshCopies, { signal })
    return () => {
      life.abort()
      this.editor.stopOpening()
      this.downloads.end()
    }
  }

  /** Reads everything again. Until that is done, no row can be acted on. */
  readonly refresh = (): void => {
    this.editor.stopOpening()
    void this.#cache.invalidateQueries({ queryKey: libraryKey(this) })
  }

  /** Reads the copies again without a notice; a failure changes nothing. */
  readonly refreshCopies = (): void => void readAgain(this.#cache, libraryCopiesKey(this))

  /** Runs an action if its row still offers it. Gives a promise only when there is something to wait for. */
  run(
    action: RowAction,
    row: LibraryRow,
    lists: LibraryLists,
    handlers: SendHandlers,
  ): Promise<unknown> | void {
    if (!getRowActions(row, lists.hostSignEligibility).includes(action) || obstacleOf(row, action))
      return undefined
    if (row.kind === 'earlier') return openEarlierContract(row.fileUrl)
    if (row.kind === 'copy' && action === 'onDownload') return this.downloads.downloadContractPdf(row.copy)
    if (row.kind === 'group' && action === 'onGroupDownload')
      return this.downloads.downloadGroupSignedPdfs(row.first.groupId)
    if (lists.read !== 'confirmed' || this.editor.state.get().at === 'opening') return undefined
    if (row.kind === 'template') return this.#runOnTemplate(action, row, lists, handlers)
    if (row.kind === 'group') return this.#runOnGroup(action, row, lists)
    const { copy } = row
    if (!isSentCopy(copy)) return undefined
    return action === 'onEdit' ? this.editor.editCopy(copy) : this.dialog.set({ name: 'copy', action, copy })
  }

  /** A request without an answer may have changed something, so the copies are read again. */
  readonly closeDialog = () => {
    this.dialog.set(null)
    this.refreshCopies()
  }

  /** The same for each opening of a copy's signing dialog: an unconfirmed signature is retried, never made twice. */
  hostSignAttemptFor({ id, revision }: SentCopy): HostSignAttempt {
    const attempt = this.#hostSignAttempts.get(`${id}:${revision}`) ?? createHostSignAttempt()
    this.#hostSignAttempts.set(`${id}:${revision}`, attempt)
    return attempt
  }

  #runOnTemplate(
    action: RowAction,
    row: TemplateRow,
    lists: LibraryLists,
    { onSend, onResumeEmailDraft }: SendHandlers,
  ) {
    if (action === 'onSend') return onSend(row.id)
    if (action === 'onDelete') return this.dialog.set({ name: 'deleteDraft', draft: row })
    return row.template.emailDraft ? onResumeEmailDraft(row.id) : this.editor.openDraft(row.id, lists)
  }

  #runOnGroup(action: RowAction, group: GroupRow, lists: LibraryLists) {
    if (action === 'onGroupEdit') return this.editor.openDraft(group.first.templateId, lists)
    const copies = unsignedCopiesOf(group).filter(isSentCopy)
    return this.dialog.set({ name: 'renewGroup', title: group.title, copies })
  }
}
