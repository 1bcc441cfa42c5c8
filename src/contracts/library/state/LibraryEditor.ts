/*
 * Holds what the editor shows as one live value, and lets a slow template load change it only
 * while nothing else has been asked for. openDraft takes a signal from #opens, shows "opening",
 * and sets the outcome if that signal still stands. The other ways to change the editor go through
 * #show, which ends the signal first.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { createLive } from '@/lib/live/Live'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractErrorCode } from '../../core/client/errors'
import { type LoadedTemplate, loadTemplateForEditor } from './loadTemplateForEditor'
import type { LibraryLists } from './useLibraryLists'

/** What the editor holds, or is about to. `key` tells one opening from the next. */
type Opened =
  | { at: 'closed' }
  | { at: 'opening' }
  | { at: 'failed'; code: string }
  | { at: 'template'; key: string; loaded: LoadedTemplate | null }
  | { at: 'copy'; copy: { id: string; revision: number; renewExpiry: boolean } }

/** The editor in place of the library. Of all that it was asked to open, only the latest counts. */
export class LibraryEditor {
  readonly state = createLive<Opened>({ at: 'closed' })
  readonly #api: ContractManagerApi
  readonly #opens = createStillWanted()

  constructor(api: ContractManagerApi) {
    this.#api = api
  }

  /** Opens a listed template. */
  async openDraft(
    templateId: string,
    { read, records }: Pick<LibraryLists, 'read' | 'records'>,
  ): Promise<void> {
    // The caller passes the lists in; unless they are confirmed, the editor stays as it is.
    if (read !== 'confirmed') return
    if (!records.some(({ id }) => id === templateId))
      return this.#show({ at: 'failed', code: 'template_not_found' })
    const signal = this.#opens.begin()
    this.state.set({ at: 'opening' })
    // A failed load becomes a value as well, so openDraft does not reject for it. That includes a
    // load that was aborted, which the check below then drops.
    const opened = await loadTemplateForEditor(this.#api, templateId, signal).then(
      (loaded): Opened => ({ at: 'template', key: crypto.randomUUID(), loaded }),
      (error: unknown): Opened => ({ at: 'failed', code: contractErrorCode(error) }),
    )
    if (!signal.aborted) this.state.set(opened)
  }

  newDraft(): void {
    // A new key for each draft sets it apart from the last one, even though both have null as
    // their content.
    this.#show({ at: 'template', key: crypto.randomUUID(), loaded: null })
  }

  editCopy({ id, revision, status }: { id: string; revision: number; status: string }): void {
    this.#show({ at: 'copy', copy: { id, revision, renewExpiry: status === 'expired' } })
  }

  close(): void {
    this.#show({ at: 'closed' })
  }

  /**
   * Touches only an opening that still runs; a template or copy that is already open stays.
   */
  stopOpening(): void {
    if (this.state.get().at === 'opening') this.close()
  }

  #show(opened: Opened) {
    // Has to come before any new state counts as final: a load left running would later replace
    // it.
    this.#opens.end()
    this.state.set(opened)
  }
}
