import { type AnyRecord, numberOrNull } from '@protocol/fields'
import {
  isSupportedAttachmentType,
  SUPPORT_MAX_ATTACHMENTS_DEFAULT,
  SUPPORT_MAX_FILE_SIZE_DEFAULT,
  type SupportAttachment,
} from '@protocol/support'
import { ApiError } from '@/lib/api/ApiError'
import { oneDecimal } from '@/lib/language/oneDecimal'
import { text, type TranslationValues } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { deleteSupportAttachment, uploadSupportAttachments } from '../supportApi'

const SUPPORT_UPLOAD_CONCURRENCY = 3
const MEGABYTE = 1024 * 1024

type AttachmentState =
  | { at: 'queued' }
  | { at: 'uploading'; progress: number; stop: AbortController }
  | { at: 'uploaded'; url: string }
  /** Refused when it was added, or its upload failed. The sentence is English. */
  | { at: 'failed'; error: string; errorVars?: TranslationValues }

/** What a form takes. The defaults stand for what the server doesn't name. */
export function readSupportLimits({ maxFileSize, maxAttachments }: AnyRecord = {}) {
  const [size, count] = [numberOrNull(maxFileSize) ?? 0, numberOrNull(maxAttachments) ?? 0]
  return {
    maxFileSize: size > 0 ? size : SUPPORT_MAX_FILE_SIZE_DEFAULT,
    maxAttachments: Number.isInteger(count) && count > 0 ? count : SUPPORT_MAX_ATTACHMENTS_DEFAULT,
  }
}

/** One row of the uploader. */
export type SupportAttachmentEntry = { id: string; file: File } & AttachmentState

/** "1.5 KB" or "50.0 MB"; empty for what is no size. */
export function formatAttachmentSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return ''
  return bytes < MEGABYTE ? `${oneDecimal(bytes / 1024)} KB` : `${oneDecimal(bytes / MEGABYTE)} MB`
}

const failureOf = (error: unknown): AttachmentState => ({
  at: 'failed',
  error: (error instanceof Error && error.message) || text('Upload failed'),
  errorVars: error instanceof ApiError ? { status: error.status } : undefined,
})

function checkFile({ type, size }: File, maxFileSize: number): AttachmentState {
  if (!isSupportedAttachmentType(type)) {
    const error = text('Unsupported file type. Use an image (JPG, PNG, GIF, WebP) or video (MP4, WebM, MOV).')
    return { at: 'failed', error }
  }
  if (size <= maxFileSize) return { at: 'queued' }
  const errorVars = { size: formatAttachmentSize(maxFileSize) }
  return { at: 'failed', error: text('File is too large (max {size}).'), errorVars }
}

/** The files of one support form: it checks them, uploads three at a time, and deletes what no ticket takes. */
export class SupportAttachments {
  readonly entries = createLive<readonly SupportAttachmentEntry[]>([])
  /** Uploaded files that belong to no ticket for certain, so they may be deleted. */
  readonly #unclaimed = new Set<string>()
  #added = 0

  add(files: readonly File[], { maxFileSize, maxAttachments: count } = readSupportLimits()) {
    const room = count - this.entries.get().filter(({ at }) => at !== 'failed').length
    const full = {
      at: 'failed',
      error: text('You can attach up to {count} files.'),
      errorVars: { count },
    } as const
    const added = files.slice(0, Math.max(1, room)).map((file) => ({
      id: `att-${Date.now()}-${(this.#added += 1)}`,
      file,
      ...(room > 0 ? checkFile(file, maxFileSize) : full),
    }))
    if (added.length > 0) this.entries.update((entries) => [...entries, ...added])
    this.#startUploads()
  }

  remove(id: string) {
    const entry = this.entries.get().find((one) => one.id === id)
    this.entries.update((entries) => entries.filter((one) => one !== entry))
    if (entry?.at === 'uploading') entry.stop.abort()
    if (entry?.at === 'uploaded') this.#delete(entry.url)
    this.#startUploads()
  }

  /** A form can be sent only once this is true. */
  areAllUploaded = (): boolean => this.entries.get().every(({ at }) => at === 'uploaded')

  /** The files as a ticket request names them. */
  uploaded = (): SupportAttachment[] =>
    this.entries.get().flatMap((entry) => {
      const { name: fileName, type: fileType, size: fileSize } = entry.file
      return entry.at === 'uploaded' ? [{ url: entry.url, fileName, fileType, fileSize }] : []
    })

  /** A ticket owns the files now: the list starts anew. */
  claimAttachments() {
    this.#unclaimed.clear()
    this.entries.set([])
  }

  /** The answer to a ticket was lost, so the ticket may own the files: they are never deleted. */
  preserveAttachments() {
    this.#unclaimed.clear()
  }

  /** When the form is given up: stops uploads, and deletes the files that belong to no ticket. */
  discard() {
    const entries = this.entries.get()
    this.entries.set([])
    for (const entry of entries) if (entry.at === 'uploading') entry.stop.abort()
    for (const url of this.#unclaimed) this.#delete(url)
  }

  #startUploads() {
    const entries = this.entries.get()
    const free = SUPPORT_UPLOAD_CONCURRENCY - entries.filter(({ at }) => at === 'uploading').length
    for (const entry of entries.filter(({ at }) => at === 'queued').slice(0, free)) void this.#upload(entry)
  }

  async #upload({ id, file }: SupportAttachmentEntry) {
    const stop = new AbortController()
    const show = (state: AttachmentState) =>
      this.entries.update((entries) => entries.map((one) => (one.id === id ? { id, file, ...state } : one)))
    const onProgress = (progress: number) => show({ at: 'uploading', progress, stop })
    onProgress(0)
    try {
      const [url] = await uploadSupportAttachments([file], { signal: stop.signal, onProgress })
      if (url) this.#unclaimed.add(url)
      show(url ? { at: 'uploaded', url } : failureOf(null))
    } catch (error) {
      show(failureOf(error))
    }
    this.#startUploads()
  }

  #delete(url: string) {
    this.#unclaimed.delete(url)
    deleteSupportAttachment(url, { keepalive: true }).catch(() => {})
  }
}
