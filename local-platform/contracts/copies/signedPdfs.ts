import type { FastifyReply } from 'fastify'
import { CONTRACT_FINAL_PDF_MAX_BYTES } from '@protocol/contracts/formats'
import { BadFile } from '../../ground/apart/BadFile'
import { runApart } from '../../ground/apart/runApart'
import type { Platform } from '../../platform'
import {
  CONTRACT_FILES,
  findFile,
  isPicture,
  keepFile,
  privateFileHeaders,
  sendFile,
  sha256Of,
} from '../contractFiles'
import type { PdfEdition, writeSignedPdf } from '../pdf/writeSignedPdf'
import { refuseUnless } from '../refusals'
import { changeCopy } from './changeCopy'
import { COPIES, drawnDigestsOf, FINAL_PDF, type StoredCopy } from './copyRecord'

const WRITER = {
  module: new URL('../pdf/writeSignedPdf.ts', import.meta.url),
  name: 'writeSignedPdf',
  // Long, because documents that an earlier version has sent are prepared first.
  timeLimitMs: 12 * 60_000,
}
const MAX_PARTIALS_AT_ONCE = 6

interface Workshop {
  /** The final PDFs that are being written, by their copies. */
  finishing: Map<string, Promise<void>>
  /** Two at a time for each account: fifty PDFs must not hold up somebody else's upload. */
  queues: Map<string, Promise<void>[]>
  /** The accounts for which unfinished PDFs are being written. */
  partials: string[]
  isClosed: boolean
}

const workshops = new WeakMap<Platform, Workshop>()

function workshopOf(platform: Platform): Workshop {
  const workshop = workshops.get(platform) ?? {
    finishing: new Map(),
    queues: new Map(),
    partials: [],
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
  return runApart<typeof writeSignedPdf>(
    { ...WRITER, account: copy.ownerId },
    {
      copy,
      edition,
      sourcePath: files.pathOf(source),
      isPrepared: isPicture(source),
      pages: source.pages ?? [],
      imagePaths: Object.fromEntries(imagePaths),
    },
  )
}

async function finish(platform: Platform, copyId: string) {
  const isWanted = () => {
    if (workshopOf(platform).isClosed) throw new Error('The platform is closing.')
    return platform.records.of(COPIES).get(copyId)?.artifact.status === 'pending'
  }
  if (!isWanted()) return
  const copy = platform.records.of(COPIES).need(copyId)
  const outcome = platform.faults.switched('contractPdf')?.outcome
  if (outcome === 'pending') throw new Error('A test holds this PDF back.')
  const bytes =
    outcome === 'failed'
      ? null
      : await writePdf(platform, copy, 'final').catch((error: unknown) => {
          if (!(error instanceof BadFile)) throw error
          console.error(`The document of contract ${copyId} cannot be written on:`, error)
          return null
        })
  if (!isWanted()) return
  const isUsable = bytes !== null && bytes.length <= CONTRACT_FINAL_PDF_MAX_BYTES
  const file = isUsable
    ? await keepFile(platform, { ownerId: copy.ownerId, purpose: 'signed' }, 'signed.pdf', bytes)
    : null
  if (isWanted())
    changeCopy(platform, copyId, {
      type: 'finalize',
      file: file && { fileId: file.id, sha256: file.sha256 },
    })
}

/** Writes the final PDF of a copy that waits for one. Rejects when that has to be tried again. */
export function writeFinalPdf(platform: Platform, copyId: string): Promise<void> {
  const { finishing, queues } = workshopOf(platform)
  const running = finishing.get(copyId)
  if (running) return running
  const account = platform.records.of(COPIES).get(copyId)?.ownerId ?? ''
  const own = queues.get(account) ?? [Promise.resolve(), Promise.resolve()]
  queues.set(account, own)
  const finished = (own.shift() ?? Promise.resolve())
    .then(() => finish(platform, copyId))
    .finally(() => finishing.delete(copyId))
  finishing.set(copyId, finished)
  own.push(finished.catch(() => {}))
  return finished
}

/** Whether everybody has just signed a copy of the account, and its signers wait for the PDF. */
export const isWritingFinalPdfs = ({ records, due }: Platform, ownerId: string): boolean =>
  due.listUnderWay(FINAL_PDF).some(({ copyId }) => records.of(COPIES).get(copyId)?.ownerId === ownerId)

/** Tries at once when somebody opens a copy whose PDF failed before, for example on a full disk. */
export function ensureFinalPdf(platform: Platform, copy: StoredCopy) {
  if (copy.artifact.status === 'pending')
    writeFinalPdf(platform, copy.id).catch((error: unknown) =>
      console.error(`The signed PDF of contract ${copy.id} could not be written yet:`, String(error)),
    )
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
  const { partials } = workshopOf(platform)
  const { ownerId } = copy
  refuseUnless(partials.filter((one) => one === ownerId).length < MAX_PARTIALS_AT_ONCE, 'partial_pdf_busy')
  partials.push(ownerId)
  try {
    const bytes = await writePdf(platform, copy, edition)
    refuseUnless(bytes.length <= CONTRACT_FINAL_PDF_MAX_BYTES, 'finalizer_input_limit')
    return reply
      .headers({ ...privateFileHeaders('application/pdf', sha256Of(bytes)), ...pageCounts(copy) })
      .send(Buffer.from(bytes))
  } finally {
    partials.splice(partials.indexOf(ownerId), 1)
  }
}
