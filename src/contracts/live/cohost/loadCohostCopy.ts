/*
 * Loads one copy into the form that the viewer draws: the view comes first, because it names the
 * PDF's hash and the signatures to fetch. Whatever the known document already holds is offered for
 * reuse.
 */
import type { ContractTeamCopy } from '@protocol/contracts/records'
import { inspectContractPdf } from '../../core/pdf/inspectContractPdf'
import { insist } from '../../signing/session/signingApi'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import type { LiveCopyDocument } from '../frame/LaunchDocument'
import { editionOf, readSignatureImages } from '../launchCopies'

/** A copy of another account's launch, as somebody who runs the room may see it. */
export async function loadCohostCopy(
  api: LiveContractsClient,
  copy: ContractTeamCopy,
  known: LiveCopyDocument | null,
  signal: AbortSignal,
): Promise<LiveCopyDocument> {
  const view = await api.cohostView(copy.id, { signal })
  const { sha256, pages } = view.document
  // The hash decides, not the copy's id, so two copies with identical PDFs share one download.
  let bytes = known?.overlay?.view.document.sha256 === sha256 ? known.bytes : null
  if (!bytes) {
    const pdf = await inspectContractPdf(await api.cohostDocument(copy.id, { signal }), signal)
    // Guards against pairing this view with a PDF that does not match it.
    insist(pdf.sha256 === sha256, 'document_changed')
    bytes = pdf.bytes
  }
  const images = await readSignatureImages(view.signatures, known?.overlay?.images, (digest) =>
    api.cohostImage(copy.id, digest, { signal }),
  )
  const { amendments } = view
  return { copyId: copy.id, edition: editionOf(copy), bytes, pages, amendments, overlay: { view, images } }
}
