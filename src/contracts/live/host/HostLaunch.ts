import { contractPdfFileName } from '@protocol/contracts/contractPdfFileName'
import type { HostSignEligibility } from '@protocol/contracts/records'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { createLiveRecord } from '@/lib/live/Live'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractErrorCode } from '../../core/client/errors'
import { createHostSignAttempt, type HostSignAttempt } from '../../host-signing/hostSignAttempt'
import type { LiveCopyDocument } from '../frame/LaunchDocument'
import { keepCurrent, retryPauseMs } from '../keepCurrent'
import {
  askInSlices,
  copiesOfLaunch,
  editionOf,
  keepSelected,
  listSessionCopies,
  type SessionIds,
} from '../launchCopies'
import { awaitsFinal, type LaunchRow, loadCopyDocument } from './loadCopyDocument'

const REFRESH_MS = 20_000
const FINAL_PENDING_MS = 3000

export const FINAL_FAILED = text('Everyone has signed this copy, but its final PDF could not be prepared.')
const DOWNLOAD_FAILURES = new Map([
  [
    'checksum_mismatch',
    text('The signed PDF did not pass its integrity check, so nothing was saved. Try again.'),
  ],
  ['final_artifact_failed', FINAL_FAILED],
  ['final_artifact_not_ready', text('The signed PDF is still being prepared. Try again in a moment.')],
])

type SignableCopy = Pick<LaunchRow, 'id' | 'revision' | 'title'>

export interface HostLaunchState {
  /** Null until the first list has come. */
  rows: LaunchRow[] | null
  eligibility: readonly HostSignEligibility[]
  selectedId: string | null
  loaded: LiveCopyDocument | null
  /** The code of what went wrong in the last read. */
  failure: string | null
  /** While the signing dialog is open. */
  signing: { key: string; copy: SignableCopy; group: SignableCopy[]; attempt: HostSignAttempt } | null
  isBusy: boolean
  /** What came of the last action, for the translator. */
  notice: string
}

interface DeskSetup extends SessionIds {
  api: ContractManagerApi
  groupId: string
  /** A manager lists all copies of the workspace, a team member those that they sign. */
  isManager: boolean
  initialCopyId?: string | null
}

/** Whether the chosen copy is completed while an earlier document stands in for its signed PDF. */
export function isFinalPending({ rows, selectedId, loaded }: HostLaunchState): boolean {
  const row = rows?.find(({ id }) => id === selectedId)
  const hasFinal = loaded?.copyId === selectedId && loaded?.isFinal
  return row !== undefined && awaitsFinal(row) && !hasFinal
}

/** A shared launch for the host's side: its copies, the document of the chosen one, signing and the download. */
export class HostLaunch {
  readonly state = createLiveRecord<HostLaunchState>({
    rows: null,
    eligibility: [],
    selectedId: null,
    loaded: null,
    failure: null,
    signing: null,
    isBusy: false,
    notice: '',
  })
  readonly #setup: DeskSetup
  readonly #loads = createStillWanted()
  /** By copy and revision: a signing that is opened again goes on with its uploads and its key. */
  readonly #attempts = new Map<string, HostSignAttempt>()
  #refresh = () => {}

  constructor(setup: DeskSetup) {
    this.#setup = setup
    this.state.patch({ selectedId: setup.initialCopyId ?? null })
  }

