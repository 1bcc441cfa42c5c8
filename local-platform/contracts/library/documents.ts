import { readFile } from 'node:fs/promises'
import { CONTRACT_PDF_MAX_BYTES, isPdfBytes } from '@protocol/contracts/formats'
import { textOf } from '@protocol/fields'
import { BadFile } from '../../ground/apart/BadFile'
import { runApart } from '../../ground/apart/runApart'
import type { Platform } from '../../platform'
import { CONTRACT_FILES, type ContractFile, findFile, keepFile, sha256Of } from '../contractFiles'
import { PREPARATION } from '../pdf/preparation'
import type { preparePdf } from '../pdf/preparePdf'
import { refuseUnless } from '../refusals'
import { TEMPLATES } from './templates'

const PREPARER = {
  module: new URL('../pdf/preparePdf.ts', import.meta.url),
  name: 'preparePdf',
  // Each page takes half a second, and several on a busy machine.
  timeLimitMs: 10 * 60_000,
}

const isPrepared = ({ shownId, shownBy }: ContractFile) => Boolean(shownId) && shownBy === PREPARATION

/** Stores an uploaded PDF, and beside it what its signers will be shown. */
export async function keepDocument(platform: Platform, ownerId: string, bytes: Buffer) {
  refuseUnless(isPdfBytes(bytes), 'invalid_pdf')
  const facts = { ownerId, purpose: 'document' } as const
  const known = findFile(platform, facts, sha256Of(bytes))
  if (known && isPrepared(known)) return known
  const shown = await runApart<typeof preparePdf>({ ...PREPARER, account: ownerId }, bytes).catch(
    (error: unknown) => {
      if (error instanceof BadFile) return null
      throw error
    },
  )
  refuseUnless(shown && shown.bytes.length <= CONTRACT_PDF_MAX_BYTES, 'invalid_pdf')
  const { pages } = shown
  const { id: shownId } = await keepFile(platform, { ...facts, pages }, 'contract.pdf', shown.bytes)
  const files = platform.records.of(CONTRACT_FILES)
  const prepared = { shownId, shownBy: PREPARATION }
  files.update(shownId, prepared)
  return known
    ? files.update(known.id, prepared)
    : keepFile(platform, { ...facts, pages, ...prepared }, 'contract.pdf', bytes)
}

/** Before a template is opened or sent: for an upload of an earlier version there is nothing yet that its signers could be shown, or not as it is now. */
export async function prepareTemplate(platform: Platform, ownerId: string, templateId: unknown) {
  const { records, files } = platform
  const template = records.of(TEMPLATES).find({ id: textOf(templateId), ownerId })
  const uploads = records.of(CONTRACT_FILES)
  const upload = template && uploads.get(template.content.document.documentId)
  if (!upload || isPrepared(upload)) return
  const { shownId, shownBy } = await keepDocument(platform, ownerId, await readFile(files.pathOf(upload)))
  uploads.update(upload.id, { shownId, shownBy })
}
