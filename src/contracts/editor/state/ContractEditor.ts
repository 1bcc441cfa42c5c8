import type { ContractFieldType, ContractFolder } from '@protocol/contracts/records'
import { isRecord, trimmedTextOf } from '@protocol/fields'
import { createStillWanted } from '@/lib/async/stillWanted'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'
import { createLiveRecord, type LiveRecord } from '@/lib/live/Live'
import {
  type ContractDraft,
  type ContractField,
  createContractDraft,
  newContractId,
} from '../../core/document/contractDraft'
import {
  type ContractEditAction,
  type ContractEditHistory,
  contractEditReducer,
  type DraftUpdate,
} from '../../core/document/editHistory'
import { clampFieldGeometry, createContractField, findFreeFieldSpot } from '../../core/document/fields'
import { serializeContractTemplate } from '../../core/document/serializeContractTemplate'
import { type ContractProblem, validateContract } from '../../core/document/validateContract'
import { inspectContractPdf } from '../../core/pdf/inspectContractPdf'
import {
  describeSaveFailure,
  describeUploadFailure,
  isTemplateGone,
  SAVE_NOT_CONFIRMED,
} from './editorFailures'
import type { EditorInputs, SavedContract } from './editorInputs'
import { SaveRequests } from './SaveRequests'

export const STEP = { document: 0, fields: 1, order: 2, settings: 3 } as const
export const UPLOADING = text('Uploading PDF')
export const FIX_FIRST = text('Fix the highlighted items before saving.')

const REPLACE_QUESTION = {
  title: text('Replace this PDF?'),
  description: text(
    'The fields placed on it are removed. A contract that you have saved stays as it is: the next save makes a new one.',
  ),
  confirmLabel: text('Replace PDF'),
  icon: 'warning',
  tone: 'warning',
} as const

const DOCUMENT_KEYS = ['name', 'folder', 'document']
const DUPLICATE_OFFSET = 0.02

/** The step in which a problem is mended. */
export const stepOf = ({ key, step }: ContractProblem): number =>
  DOCUMENT_KEYS.includes(key) ? STEP.document : (step ?? STEP.fields)

export interface EditorState {
  history: ContractEditHistory
  /** The draft as it was opened or last saved, as JSON. */
  baseline: string
  step: number
  selectedId: string | null
  /** The kind of field that a tap on a page places. */
  armedType: ContractFieldType | null
  activeRoleId: string
  bytes: Uint8Array | null
  isReadingPdf: boolean
  fileName: string
  /** Null until they are read. */
  folders: readonly ContractFolder[] | null
  /** Which problems are highlighted: those that kept the last save back. */
  highlighted: 'none' | 'document' | 'all'
  /** What runs now, for the translator. */
  operation: string | null
  error: string | null
  isStale: boolean
  /** Somebody signed the copy while it was being edited. */
  isSigned: boolean
  wasSaved: boolean
}

const isSameName = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase()

/** One contract that is being edited: its draft with the undo history, and the one request that may run. */
export class ContractEditor {
  readonly state: LiveRecord<EditorState>
  readonly isCopy: boolean
  readonly #draftKey = newContractId('draft')
  readonly #operations = createStillWanted()
  readonly #saves: SaveRequests
  #inputs: EditorInputs
  /** The last one made: when the contracts' own folder fails, a retry makes only that. */
  #assetFolder = ''

  constructor(inputs: EditorInputs) {
    const draft = createContractDraft(inputs.initialTemplate ?? null, inputs.host)
    // In the host's language, because signers and the signed record see these names untranslated.
    if (!inputs.initialTemplate) for (const role of draft.recipients) role.name = translate(role.name)
    const firstStep = draft.document ? STEP.fields : STEP.document
    this.#inputs = inputs
    this.isCopy = inputs.editingCopy === true
    this.#saves = new SaveRequests(this.isCopy)
    this.state = createLiveRecord<EditorState>({
      history: { past: [], present: draft, future: [] },
      baseline: JSON.stringify(draft),
      step: inputs.renewExpiry ? STEP.settings : firstStep,
      selectedId: null,
      armedType: null,
      activeRoleId: draft.recipients[0]?.roleId ?? '',
      bytes: null,
      isReadingPdf: Boolean(inputs.initialPdf),
      fileName: '',
      folders: null,
      highlighted: 'none',
      operation: null,
      error: null,
      isStale: false,
      isSigned: false,
      wasSaved: false,
    })
  }

