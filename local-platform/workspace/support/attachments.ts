/*
 * Takes in files for support tickets, hands them to tickets and lets their uploader delete them.
 * An upload is stored as a file plus a support-upload record that names its owner and starts
 * unattached. Filing a ticket sets the flag through attachUploads, and from then on the delete
 * route refuses the file. Clients refer to a file by its URL, which findOwnUpload turns back into
 * the two records.
 */
import type { FastifyInstance } from 'fastify'
import { listOf, recordOf, textOf } from '@protocol/fields'
import {
  isSupportedAttachmentType,
  SUPPORT_MAX_ATTACHMENTS_DEFAULT,
  SUPPORT_MAX_FILE_SIZE_DEFAULT,
  type SupportAttachment,
  type SupportTicket,
} from '@protocol/support'
import { text } from '@/lib/language/text'
import { bodyOf } from '../../ground/http/fields'
import { badRequest, notFound } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import { removeFile } from '../../partners/ledger/systemAlerts'
import type { Platform } from '../../platform'
import type { StoredFile } from '../../services/files/fileStore'
import { contentTypeOf } from '../../services/files/fileTypes'
import { receiveUpload } from '../../services/files/receiveUpload'

/** A file that was uploaded for a ticket. Only these can be attached, and deleted again until a ticket holds them. */
const UPLOADS = recordKind<{ fileId: string; isAttached: boolean }>('support-upload', ['fileId'])

/**
 * The type is derived from the file's name, so the content type that a browser claimed for it
 * plays no part.
 */
const describeFile = ({ files }: Platform, file: Stored<StoredFile>): SupportAttachment => ({
  url: files.urlOf(file),
  fileName: file.name,
  fileType: contentTypeOf(file.name),
  fileSize: file.size,
})

/**
 * Gives null alike for an unknown URL, a file that was not uploaded for support, and an upload of
 * somebody else, so callers cannot tell these apart in their answers.
 */
function findOwnUpload({ files, records }: Platform, userId: string, url: string) {
  const file = files.findByUrl(url)
  const upload = file && records.of(UPLOADS).find({ fileId: file.id, ownerId: userId })
  return file && upload ? { file, upload } : null
}

/**
 * Attaches a user's own uploads to a ticket. Name, type and size are taken from the store, not from
 * the request.
 */
export function attachUploads(
  platform: Platform,
  userId: string,
  sent: unknown,
): SupportTicket['attachments'] {
  // Repeated URLs are dropped before counting, so the same file listed twice uses up one place and
  // is attached once.
  const urls = [...new Set(listOf(sent).map((one) => textOf(recordOf(one).url)))]
  if (urls.length > SUPPORT_MAX_ATTACHMENTS_DEFAULT) throw badRequest('This ticket has too many attachments.')
  return urls.map((url) => {
    const own = findOwnUpload(platform, userId, url)
    if (!own) throw badRequest('An attachment is no longer there. Remove it and attach it again.')
    // Marks are set one by one, and a later URL may still be refused. storeTicket therefore calls
    // this inside its transaction, together with creating the ticket.
    platform.records.of(UPLOADS).update(own.upload.id, { isAttached: true })
    const attachment = describeFile(platform, own.file)
    return { ...attachment, category: attachment.fileType.startsWith('video/') ? 'video' : 'image' }
  })
}

/**
 * An empty result means that there is no fault. The count is checked first: one file received with
 * 2 announced is incomplete, whatever its type.
 */
function findFault(received: readonly StoredFile[], announcedCount: number): string {
  if (received.length !== announcedCount) return text('The upload was incomplete. Please try again.')
  return received.every(({ name }) => isSupportedAttachmentType(contentTypeOf(name)))
    ? ''
    : 'Unsupported file type. Use an image (JPG, PNG, GIF, WebP) or video (MP4, WebM, MOV).'
}

export function attachmentRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, files, records } = platform

  api.get('/support/limits', (request) => {
    callers.need(request)
    const data = {
      maxFileSize: SUPPORT_MAX_FILE_SIZE_DEFAULT,
      maxAttachments: SUPPORT_MAX_ATTACHMENTS_DEFAULT,
    }
    return { success: true, data }
  })

  api.post('/support/attachments', async (request) => {
    const ownerId = callers.need(request).user.id
    const rules = { field: 'files', ownerId, largestBytes: SUPPORT_MAX_FILE_SIZE_DEFAULT }
    const { files: received } = await receiveUpload(request, files, rules)
    // Without the header, Number gives NaN, which equals no length, so the upload is refused as
    // incomplete.
    const fault = findFault(received, Number(request.headers['x-support-file-count']))
    if (fault) {
      // The files are already in the store at this point. One fault rejects the whole upload, so
      // all of them are removed, including those with a supported type.
      for (const file of received) files.remove(file)
      throw badRequest(fault)
    }
    // Without this record a stored file could be neither attached nor deleted through these
    // routes.
    for (const { id } of received) records.of(UPLOADS).create({ fileId: id, isAttached: false, ownerId })
    return { success: true, data: received.map((file) => describeFile(platform, file)) }
  })

  api.delete('/support/attachments', (request) => {
    const own = findOwnUpload(platform, callers.need(request).user.id, bodyOf(request).text('url'))
    // An attached file is answered like an unknown one, since its ticket still links to it.
    if (!own || own.upload.isAttached) throw notFound()
    records.of(UPLOADS).remove(own.upload.id)
    removeFile(platform, own.file)
    return { success: true }
  })
}
