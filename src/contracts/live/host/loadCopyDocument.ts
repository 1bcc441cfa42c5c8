import type { ArtifactStatus, ContractTeamCopy } from '@protocol/contracts/records'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractErrorCode } from '../../core/client/errors'
import { inspectContractPdf } from '../../core/pdf/inspectContractPdf'
import { insist } from '../../signing/session/signingApi'
import type { LiveCopyDocument } from '../frame/LaunchDocument'
import { editionOf, readSignatureImages } from '../launchCopies'

/** A copy of a launch. A team member's list does not say how far the signed PDF is. */
export type LaunchRow = ContractTeamCopy & { artifactStatus?: ArtifactStatus }

export interface DocumentWish {
  api: ContractManagerApi
  row: LaunchRow
  /** The user signs this copy, or has signed it, for the host's side. */
  isSigner: boolean
  /** Proposals, and with them the amendments, are for the workspace's managers. */
  isManager: boolean
  /** What is on the screen: its PDF and pictures are not read again. */
  shown: LiveCopyDocument | null
  signal: AbortSignal
}

type Pages = Omit<LiveCopyDocument, 'copyId' | 'edition'>

const OVERLAY_TRIES = 3
const WRITTEN_BY_PLATFORM = { finalArtifact: true }

/** Everybody has signed, so a signed PDF is there or on its way. */
export const awaitsFinal = ({ status, artifactStatus }: LaunchRow) =>
  status === 'completed' && artifactStatus !== 'failed'

/** Null while it is being written. A completed copy never changes its revision, so the row's is the PDF's. */
async function readFinal({ api, row, signal }: DocumentWish): Promise<Pages | null> {
  try {
    const file = await api.downloadFinalCopyPdf(row.id, { signal })
    const { bytes, pages } = await inspectContractPdf(file, signal, WRITTEN_BY_PLATFORM)
    return { bytes, pages, amendments: '', isFinal: true }
  } catch (error) {
    if (contractErrorCode(error) === 'final_artifact_not_ready') return null
    throw error
  }
}

async function readSource({ api, row, shown, signal }: DocumentWish, revision: number, sha256: string) {
  if (shown?.overlay?.view.document.sha256 === sha256) return shown.bytes
  const file = await api.readHostSignDocument(row.id, revision, { sha256, signal })
  return (await inspectContractPdf(file, signal)).bytes
}

/** The unsigned PDF with its fields and signatures laid over it; null when that cannot be read. */
async function readOverlay(wish: DocumentWish, tries = OVERLAY_TRIES): Promise<Pages | null> {
  const { api, row, shown, signal } = wish
  try {
    const view = await api.getHostSignView(row.id, { signal })
    const bytes = await readSource(wish, view.revision, view.document.sha256)
    const images = await readSignatureImages(view.signatures, shown?.overlay?.images, (sha256) =>
      api.readHostSignatureImage(row.id, sha256, { signal }),
    )
    return { bytes, pages: view.document.pages, amendments: view.amendments, overlay: { view, images } }
  } catch (error) {
    signal.throwIfAborted()
    return contractErrorCode(error) === 'revision_changed' && tries > 1 ? readOverlay(wish, tries - 1) : null
  }
}

/** The PDF as it stands, without the appendix of amendments: a banner shows those. */
async function readPartial({ api, row, isManager, signal }: DocumentWish): Promise<Pages> {
  const file = await api.downloadPartialCopyPdf(row.id, row.revision, { signal })
  const { bytes, pages } = await inspectContractPdf(file, signal, WRITTEN_BY_PLATFORM)
  const { sourcePages, documentPages } = file
  const proposals =
    sourcePages && isManager
      ? await api.getHostProposals(row.id, row.revision, {}, { signal }).catch(() => null)
      : { amendments: '' }
  return {
    bytes,
    pages: pages.slice(0, proposals ? documentPages : sourcePages),
    amendments: proposals?.amendments ?? '',
    markPages: documentPages,
  }
}

async function readBestPages(wish: DocumentWish): Promise<Pages> {
  const { row, isSigner } = wish
  const pages =
    (awaitsFinal(row) ? await readFinal(wish) : null) ?? (isSigner ? await readOverlay(wish) : null)
  if (pages) return pages
  insist(row.status !== 'completed', awaitsFinal(row) ? 'final_artifact_not_ready' : 'final_artifact_failed')
  return readPartial(wish)
}

/** The best document of a copy: the signed PDF, else the view of one who signs it, else a PDF of how far it is. */
export async function loadCopyDocument(wish: DocumentWish): Promise<LiveCopyDocument> {
  return { ...(await readBestPages(wish)), copyId: wish.row.id, edition: editionOf(wish.row) }
}