  get draft(): ContractDraft {
    return this.state.get().history.present
  }

  get selected(): ContractField | undefined {
    return this.draft.fields.find(({ id }) => id === this.state.get().selectedId)
  }

  get isDirty(): boolean {
    return this.#saves.hasLost || JSON.stringify(this.draft) !== this.state.get().baseline
  }

  get isLocked(): boolean {
    const { operation, isStale } = this.state.get()
    return operation !== null || isStale
  }

  get problems(): ContractProblem[] {
    return validateContract(this.draft, { sentCopy: this.isCopy })
  }

  get highlightedProblems(): ContractProblem[] {
    const { highlighted } = this.state.get()
    if (highlighted === 'none') return []
    return this.problems.filter((problem) => highlighted === 'all' || stepOf(problem) === STEP.document)
  }

  get folders(): ContractFolder[] {
    const all = [...(this.#inputs.folders ?? []), ...(this.state.get().folders ?? [])]
    return [...new Map(all.map((folder) => [folder.id, folder])).values()]
  }

  /** Takes the owner's newest adapters and callbacks. */
  connect(inputs: EditorInputs): void {
    this.#inputs = inputs
  }

  /** Reads what the editor starts from. Returns the function that ends all its work. */
  open(): () => void {
    const life = new AbortController()
    const { initialPdf, initialFile, adapters } = this.#inputs
    const keep = (members: Partial<EditorState>) => life.signal.aborted || this.state.patch(members)
    initialPdf?.arrayBuffer().then(
      (buffer) => keep({ bytes: new Uint8Array(buffer), isReadingPdf: false }),
      () => keep({ isReadingPdf: false }),
    )
    adapters?.listFolders?.({ signal: life.signal }).then(
      (listed) => keep({ folders: [...listed, ...(this.state.get().folders ?? [])] }),
      () => keep({ error: text('Could not load your folders. Close and reopen this contract.') }),
    )
    void this.upload(initialFile)
    return () => {
      life.abort()
      this.#operations.end()
      this.state.patch({ operation: null })
    }
  }

  /** One step to undo. */
  readonly edit = (update: DraftUpdate): void => this.#step({ type: 'edit', update })
  readonly undo = (): void => this.#step({ type: 'undo' })
  readonly redo = (): void => this.#step({ type: 'redo' })

  /** Places a field for the active role: with its top left corner at a point, or on the page's first free spot. */
  place(type: ContractFieldType, page: number, point?: { x: number; y: number }): void {
    const size = this.draft.document?.pages[page]
    if (!size) return
    const { x, y } = point ?? findFreeFieldSpot(this.draft.fields, page, type, size)
    const field = createContractField(type, this.state.get().activeRoleId, page, x, y, size)
    this.#add({ ...field, label: translate(field.label ?? '') })
  }

  readonly editField = (fieldId: string, patch: Partial<ContractField>): void =>
    this.edit((draft) => ({
      ...draft,
      fields: draft.fields.map((field) => {
        if (field.id !== fieldId) return field
        const changesRole = patch.roleId !== undefined && patch.roleId !== field.roleId
        return clampFieldGeometry(field, changesRole ? { ...patch, hostDetail: '' } : patch)
      }),
    }))

  readonly duplicateSelected = (): void => {
    const field = this.selected
    if (!field) return
    const place = { x: field.x + DUPLICATE_OFFSET, y: field.y + DUPLICATE_OFFSET }
    this.#add(clampFieldGeometry(field, { id: newContractId('field'), ...place }))
  }

  readonly deleteSelected = (): void => {
    const { selectedId } = this.state.get()
    this.edit((draft) => ({ ...draft, fields: draft.fields.filter(({ id }) => id !== selectedId) }))
  }

  /** Moves to where a problem is mended. For a role without a signature field, the next tap places one. */
  showProblem(problem: ContractProblem): void {
    const step = stepOf(problem)
    if (step === STEP.document && this.isCopy) return
    this.state.patch({ step })
    if (step !== STEP.fields) return
    if (this.draft.fields.some(({ id }) => id === problem.key)) this.state.patch({ selectedId: problem.key })
    else if (this.draft.recipients.some(({ roleId }) => roleId === problem.key))
      this.state.patch({ activeRoleId: problem.key, armedType: 'signature', selectedId: null })
  }

  /** Uploads the file that somebody has chosen. Asks first if placed fields would be lost. */
  async choosePdf(file: File | undefined): Promise<void> {
    const losesFields = this.draft.fields.length > 0
    if (file && (!losesFields || (await confirmDialog(REPLACE_QUESTION)))) await this.upload(file)
  }

  /** Makes a file the document. Its fields start anew, and the next save makes a new template. */
  async upload(file: File | null | undefined): Promise<void> {
    if (!file || this.isCopy || this.isLocked) return
    const { uploadPdf, readPdf } = this.#inputs.adapters ?? {}
    if (!uploadPdf)
      return this.#refuse(text('PDF upload is unavailable. Connect an upload provider to continue.'))
    const work = async (signal: AbortSignal) => {
      const { bytes, sha256, pages } = await inspectContractPdf(file, signal)
      const idempotencyKey = `${this.#draftKey}:upload:${sha256}`
      // What the system calls the file's type does not matter once its bytes have been checked.
      const pdf = new Blob([bytes], { type: 'application/pdf' })
      const receipt = await uploadPdf(pdf, { sha256, pages, signal, idempotencyKey })
      signal.throwIfAborted()
      if (!trimmedTextOf(receipt.storageKey) || receipt.sha256 !== sha256)
        return this.#refuse(text('Upload did not confirm the PDF storage key and matching checksum.'))
      // As signers will see it: other programs may show the file itself differently.
      const shown = await readPdf?.(receipt.documentId, { signal })
      const shownBytes = shown ? new Uint8Array(await shown.arrayBuffer()) : bytes
      signal.throwIfAborted()
      const { templateId: _id, templateRevision: _revision, ...kept } = this.draft
      const name = kept.name || file.name.replace(/\.pdf$/i, '').slice(0, 200)
      const document = { storageKey: receipt.storageKey, sha256, pages }
      this.#saves.forget()
      this.#apply({ type: 'reset', value: { ...kept, name, document, fields: [] } })
      return this.state.patch({ bytes: shownBytes, fileName: file.name })
    }
    return this.#run(UPLOADING, work, (failure) => ({ error: describeUploadFailure(failure) }))
  }

  /** Makes a folder and chooses it. Returns whether that worked. */
  async createFolder(typedName: string): Promise<boolean> {
    const name = typedName.trim()
    const { adapters: { createFolder } = {}, createAssetFolder } = this.#inputs
    if (!name || this.isLocked) return false
    const before = this.draft.folderId
    const work = async (signal: AbortSignal) => {
      if (!createFolder)
        return this.#refuse(text('Folder creation is unavailable. Choose an existing folder.'))
      if (this.folders.some((folder) => isSameName(folder.name, name)))
        return this.#refuse(text('A folder with that name already exists. Choose it from the list.'))
      if (createAssetFolder && this.#assetFolder !== name) {
        if (!isRecord(await createAssetFolder({ name }))) throw new Error('No asset folder.')
        this.#assetFolder = name
      }
      const folder = await createFolder({ name }, { signal })
      signal.throwIfAborted()
      this.state.patch({ folders: [...(this.state.get().folders ?? []), folder] })
      return this.#apply({ type: 'edit', update: (draft) => ({ ...draft, folderId: folder.id }) })
    }
    await this.#run(text('Creating folder'), work, () => ({
      error: text('Could not create folder. Try again.'),
    }))
    return this.draft.folderId !== before
  }

  /** Saves the draft. An unfinished one needs only its name, folder and PDF. */
  async save({ isUnfinished = false } = {}): Promise<void> {
    if (this.isLocked) return
    this.state.patch({ highlighted: isUnfinished ? 'document' : 'all' })
    if (this.highlightedProblems.length > 0) return this.#refuse(FIX_FIRST)
    const send = this.isCopy ? this.#inputs.onSaveCopy : this.#inputs.adapters?.saveTemplate
    if (!send) return this.#refuse(text('Saving is unavailable. Close and reopen this contract.'))
    const serialize = () => serializeContractTemplate({ ...this.draft, isTemplate: !isUnfinished })
    const work = async (signal: AbortSignal) => {
      const earlier = await this.#saves.repeatLost(serialize(), send, signal)
      const isUnconfirmed = earlier === null
      if (isUnconfirmed) return this.#refuse(SAVE_NOT_CONFIRMED)
      if (earlier && 'templateId' in earlier) this.#takeIdentity(earlier)
      const saved = await this.#saves.deliver(serialize(), send, signal)
      return saved ? this.#finishSave(saved) : this.#refuse(SAVE_NOT_CONFIRMED)
    }
    const label = this.isCopy ? text('Saving updated contract') : text('Saving template')
    return this.#run(label, work, (failure) => {
      if (!this.isCopy && isTemplateGone(failure)) this.#takeIdentity({})
      return describeSaveFailure(failure, this.isCopy)
    })
  }

  /** Names the template that the draft has become, also for any undo; without an id, the next save makes a new one. */
  #takeIdentity({
    templateId,
    templateRevision,
  }: Pick<ContractDraft, 'templateId' | 'templateRevision'>): void {
    const named = (draft: ContractDraft) => ({ ...draft, templateId, templateRevision })
    const { past, present, future } = this.state.get().history
    this.state.patch({
      history: { past: past.map(named), present: named(present), future: future.map(named) },
    })
  }

  #finishSave(saved: SavedContract): void {
    const draft = { ...this.draft }
    if ('templateId' in saved) {
      const { templateId, templateRevision, template } = saved
      Object.assign(draft, { templateId, templateRevision, isTemplate: template.isTemplate })
    }
    this.#apply({ type: 'reset', value: draft })
    this.state.patch({ baseline: JSON.stringify(draft), highlighted: 'none', wasSaved: true })
    try {
      this.#inputs.onSaved?.(saved)
    } catch {
      // The contract is saved, even if `onSaved` throws.
    }
  }

  async #run(
    operation: string,
    work: (signal: AbortSignal) => Promise<void>,
    describe: (failure: unknown) => Partial<EditorState>,
  ): Promise<void> {
    const signal = this.#operations.begin()
    this.state.patch({ operation, error: null })
    await work(signal).catch((failure: unknown) => signal.aborted || this.state.patch(describe(failure)))
    if (!signal.aborted) this.state.patch({ operation: null })
  }

  #refuse(error: string): void {
    this.state.patch({ error })
  }

  #add(field: ContractField): void {
    if (this.isLocked) return
    this.edit((draft) => ({ ...draft, fields: [...draft.fields, field] }))
    this.state.patch({ selectedId: field.id })
  }

  #step(action: ContractEditAction): void {
    if (!this.isLocked) this.#apply(action)
  }

  /** The selection and the active role never name something that the draft has lost. */
  #apply(action: ContractEditAction): void {
    const { history: before, selectedId, activeRoleId } = this.state.get()
    const history = contractEditReducer(before, action)
    if (history === before) return
    const { fields, recipients } = history.present
    const activeRole = recipients.find(({ roleId }) => roleId === activeRoleId) ?? recipients[0]
    this.state.patch({
      history,
      error: null,
      selectedId: fields.some(({ id }) => id === selectedId) ? selectedId : null,
      activeRoleId: activeRole?.roleId ?? '',
    })
  }
}
