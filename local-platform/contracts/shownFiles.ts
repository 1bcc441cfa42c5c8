import { text } from '@/lib/language/text'
import { BadFile } from '../ground/apart/BadFile'
import { runApart } from '../ground/apart/runApart'
import { badRequest } from '../ground/refusal'
import type { Stored } from '../ground/storage/records'
import type { Platform } from '../platform'
import { FILES, type StoredFile } from '../services/files/fileStore'
import { contentTypeOf } from '../services/files/fileTypes'
import { FIRST_OF_PICTURES, PREPARATION } from './pdf/preparation'
import type { rewritePdfAt } from './pdf/preparePdf'
import type { rewritePictureAt } from './rewritePicture'

type Ground = Pick<Platform, 'files' | 'records'>

const PDFS = {
  module: new URL('./pdf/preparePdf.ts', import.meta.url),
  name: 'rewritePdfAt',
  timeLimitMs: 10 * 60_000,
  refusal: text(
    'This PDF cannot be signed: it is locked, or a part of it is damaged. Print it to a new PDF, and upload that one.',
  ),
}
const PICTURES = {
  module: new URL('./rewritePicture.ts', import.meta.url),
  name: 'rewritePictureAt',
  timeLimitMs: 60_000,
  refusal: text('This picture cannot be signed. It has to be saved anew as a JPG, and uploaded again.'),
}

export const isPdf = ({ key }: StoredFile) => contentTypeOf(key) === 'application/pdf'

/** Whether this very file is what people are shown. */
const isShownItself = (file: StoredFile) =>
  file.shownKey === file.key && (!isPdf(file) || (file.shownBy ?? 0) >= FIRST_OF_PICTURES)

/** The upload that a shown file was made from. If that is lost, the file itself. */
function findUpload({ files, records }: Ground, file: Stored<StoredFile>): Stored<StoredFile> {
  if (!isShownItself(file)) return file
  const { id, key: shownKey, ownerId, uploadKey = '' } = file
  // Older records have no `uploadKey`: only the upload names its shown file.
  const uploads = () => records.of(FILES).list({ ownerId, shownKey })
  return files.find(uploadKey) ?? uploads().find((one) => one.id !== id) ?? file
}

/** The file that people read and sign in place of an uploaded document, if it has been written. */
export function findShownFile(ground: Ground, file: Stored<StoredFile>): Stored<StoredFile> | null {
  const { shownKey } = findUpload(ground, file)
  return shownKey ? ground.files.find(shownKey) : null
}

/** Whether an upload has a shown file that is up to date. */
const hasShownFile = (upload: StoredFile): boolean =>
  isShownItself(upload) ||
  (upload.shownKey !== undefined && (!isPdf(upload) || upload.shownBy === PREPARATION))

/** Whether people are shown a document just as this file has it. */
export function isShownNow(ground: Ground, file: Stored<StoredFile>): boolean {
  const upload = findUpload(ground, file)
  return hasShownFile(upload) && upload.shownKey === file.key
}

/** Writes the shown file, unless there is one that is up to date. The upload stays as it is. */
export async function keepShownFile(
  platform: Platform,
  file: Stored<StoredFile>,
): Promise<Stored<StoredFile>> {
  const { files, records } = platform
  const upload = findUpload(platform, file)
  const known = hasShownFile(upload) && findShownFile(platform, upload)
  if (known) return known
  const { refusal, ...writer } = isPdf(upload) ? PDFS : PICTURES
  const bytes = await runApart<typeof rewritePdfAt | typeof rewritePictureAt>(
    { ...writer, account: upload.ownerId },
    files.pathOf(upload),
  ).catch((error: unknown) => {
    throw error instanceof BadFile ? badRequest(refusal) : error
  })
  const stored = records.of(FILES)
  const made = await files.save(upload.name, Buffer.from(bytes), upload.ownerId, {}, ({ id, key }) => {
    // Somebody else may have opened the same document meanwhile.
    const now = stored.need(upload.id)
    const shownKey = hasShownFile(now) ? now.shownKey : key
    stored.update(upload.id, { shownKey, shownBy: PREPARATION })
    stored.update(id, { shownKey, shownBy: PREPARATION, uploadKey: upload.key })
  })
  return findShownFile(platform, stored.need(made.id)) ?? made
}

/** Copies a document and its upload for another account, which keeps them for good. */
export async function copyDocument(
  { files, records }: Platform,
  file: Stored<StoredFile>,
  ownerId: string | null,
) {
  const upload = findUpload({ files, records }, file)
  const copy = await files.copy(file, ownerId)
  if (!isShownItself(file)) return copy
  const { key: uploadKey, id } = upload.id === file.id ? copy : await files.copy(upload, ownerId)
  const stored = records.of(FILES)
  const shown = { shownKey: copy.key, shownBy: file.shownBy }
  return records.transaction(() => {
    stored.update(id, shown)
    return stored.update(copy.id, { ...shown, uploadKey })
  })
}
