import { readFile } from 'node:fs/promises'
import { CONTRACT_PDF_MAX_BYTES, isPdfBytes } from '@protocol/contracts/formats'
import { textOf } from '@protocol/fields'
import { BadFile } from '../../ground/apart/BadFile'
import { runApart } from '../../ground/apart/runApart'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import {
  CONTRACT_FILES,
  type ContractFile,
  findFile,
  findUpload,
  isPicture,
  keepFile,
  sha256Of,
} from '../contractFiles'
import { PREPARATION } from '../pdf/preparation'
import type { preparePdf } from '../pdf/preparePdf'
import { refuseUnless } from '../refusals'
import { saveUpload } from '../saveUpload'
import { TEMPLATES } from './templates'

const PREPARER = {
  module: new URL('../pdf/preparePdf.ts', import.meta.url),
  name: 'preparePdf',
  // Each page takes half a second, and several on a busy machine.
  timeLimitMs: 10 * 60_000,
}

const isPrepared = (upload: Stored<ContractFile>) =>
  isPicture(upload) || (Boolean(upload.shownId) && upload.shownBy === PREPARATION)

/** Writes what signers are shown of an upload, and stores both. */
async function prepare(platform: Platform, ownerId: string, bytes: Buffer): Promise<Stored<ContractFile>> {
  const shown = await runApart<typeof preparePdf>({ ...PREPARER, account: ownerId }, bytes).catch(
    (error: unknown) => {
      if (error instanceof BadFile) return null
      throw error
    },
  )
  refuseUnless(shown && shown.bytes.length <= CONTRACT_PDF_MAX_BYTES, 'invalid_pdf')
  const facts = { ownerId, purpose: 'document', pages: shown.pages } as const
  const { id: shownId } = await keepFile(platform, facts, 'contract.pdf', shown.bytes)
  const files = platform.records.of(CONTRACT_FILES)
  const prepared = { shownId, shownBy: PREPARATION }
  files.update(shownId, prepared)
  const { id: uploadId } = await keepFile(platform, { ...facts, ...prepared }, 'contract.pdf', bytes)
  files.update(shownId, { uploadId })
  return files.update(uploadId, prepared)
}

/** Prepares a stored document again, unless the current version has prepared it. */
async function prepareStored(platform: Platform, ownerId: string, file: Stored<ContractFile>) {
  const upload = findUpload(platform, file)
  if (!isPrepared(upload)) await prepare(platform, ownerId, await readFile(platform.files.pathOf(upload)))
}

/** Stores an uploaded PDF, and beside it what its signers will be shown. */
export async function keepDocument(platform: Platform, ownerId: string, bytes: Buffer) {
  refuseUnless(isPdfBytes(bytes), 'invalid_pdf')
  return saveUpload(ownerId, async () => {
    const known = findFile(platform, { ownerId, purpose: 'document' }, sha256Of(bytes))
    if (!known) return prepare(platform, ownerId, bytes)
    await prepareStored(platform, ownerId, known)
    return known
  })
}

/** Before a template is opened or sent: prepares its document, unless that is up to date. */
export async function prepareTemplate(platform: Platform, ownerId: string, templateId: unknown) {
  const { records } = platform
  const template = records.of(TEMPLATES).find({ id: textOf(templateId), ownerId })
  const document = template && records.of(CONTRACT_FILES).get(template.content.document.documentId)
  if (document) await prepareStored(platform, ownerId, document)
}
