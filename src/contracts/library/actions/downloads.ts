import { contractPdfFileName } from '@protocol/contracts/contractPdfFileName'
import type { ContractCopy } from '@protocol/contracts/records'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { createLive } from '@/lib/live/Live'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { safeLink } from '@/lib/safety/safeLink'
import { contractsError } from '../../core/client/errors'
import { isSignerRole } from '../../core/document/roles'
import { describeContractFailure } from '../../core/messages/describeContractFailure'
import { participantOf } from '../rows/libraryRows'
import { readAllCopies } from '../state/readAllPages'
import type { Refreshable } from './copyChanges'

/** How the last download ended. The sentences are for the translator. */
type DownloadOutcome = { at: 'started'; file: string; notes: string[] } | { at: 'failed'; sentence: string }

const ZIP_NAME = 'signed-contracts.zip'
const SOME_FAILED = text('Copies whose final PDF couldn’t be made aren’t included.')
const SOME_PENDING = text(
  'Copies whose final PDF is still being prepared aren’t included yet. Download again in a moment.',
)

function whyNoZip(hasPending: boolean, hasFailed: boolean): string {
  if (hasPending && hasFailed)
    return text(
      'Some final PDFs couldn’t be made, and the others are still being prepared. Try again in a moment.',
    )
  if (hasPending) return text('The final PDFs are still being prepared. Try again in a moment.')
  if (hasFailed) return text('The signatures are recorded, but the final PDFs couldn’t be made.')
  return text('No copy of this group has been signed by everyone yet.')
}

/** The end of the copy's id keeps namesakes apart; the name cannot leave the archive's folder. */
function pathInZip(copy: ContractCopy): string {
  const { name = '' } = participantOf(copy) ?? copy.recipients.find(isSignerRole) ?? {}
  const folder =
    Array.from(name.replace(/[^\p{L}\p{N} .-]/gu, ''))
      .slice(0, 80)
      .join('') || 'Signer'
  return `${folder}-${copy.id.slice(-6)}/${contractPdfFileName(copy.title, 'SIGNED')}`
}

/** Opens the file of an earlier contract beside the page, if its address is a web address. */
export function openEarlierContract(fileUrl: string): void {
  const url = safeLink(URL.canParse(fileUrl) ? fileUrl : new URL(fileUrl, window.location.origin).href)
  if (!url) throw contractsError('invalid_document', 400)
  window.open(url, '_blank', 'noopener,noreferrer')
}

/** Saves the PDFs of sent copies. The client has checked each file against its digest before it gets here. */
export function createDownloads({ api, refresh }: Refreshable, save = downloadBlob) {
  const outcome = createLive<DownloadOutcome | null>(null)
  const downloads = createStillWanted()

  async function downloadContractPdf({ id, title, status, revision }: ContractCopy) {
    const signal = downloads.begin()
    const isPartial = status === 'partially_signed' && revision !== null
    const file = contractPdfFileName(title, isPartial ? 'PARTIAL' : 'SIGNED')
    outcome.set(null)
    try {
      const pdf = await (isPartial
        ? api.downloadPartialCopyPdf(id, revision, { signal })
        : api.downloadFinalCopyPdf(id, { signal }))
      if (signal.aborted) return
      save(pdf, file)
      outcome.set({ at: 'started', file, notes: [] })
    } catch (error) {
      if (signal.aborted) return
      const { sentence, kind } = describeContractFailure(
        error,
        text('The PDF could not be downloaded. Try again.'),
      )
      const isOutdated = kind === 'changed'
      outcome.set({
        at: 'failed',
        sentence: isOutdated
          ? text('This contract changed in the meantime. Try again from the refreshed list.')
          : sentence,
      })
      if (isOutdated) refresh()
    }
  }

  /** Throws, and saves nothing, when one of the files fails: an archive with a silent gap would mislead. */
  async function downloadGroupSignedPdfs(groupId: string) {
    const signal = downloads.begin()
    outcome.set(null)
    // Read anew: final PDFs get ready a moment after the last signature, and no list is told.
    const signed = (await readAllCopies(api, signal)).filter(
      (copy) => copy.groupId === groupId && copy.status === 'completed',
    )
    const ready = signed.filter(({ artifactStatus = 'ready' }) => artifactStatus === 'ready')
    const failedCount = signed.filter(({ artifactStatus }) => artifactStatus === 'failed').length
    const hasPending = ready.length + failedCount < signed.length
    if (ready.length === 0)
      return outcome.set({ at: 'failed', sentence: whyNoZip(hasPending, failedCount > 0) })
    const { zipSync } = await import('fflate')
    const files: Record<string, Uint8Array> = {}
    for (const copy of ready) {
      const pdf = await api.downloadFinalCopyPdf(copy.id, { signal })
      files[pathInZip(copy)] = new Uint8Array(await pdf.arrayBuffer())
    }
    if (signal.aborted) return undefined
    // PDFs are compressed already.
    const zip = zipSync(files, { level: 0 }) as Uint8Array<ArrayBuffer>
    save(new Blob([zip], { type: 'application/zip' }), ZIP_NAME)
    const notes = [...(failedCount > 0 ? [SOME_FAILED] : []), ...(hasPending ? [SOME_PENDING] : [])]
    return outcome.set({ at: 'started', file: ZIP_NAME, notes })
  }

  return { outcome, downloadContractPdf, downloadGroupSignedPdfs, end: downloads.end }
}

export type Downloads = ReturnType<typeof createDownloads>
