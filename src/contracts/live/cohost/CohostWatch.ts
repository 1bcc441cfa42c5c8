/*
 * Polls the copies of one launch and keeps the document of the selected copy loaded, publishing
 * both through a single live record. Each read fetches the list, settles the selection, and loads
 * a document only if the edition differs from the loaded one. Two signals bound the work: the one
 * given to run ends everything, while the one from #loads covers a document load and is ended as
 * soon as another copy is selected. Call run before relying on select to fetch anything.
 */
import type { ContractTeamCopy } from '@protocol/contracts/records'
import { createStillWanted } from '@/lib/async/stillWanted'
import { createLiveRecord } from '@/lib/live/Live'
import { inspectContractPdf } from '../../core/pdf/inspectContractPdf'
import { insist } from '../../signing/session/signingApi'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import type { LiveCopyDocument } from '../frame/LaunchDocument'
import { keepCurrent, retryPauseMs } from '../keepCurrent'
import { copiesOfLaunch, editionOf, keepSelected, readSignatureImages } from '../launchCopies'

const REFRESH_MS = 20_000

interface CohostState {
  /** Null until the first list has come. */
  copies: ContractTeamCopy[] | null
  /**
   * Set at once by select, then passed through keepSelected whenever a new list arrives.
   */
  selectedId: string | null
  /**
   * Can lag behind selectedId, because the earlier document stays until its successor is complete.
   */
  loaded: LiveCopyDocument | null
  hasFailed: boolean
}

/** Follows the copies of a launch that another account has sent, and the document of the chosen one. */
export class CohostWatch {
  readonly state = createLiveRecord<CohostState>({
    copies: null,
    selectedId: null,
    loaded: null,
    hasFailed: false,
  })
  readonly #api: LiveContractsClient
  readonly #launch: { sessionId: string; groupId: string }
  readonly #loads = createStillWanted()
  /**
   * Does nothing until run replaces it, so an early select merely records the choice.
   */
  #refresh = () => {}

  constructor(api: LiveContractsClient, launch: { sessionId: string; groupId: string }) {
    this.#api = api
    this.#launch = launch
  }

  run(life: AbortSignal): void {
    life.addEventListener('abort', this.#loads.end)
    this.#refresh = keepCurrent({
      signal: life,
      sessionId: this.#launch.sessionId,
      afterNewsMs: [200, 200],
      pauseMs: (failures) => (failures > 0 ? retryPauseMs(failures) : REFRESH_MS),
      read: (signal) =>
        this.#read(signal).catch((error: unknown) => {
          // The error is thrown on, so that keepCurrent learns of it as well; an aborted read
          // leaves the flag alone.
          if (!signal.aborted) this.state.patch({ hasFailed: true })
          throw error
        }),
    })
  }

  readonly select = (selectedId: string): void => {
    // Ending the load first keeps a late result for the previous copy from being published after
    // the new choice.
    this.#loads.end()
    this.state.patch({ selectedId })
    this.#refresh()
  }

  async #read(signal: AbortSignal): Promise<void> {
    const copies = copiesOfLaunch((await this.#api.cohostCopies({ signal })).items, this.#launch.groupId)
    // The selection is read after the list has arrived, so a choice made during that request
    // counts.
    const selectedId = keepSelected(copies, this.state.get().selectedId)
    this.state.patch({ copies, selectedId })
    const copy = copies.find(({ id }) => id === selectedId)
    if (copy && editionOf(copy) !== this.state.get().loaded?.edition) {
      const wanted = this.#loads.begin()
      const loaded = await this.#load(copy, wanted).catch((error: unknown) => {
        // A load ended by select is no failure: its error becomes undefined, and nothing is
        // published.
        if (!wanted.aborted) throw error
      })
      if (loaded && !wanted.aborted) this.state.patch({ loaded })
    }
    this.state.patch({ hasFailed: false })
  }

  async #load(copy: ContractTeamCopy, signal: AbortSignal): Promise<LiveCopyDocument> {
    const { loaded } = this.state.get()
    const view = await this.#api.cohostView(copy.id, { signal })
    const { sha256, pages } = view.document
    // With an unchanged hash the held bytes serve again, so a new signature alone costs no PDF
    // download.
    let bytes = loaded?.overlay?.view.document.sha256 === sha256 ? loaded.bytes : null
    if (!bytes) {
      const pdf = await inspectContractPdf(await this.#api.cohostDocument(copy.id, { signal }), signal)
      insist(pdf.sha256 === sha256, 'document_changed')
      bytes = pdf.bytes
    }
    const images = await readSignatureImages(view.signatures, loaded?.overlay?.images, (digest) =>
      this.#api.cohostImage(copy.id, digest, { signal }),
    )
    const { amendments } = view
    // The edition comes from the listed copy, the same source that the next read compares with.
    return { copyId: copy.id, edition: editionOf(copy), bytes, pages, amendments, overlay: { view, images } }
  }
}
