import { CONTRACT_FINAL_PDF_MAX_BYTES } from '@protocol/contracts/formats'
import type { FastifyReply } from 'fastify'
import { runApart } from '../../ground/apart/runApart'
import type { Platform } from '../../platform'
import { CONTRACT_FILES, findFile, keepFile, privateFileHeaders, sendFile, sha256Of } from '../contractFiles'
import type { PdfEdition, writeSignedPdf } from '../pdf/writeSignedPdf'
import { refuseUnless } from '../refusals'
import { changeCopy } from './changeCopy'
import { COPIES, drawnDigestsOf, type StoredCopy } from './copyRecord'

const WRITER = {
  module: new URL('../pdf/writeSignedPdf.ts', import.meta.url),
  name: 'writeSignedPdf',
  timeLimitMs: 60_000,
}
const MOST_PARTIALS_AT_ONCE = 6

interface Workshop {
  /** The copies whose final PDF is being written. */
  finishing: Set<string>
  /** Final PDFs wait here, two at a time: fifty of them must not stand before somebody's upload. */
  queues: Promise<void>[]
  partials: number
  isClosed: boolean
}

const workshops = new WeakMap<Platform, Workshop>()

function workshopOf(platform: Platform): Workshop {
  const workshop = workshops.get(platform) ?? {
    finishing: new Set(),
    queues: [Promise.resolve(), Promise.resolve()],
    partials: 0,
    isClosed: false,
  }
  workshops.set(platform, workshop)
  return workshop
}

/** A PDF that is still being written is dropped; its copy stays "pending" and is taken up after the next start. */
export function stopWritingPdfs(platform: Platform) {
  workshopOf(platform).isClosed = true
}

function writePdf(platform: Platform, copy: StoredCopy, edition: PdfEdition) {
  const { records, files } = platform
  const source = records.of(CONTRACT_FILES).need(copy.document.fileId)
  const imagePaths = drawnDigestsOf(copy).flatMap((sha256) => {
    const image = findFile(platform, { ownerId: copy.ownerId, purpose: 'signature' }, sha256)
    return image ? [[sha256, files.pathOf(image)] as const] : []
  })
  return runApart<typeof writeSignedPdf>(WRITER, {
    copy,
    edition,
    sourcePath: files.pathOf(source),
    pages: source.pages ?? [],
    imagePaths: Object.fromEntries(imagePaths),
  })
}

async function finish(platform: Platform, copy: StoredCopy, isMeantToFail: boolean) {
  const isWanted = () => !workshopOf(platform).isClosed && platform.records.of(COPIES).get(copy.id) !== null
  if (!isWanted()) return
  const bytes = isMeantToFail
    ? null
    : await writePdf(platform, copy, 'final').catch((error: unknown) => {
        if (isWanted()) console.error(`The signed PDF of contract ${copy.id} could not be written:`, error)
        return null
      })
  if (!isWanted()) return
  const isUsable = bytes !== null && bytes.length <= CONTRACT_FINAL_PDF_MAX_BYTES
  const file = isUsable
    ? await keepFile(platform, { ownerId: copy.ownerId, purpose: 'signed' }, 'signed.pdf', bytes)
    : null
  changeCopy(platform, copy.id, { type: 'finalize', file: file && { fileId: file.id, sha256: file.sha256 } })
}

/**
 * Has the final PDF written if the copy waits for one. Called at the last signature and whenever a copy is shown, so
 * a restart or a full disk only delays it. Tests hold or fail it with `{ switch: 'contractPdf', outcome }`.
 */
export function ensureFinalPdf(platform: Platform, copy: StoredCopy) {
  const { finishing, queues } = workshopOf(platform)
  if (copy.artifact.status !== 'pending' || finishing.has(copy.id)) return
  const outcome = platform.faults.switched('contractPdf')?.outcome
  if (outcome === 'pending') return
  finishing.add(copy.id)
  const finished = (queues.shift() ?? Promise.resolve())
    .then(() => finish(platform, copy, outcome === 'failed'))
    .catch((error: unknown) =>
      console.error(`The signed PDF of contract ${copy.id} could not be stored:`, error),
    )
    .finally(() => finishing.delete(copy.id))
  queues.push(finished)
}

const pageCounts = ({ document }: StoredCopy) => ({
  'X-Contract-Source-Pages': document.sourcePages,
  'X-Contract-Document-Pages': document.pages.length,
})

export function needFinalPdf(platform: Platform, copy: StoredCopy) {
  ensureFinalPdf(platform, copy)
  refuseUnless(copy.artifact.status !== 'failed', 'final_artifact_failed')
  refuseUnless(copy.artifact.fileId, 'final_artifact_not_ready')
  return platform.records.of(CONTRACT_FILES).need(copy.artifact.fileId)
}

/** Answers with the copy's document as it was sent, without any value. */
export const sendDocumentPdf = (platform: Platform, reply: FastifyReply, copy: StoredCopy) =>
  sendFile(
    platform,
    reply.headers(pageCounts(copy)),
    platform.records.of(CONTRACT_FILES).need(copy.document.fileId),
  )

export function sendFinalPdf(platform: Platform, reply: FastifyReply, copy: StoredCopy) {
  const file = needFinalPdf(platform, copy)
  return sendFile(platform, reply.headers(pageCounts(copy)), file)
}

/** Answers with what has been signed so far. It is written for this request, and says on each page that it is not final. */
export async function sendUnfinishedPdf(
  platform: Platform,
  reply: FastifyReply,
  copy: StoredCopy,
  edition: Exclude<PdfEdition, 'final'>,
) {
  const workshop = workshopOf(platform)
  refuseUnless(workshop.partials < MOST_PARTIALS_AT_ONCE, 'partial_pdf_busy')
  workshop.partials += 1
  try {
    const bytes = await writePdf(platform, copy, edition)
    refuseUnless(bytes.length <= CONTRACT_FINAL_PDF_MAX_BYTES, 'finalizer_input_limit')
    return reply
      .headers({ ...privateFileHeaders('application/pdf', sha256Of(bytes)), ...pageCounts(copy) })
      .send(Buffer.from(bytes))
  } finally {
    workshop.partials -= 1
  }
}