  run(life: AbortSignal): void {
    life.addEventListener('abort', this.#loads.end)
    const calmMs = () => (isFinalPending(this.state.get()) ? FINAL_PENDING_MS : REFRESH_MS)
    this.#refresh = keepCurrent({
      signal: life,
      sessionId: this.#setup.sessionId,
      afterNewsMs: [200, 200],
      pauseMs: (failures) => (failures > 0 ? retryPauseMs(failures) : calmMs()),
      read: (signal) =>
        this.#refreshLaunch(signal).catch((error: unknown) => {
          const failure = contractErrorCode(error) || 'failed'
          if (!signal.aborted) this.state.patch({ failure })
          if (!failure.startsWith('final_artifact')) throw error
        }),
    })
  }

  readonly refresh = (): void => this.#refresh()

  readonly select = (selectedId: string): void => {
    this.#loads.end()
    this.state.patch({ selectedId, failure: null, notice: '' })
    this.#refresh()
  }

  /** Opens the signing of every copy that waits for this user, beginning with the one on the screen. */
  async startHostSigning(): Promise<void> {
    const { rows, selectedId, loaded, isBusy } = this.state.get()
    if (isBusy || !rows?.some((row) => row.id === selectedId && editionOf(row) === loaded?.edition)) return
    this.state.patch({ isBusy: true, notice: '' })
    const eligibility = await this.#readEligibility(rows).catch(() => [])
    if (eligibility.length < rows.length) {
      const notice = text("Couldn't check which copies need your signature. Try again.")
      return this.state.patch({ isBusy: false, notice })
    }
    const group = rows.flatMap(({ id, title }) => {
      const answer = eligibility.find(({ copyId }) => copyId === id)
      return answer?.canSign ? [{ id, title, revision: answer.revision }] : []
    })
    const copy = group.find(({ id }) => id === selectedId) ?? group[0]
    this.state.patch({ isBusy: false, eligibility, signing: copy ? this.#signingOf(copy, group) : null })
  }

  readonly closeSigning = (): void => {
    this.state.patch({ signing: null })
    this.#refresh()
  }

  /** Saves the chosen copy's signed PDF, or else that of the first completed one. */
  async downloadSignedCopy(): Promise<void> {
    const { rows, selectedId, isBusy } = this.state.get()
    const completed = rows?.filter(({ status }) => status === 'completed') ?? []
    const row = completed.find(({ id }) => id === selectedId) ?? completed[0]
    if (!row || isBusy) return
    this.state.patch({ isBusy: true, notice: '' })
    try {
      downloadBlob(
        await this.#setup.api.downloadFinalCopyPdf(row.id),
        contractPdfFileName(row.title, 'SIGNED'),
      )
      this.state.patch({ isBusy: false, notice: text('Signed PDF downloaded.') })
    } catch (error) {
      const failed = text("Couldn't download the signed PDF. Try again.")
      this.state.patch({ isBusy: false, notice: DOWNLOAD_FAILURES.get(contractErrorCode(error)) ?? failed })
    }
  }

  #signingOf(copy: SignableCopy, group: SignableCopy[]) {
    const key = `${copy.id}:${copy.revision}`
    const attempt = this.#attempts.get(key) ?? createHostSignAttempt()
    this.#attempts.set(key, attempt)
    return { key, copy, group, attempt }
  }

  async #listRows(signal: AbortSignal): Promise<LaunchRow[]> {
    const { api, isManager, groupId, roomId, sessionId } = this.#setup
    if (!isManager)
      return copiesOfLaunch((await api.listTeamCopies({ roomId, sessionId }, { signal })).items, groupId)
    const copies = await listSessionCopies(api, { roomId, sessionId }, signal)
    return copiesOfLaunch(
      copies.flatMap(({ revision, ...copy }) => (revision ? [{ ...copy, revision }] : [])),
      groupId,
    )
  }

  #readEligibility(rows: readonly LaunchRow[], signal?: AbortSignal) {
    const copyIds = rows.map(({ id }) => id)
    return askInSlices(copyIds, (slice) => this.#setup.api.getHostSignEligibilities(slice, { signal }))
  }

  async #refreshLaunch(signal: AbortSignal): Promise<void> {
    const rows = await this.#listRows(signal)
    const eligibility = await this.#readEligibility(rows, signal)
    const selectedId = keepSelected(rows, this.state.get().selectedId)
    this.state.patch({ rows, eligibility, selectedId })
    const row = rows.find(({ id }) => id === selectedId)
    const state = this.state.get()
    if (row && (editionOf(row) !== state.loaded?.edition || isFinalPending(state))) await this.#show(row)
    this.state.patch({ failure: null })
  }

  async #show(row: LaunchRow): Promise<void> {
    const { api, isManager } = this.#setup
    const { eligibility, loaded: shown } = this.state.get()
    const isSigner =
      eligibility.find(({ copyId }) => copyId === row.id)?.reason !== 'recipient_not_authorized'
    const signal = this.#loads.begin()
    try {
      const loaded = await loadCopyDocument({ api, row, isSigner, isManager, shown, signal })
      if (!signal.aborted) this.state.patch({ loaded })
    } catch (error) {
      if (!signal.aborted) throw error
    }
  }
}
