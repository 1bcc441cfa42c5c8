import type { ContractHostSignView, ContractSignValue } from '@protocol/contracts/records'
import { statusOf } from '@/lib/api/ApiError'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import { contractErrorCode, contractsError, refuseUnless } from '../core/client/errors'
import { retryContractRequest } from '../core/client/retry'
import { newContractId } from '../core/document/contractDraft'
import type { CopyAttempt, HostSignAttempt, HostSignCopy, HostSignPlan } from './hostSignAttempt'
import { termsOf } from './planSignature'

export type HostSignApi = Pick<
  ContractManagerApi,
  | 'getHostSignView'
  | 'getHostSignEligibility'
  | 'readHostSignDocument'
  | 'readHostSignatureImage'
  | 'getHostSigningDefaults'
  | 'getSignatureProfile'
  | 'saveProfileSignature'
  | 'uploadHostSignatureImage'
  | 'signHostCopy'
>

/** One press of the button. */
export interface SigningRun {
  api: HostSignApi
  plan: HostSignPlan
  /** The other copies of the launch, as the host was shown them. */
  others: readonly ContractHostSignView[]
  signal: AbortSignal
}

export interface GroupProgress {
  signed: number
  failed: number
  total: number
}

/** The other copies are signed only under the terms of the one that the host has read. */
async function readCopy({ api, plan, signal }: SigningRun, copyId: string) {
  const view = await api.getHostSignView(copyId, { signal })
  refuseUnless(view.canSign, view.reason || 'copy_locked')
  refuseUnless(termsOf(view) === plan.terms, 'copy_changed')
  return view
}

async function uploadDrawings(
  { api, plan, signal }: SigningRun,
  copyId: string,
  revision: number,
  attempt: CopyAttempt,
) {
  if (attempt.uploadRevision !== revision) attempt.uploads.clear()
  attempt.uploadRevision = revision
  for (const [sha256, blob] of plan.drawings) {
    if (attempt.uploads.has(sha256)) continue
    const upload = { requestKey: `sig_${revision}_${sha256}`, blob }
    const receipt = await retryContractRequest(
      (limited) => api.uploadHostSignatureImage(copyId, revision, { ...upload, signal: limited }),
      { signal },
    )
    if (receipt.sha256 !== sha256) throw contractsError('invalid_signature_receipt')
    attempt.uploads.set(sha256, receipt)
  }
}

function withReceipts({ value }: HostSignPlan, { uploads }: CopyAttempt): ContractSignValue {
  const values = Object.entries(value.values).map(([id, one]) => [
    id,
    typeof one === 'object' && one.method === 'drawn' ? { method: 'drawn', ...uploads.get(one.sha256) } : one,
  ])
  return { ...value, values: Object.fromEntries(values) as ContractSignValue['values'] }
}

/**
 * Signs one copy. On the other copies of a launch, only signatures that the host was shown count as
 * read: the platform refuses a copy on which somebody has written since.
 */
export async function signCopy(
  run: SigningRun,
  copyId: string,
  attempt: CopyAttempt,
  known?: ContractHostSignView,
) {
  const { api, plan, others, signal } = run
  if (!attempt.command) {
    const { revision } = known ?? (await readCopy(run, copyId))
    const shown = known ?? others.find((view) => view.id === copyId && view.revision === revision)
    await uploadDrawings(run, copyId, revision, attempt)
    attempt.command = {
      requestKey: newContractId('host-sign'),
      revision,
      value: withReceipts(plan, attempt),
      readSignatures: shown?.signatures.length ?? 0,
    }
  }
  const { command } = attempt
  const sign = (limited?: AbortSignal) => api.signHostCopy(copyId, command, { signal: limited })
  await retryContractRequest(sign, { signal }).catch((error) => {
    // Nothing was signed, and the host has to read the copy again.
    if (contractErrorCode(error) === 'revision_changed') attempt.command = undefined
    throw error
  })
}

/** Whether asking again cannot help. */
function isRefusal(error: unknown): boolean {
  const mayPass = ['', 'request_unconfirmed', 'concurrent_copy_change'].includes(contractErrorCode(error))
  return !mayPass && statusOf(error) < 500
}

/** Signs the other copies of a launch one after another. One that fails does not stop the rest. */
export async function signGroup(
  run: SigningRun,
  copies: readonly HostSignCopy[],
  { group }: HostSignAttempt,
  onProgress: (progress: GroupProgress) => void,
): Promise<void> {
  const failures: unknown[] = []
  let signed = 1
  const report = () => onProgress({ signed, failed: failures.length, total: copies.length + 1 })
  report()
  for (const { id } of copies) {
    const attempt: CopyAttempt = group.get(id) ?? { uploads: new Map() }
    group.set(id, attempt)
    try {
      if (!attempt.done) await signCopy(run, id, attempt)
      attempt.done = true
    } catch (error) {
      run.signal.throwIfAborted()
      attempt.done = contractErrorCode(error) === 'already_signed'
      if (!attempt.done) failures.push(error)
    }
    if (attempt.done) signed += 1
    report()
  }
  refuseUnless(failures.length === 0, failures.some(isRefusal) ? 'group_blocked' : 'group_partial')
}
