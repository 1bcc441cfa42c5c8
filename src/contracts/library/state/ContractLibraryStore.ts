import type { ContractCopy, ContractTemplateRow, HostSignEligibility } from '@protocol/contracts/records'
import { createStillWanted } from '@/lib/async/stillWanted'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractErrorCode } from '../../core/client/errors'
import { type LoadedTemplate, loadTemplateForEditor } from './loadTemplateForEditor'
import { PAGE_SIZE, readAllCopies, readAllTemplates } from './readAllPages'

/** What the editor holds, or is about to. `key` tells one opening from the next. */
export type LibraryEditor =
  | { at: 'closed' }
  | { at: 'opening' }
  | { at: 'failed'; code: string }
  | { at: 'template'; key: string; loaded: LoadedTemplate | null }
  | { at: 'copy'; copy: { id: string; revision: number; renewExpiry: boolean } }

interface LibraryState {
  /** How the last full read went. While one runs, or if it fails, the lists keep their content. */
  read: 'loading' | 'confirmed' | 'failed'
  records: readonly ContractTemplateRow[]
  copies: readonly ContractCopy[]
  hostSignEligibility: ReadonlyMap<string, HostSignEligibility>
  editor: LibraryEditor
}

/** Whether the lists are known to be the server's, so that an action may build on them. */
export const canAct = ({ read, editor }: LibraryState) => read === 'confirmed' && editor.at !== 'opening'

const CLOSED = { at: 'closed' } as const

/** One account's templates and sent copies. Of each kind of request only the latest counts. */
export class ContractLibraryStore implements Live<LibraryState> {
  readonly api: ContractManagerApi
  readonly #folderId: string | undefined
  readonly #state = createLiveRecord<LibraryState>({
    read: 'loading',
    records: [],
    copies: [],
    hostSignEligibility: new Map(),
    editor: CLOSED,
  })
  readonly #reads = createStillWanted()
  readonly #eligibilityReads = createStillWanted()
  readonly #opens = createStillWanted()
  /** "outdated": a copy changed after the running read had begun, so another has to follow. */
  #reading: 'idle' | 'running' | 'outdated' | 'ended' = 'ended'

  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe

  constructor(api: ContractManagerApi, folderId?: string) {
    this.api = api
    this.#folderId = folderId
  }

  /** Reads the library, and returns what ends all of its requests. */
  start(): () => void {
    this.#reading = 'idle'
    void this.refresh()
    return () => {
      this.#reading = 'ended'
      this.#reads.end()
      this.#eligibilityReads.end()
      this.#stopOpening()
    }
  }

  /** Reads everything again, in place of any read that runs. True when this read's result is shown. */
  async refresh(): Promise<boolean> {
    if (this.#reading === 'ended') return false
    this.#stopOpening()
    this.#state.patch({ read: 'loading' })
    return this.#read({ read: 'failed' }, async (signal) => ({
      records: await readAllTemplates(this.api, signal, this.#folderId),
      copies: await readAllCopies(this.api, signal),
      read: 'confirmed',
    }))
  }

  /** Reads the copies again without a notice; a failure changes nothing. */
  async refreshCopies(): Promise<boolean> {
    if (this.#reading === 'running') this.#reading = 'outdated'
    if (this.#reading !== 'idle' || this.get().read !== 'confirmed') return false
    return this.#read({}, async (signal) => ({ copies: await readAllCopies(this.api, signal) }))
  }

  /** Opens a listed template in the editor. */
  async openDraft(templateId: string): Promise<boolean> {
    const { read, records } = this.get()
    if (read !== 'confirmed') return false
    if (!records.some(({ id }) => id === templateId)) {
      this.#showEditor({ at: 'failed', code: 'template_not_found' })
      return false
    }
    const signal = this.#opens.begin()
    this.#state.patch({ editor: { at: 'opening' } })
    const editor = await loadTemplateForEditor(this.api, templateId, signal).then(
      (loaded): LibraryEditor => ({ at: 'template', key: crypto.randomUUID(), loaded }),
      (error: unknown): LibraryEditor => ({ at: 'failed', code: contractErrorCode(error) }),
    )
    if (signal.aborted) return false
    this.#state.patch({ editor })
    return editor.at === 'template'
  }

  newDraft(): void {
    this.#showEditor({ at: 'template', key: crypto.randomUUID(), loaded: null })
  }

  editCopy({ id, revision, status }: { id: string; revision: number; status: string }): void {
    this.#showEditor({ at: 'copy', copy: { id, revision, renewExpiry: status === 'expired' } })
  }

  closeEditor(): void {
    this.#showEditor(CLOSED)
  }

  #showEditor(editor: LibraryEditor) {
    this.#opens.end()
    this.#state.patch({ editor })
  }

  #stopOpening() {
    if (this.get().editor.at === 'opening') this.closeEditor()
  }

  async #read(
    onFailure: Partial<LibraryState>,
    ask: (signal: AbortSignal) => Promise<Partial<LibraryState>>,
  ) {
    const signal = this.#reads.begin()
    this.#reading = 'running'
    const answer = await ask(signal).catch(() => null)
    if (signal.aborted) return false
    const mustReadAgain = this.#isOutdated()
    this.#reading = 'idle'
    this.#state.patch(answer ?? onFailure)
    if (answer) void this.#readEligibility()
    if (mustReadAgain) void this.refreshCopies()
    return answer !== null
  }

  #isOutdated() {
    return this.#reading === 'outdated'
  }

  /** Asks which copies wait for this user's signature. Without an answer none is offered. */
  async #readEligibility() {
    const signal = this.#eligibilityReads.begin()
    const ids = this.get()
      .copies.filter(({ status }) => status === 'sent' || status === 'partially_signed')
      .map(({ id }) => id)
    const answers: HostSignEligibility[] = []
    for (let from = 0; from < ids.length && !signal.aborted; from += PAGE_SIZE) {
      const asked = ids.slice(from, from + PAGE_SIZE)
      answers.push(...(await this.api.getHostSignEligibilities(asked, { signal }).catch(() => [])))
    }
    if (!signal.aborted)
      this.#state.patch({ hostSignEligibility: new Map(answers.map((answer) => [answer.copyId, answer])) })
  }
}
