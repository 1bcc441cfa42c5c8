import { readFile } from 'node:fs/promises'
import { text } from '@/lib/language/text'
import { BadFile } from '../ground/apart/BadFile'
import { runApart } from '../ground/apart/runApart'
import { badRequest } from '../ground/refusal'
import type { Stored } from '../ground/storage/records'
import type { Platform } from '../platform'
import { FILES, type StoredFile } from '../services/files/fileStore'
import { contentTypeOf } from '../services/files/fileTypes'
import { PREPARATION } from './pdf/preparation'
import type { rewritePdf } from './pdf/preparePdf'
import type { rewritePicture } from './rewritePicture'

const PDFS = {
  module: new URL('./pdf/preparePdf.ts', import.meta.url),
  name: 'rewritePdf',
  timeLimitMs: 10 * 60_000,
  refusal: text(
    'This PDF cannot be signed: it is locked, or a part of it is damaged. Print it to a new PDF, and upload that one.',
  ),
}
const PICTURES = {
  module: new URL('./rewritePicture.ts', import.meta.url),
  name: 'rewritePicture',
  timeLimitMs: 60_000,
  refusal: text('This picture cannot be signed. It has to be saved anew as a JPG, and uploaded again.'),
}

/** The file that people read and sign in place of an uploaded document, if it has been written. */
export const findShownFile = ({ files }: Pick<Platform, 'files'>, { shownKey }: StoredFile) =>
  shownKey ? files.find(shownKey) : null

const isPdf = ({ key }: StoredFile) => contentTypeOf(key) === 'application/pdf'

/** Whether that file is as people are shown it now: an earlier version may have made it. */
export const hasShownFile = (upload: StoredFile): boolean =>
  upload.shownKey !== undefined && (!isPdf(upload) || upload.shownBy === PREPARATION)

/** Writes that file, once for each version. The upload stays as it came. */
export async function keepShownFile(
  platform: Platform,
  upload: Stored<StoredFile>,
): Promise<Stored<StoredFile>> {
  const { files, records } = platform
  const known = hasShownFile(upload) && findShownFile(platform, upload)
  if (known) return known
  const { refusal, ...writer } = isPdf(upload) ? PDFS : PICTURES
  const bytes = await runApart<typeof rewritePdf | typeof rewritePicture>(
    { ...writer, account: upload.ownerId },
    await readFile(files.pathOf(upload)),
  ).catch((error: unknown) => {
    throw error instanceof BadFile ? badRequest(refusal) : error
  })
  const stored = records.of(FILES)
  const made = await files.save(upload.name, Buffer.from(bytes), upload.ownerId, {}, ({ id, key }) => {
    // Somebody else may have opened the same document meanwhile.
    const now = stored.need(upload.id)
    const shownKey = hasShownFile(now) ? now.shownKey : key
    for (const each of [upload.id, id]) stored.update(each, { shownKey, shownBy: PREPARATION })
  })
  return findShownFile(platform, stored.need(made.id)) ?? made
}
