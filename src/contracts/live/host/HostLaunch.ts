import { contractPdfFileName } from '@protocol/contracts/contractPdfFileName'
import type { HostSignEligibility } from '@protocol/contracts/records'
import { text } from '@/lib/language/text'
import { createLiveRecord } from '@/lib/live/Live'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractErrorCode } from '../../core/client/errors'
import { createHostSignAttempt, type HostSignAttempt } from '../../host-signing/hostSignAttempt'
import { askInSlices, copiesOfLaunch, listSessionCopies, type SessionIds } from '../launchCopies'
import type { LaunchRow } from './loadCopyDocument'

export const FINAL_FAILED = text('Everyone has signed this copy, but its final PDF could not be prepared.')
const DOWNLOAD_FAILURES = new Map([
  [
    'checksum_mismatch',
    text('The signed PDF did not pass its integrity check, so nothing was saved. Try again.'),
  ],
  ['final_artifact_failed', FINAL_FAILED],
  ['final_artifact_not_ready', text('The signed PDF is still being prepared. Try again in a moment.')],
])

/** A copy of the launch, and whether it waits for this user's signature. */
export type HostRow = LaunchRow & { eligibility?: HostSignEligibility }

type SignableCopy = Pick<LaunchRow, 'id' | 'revision' | 'title'>

interface HostLaunchState {
  /** While the signing dialog is open. */
  signing: { key: string; copy: SignableCopy; group: SignableCopy[]; attempt: HostSignAttempt } | null
  isBusy: boolean
  /** What came of the last action, for the translator. */
  notice: string
}

const readEligibility = (api: ContractManagerApi, rows: readonly LaunchRow[], signal?: AbortSignal) =>
  askInSlices(
    rows.map(({ id }) => id),
    (slice) => api.getHostSignEligibilities(slice, { signal }),
  )

/** A manager lists all copies of the workspace, a team member those that they sign. */
export async function listHostRows(
  api: ContractManagerApi,
  session: SessionIds,
  { groupId, isManager }: { groupId: string; isManager: boolean },
  signal: AbortSignal,
): Promise<HostRow[]> {
  const listed: LaunchRow[] = isManager
    ? (await listSessionCopies(api, session, signal)).flatMap(({ revision, ...copy }) =>
        revision ? [{ ...copy, revision }] : [],
      )
    : (await api.listTeamCopies(session, { signal })).items
  const rows = copiesOfLaunch(listed, groupId)
  const answers = await readEligibility(api, rows, signal)
  return rows.map((row) => ({ ...row, eligibility: answers.find(({ copyId }) => copyId === row.id) }))
}

/** What the host's side does with a shared launch: they sign it, and download a signed copy. */
export class HostLaunch {
  readonly state = createLiveRecord<HostLaunchState>({ signing: null, isBusy: false, notice: '' })
  readonly #api: ContractManagerApi
  /** By copy and revision: a signing that is opened again goes on with its uploads and its key. */
  readonly #attempts = new Map<string, HostSignAttempt>()

  constructor(api: ContractManagerApi) {
    this.#api = api
  }

  /**
   * Opens the signing of every copy that waits for this user, beginning with the one on the screen. Returns false when
   * none does any more, so that the rows are out of date.
   */
  async startHostSigning(rows: readonly HostRow[], selected: HostRow): Promise<boolean> {
    if (this.state.get().isBusy) return true
    this.state.patch({ isBusy: true, notice: '' })
    const eligibility = await readEligibility(this.#api, rows).catch(() => [])
    if (eligibility.length < rows.length) {
      const notice = text("Couldn't check which copies need your signature. Try again.")
      this.state.patch({ isBusy: false, notice })
      return true
    }
    const group = rows.flatMap(({ id, title }) => {
      const answer = eligibility.find(({ copyId }) => copyId === id)
      return answer?.canSign ? [{ id, title, revision: answer.revision }] : []
    })
    const copy = group.find(({ id }) => id === selected.id) ?? group[0]
    this.state.patch({ isBusy: false, signing: copy ? this.#signingOf(copy, group) : null })
    return copy !== undefined
  }

  /** Saves the signed PDF of a completed copy. */
  async downloadSignedCopy({ id, title }: HostRow): Promise<void> {
    if (this.state.get().isBusy) return
    this.state.patch({ isBusy: true, notice: '' })
    try {
      downloadBlob(await this.#api.downloadFinalCopyPdf(id), contractPdfFileName(title, 'SIGNED'))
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
}
