/*
 * Reads and writes the library of contract templates, with their folders and PDFs. Arguments are
 * checked on this side before a request goes out, and JSON answers pass a reader before the caller
 * gets them. Uploads, saves and deletions also need an idempotency key from the caller. Nothing is
 * cached here: once the receipt of a save or a deletion is accepted, a window event tells the open
 * lists about the change.
 */
import {
  CONTRACT_PDF_MAX_BYTES,
  isContractId,
  isDigest,
  isPdfBytes,
  isRevision,
} from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import type {
  ContractDocument,
  ContractFolder,
  ContractPageSize,
  ContractTemplate,
  SavedContractTemplate,
} from '@protocol/contracts/records'
import { recordOf } from '@protocol/fields'
import { sha256Hex } from '../client/bytes'
import {
  type CallOptions,
  type ContractRequest,
  jsonPost,
  type KeyedOptions,
  REQUEST_KEY_HEADER,
  requireIdempotencyKey,
  withQuery,
} from '../client/contractRequest'
import { contractsError, readArgument, readReceipt, refuseUnless, throwIfAborted } from '../client/errors'
import { LIBRARY_REQUEST, libraryPage, PAGE_QUERY, templateRow } from '../receipts/libraryRows'
import { validatePageGeometry, whitelistContractTemplate } from '../receipts/templates'

/** The window event on which every open list of templates reloads. */
export const CONTRACT_TEMPLATES_UPDATED = 'halvo:contract-templates-updated'

/**
 * Outside a browser there is no `window`, and the call does nothing. Listeners run before it
 * returns, as `dispatchEvent` is synchronous.
 */
export const announceTemplatesUpdated = () =>
  void globalThis.window?.dispatchEvent(new CustomEvent(CONTRACT_TEMPLATES_UPDATED))

/**
 * Widths of 600 and 600.000001 count as the same; 600 and 600.00001 do not.
 */
const PAGE_SIZE_TOLERANCE = 1e-6
/** The difference of two sizes is itself rounded: one of exactly the tolerance must still pass. */
const ROUNDING = 1e-9

/** Whether two measurements are of the same pages. */
export const hasSamePages = (pages: readonly ContractPageSize[], others: readonly ContractPageSize[]) =>
  pages.length === others.length &&
  pages.every((page, index) =>
    (['width', 'height'] as const).every(
      (side) => Math.abs(page[side] - (others[index]?.[side] ?? NaN)) <= PAGE_SIZE_TOLERANCE + ROUNDING,
    ),
  )

const FOLDER: read.Reader<ContractFolder> = read.shape({ id: read.recordId, name: read.filledText(255) })
const TEMPLATE_QUERY = read.shape({ ...PAGE_QUERY, folderId: read.optional(read.orNull(read.recordId)) })
const TEMPLATE_SAVED = read.shape({
  templateId: read.recordId,
  templateRevision: read.revisionNumber,
  status: read.exactly('draft'),
})

/** The bytes of a PDF, once they are proved to be the ones that the caller has inspected. */
async function readInspectedPdf(blob: Blob, sha256: string, signal: AbortSignal | undefined) {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  // `arrayBuffer` takes no signal, so an abort during the read is noticed here, before the work of
  // hashing.
  throwIfAborted(signal)
  refuseUnless(bytes.length === blob.size && isPdfBytes(bytes), 'invalid_pdf')
  // The caller's digest dates from its own inspection of the file. If the content has changed
  // since, the bytes hash to something else and the upload stops.
  refuseUnless((await sha256Hex(bytes, signal)) === sha256, 'checksum_mismatch')
  return bytes
}

function readSavedTemplate(answer: unknown, templateId: string): SavedContractTemplate {
  // Whatever goes wrong inside, in the whitelist or in the checks below, reaches the caller as the
  // one receipt error.
  try {
    const template = whitelistContractTemplate(answer)
    // Read from the raw answer, and put into the result below once its format has been checked.
    const { documentId } = recordOf(recordOf(answer).document)
    const { templateRevision, document } = template
    read.demand(
      template.templateId === templateId && isRevision(templateRevision) && isContractId(documentId),
    )
    return { ...template, templateId, templateRevision, document: { ...document, documentId } }
  } catch {
    throw contractsError('invalid_template_receipt')
  }
}

/** The library's templates, their folders and their PDFs. */
export const templateOperations = (request: ContractRequest) => ({
  async listFolders(options: CallOptions = {}) {
    const answer = await request.json('/folders', options)
    return readReceipt(read.list(FOLDER, { most: 200 }), answer, 'invalid_folder_receipt')
  },

  async createFolder(folder: { name: string }, options: CallOptions = {}) {
    request.ensureReady(options)
    const body = readArgument(read.shape({ name: read.filledText(255) }), folder, 'invalid_folder')
    const answer = await request.json('/folders', options, jsonPost(body, { cap: 2048 }))
    return readReceipt(FOLDER, answer, 'invalid_folder_receipt')
  },

  /** `sha256` and `pages` are what the caller has measured; the server must find the same. */
  async uploadPdf(
    blob: Blob,
    options: KeyedOptions & { sha256: string; pages: readonly ContractPageSize[] },
  ): Promise<ContractDocument> {
    request.ensureReady(options)
    const headers = {
      'Content-Type': 'application/pdf',
      [REQUEST_KEY_HEADER]: requireIdempotencyKey(options),
    }
    // Browsers leave the type empty when they don't recognise a file, so an empty type is let
    // through and `readInspectedPdf` judges by the bytes.
    const mayBePdf = blob instanceof Blob && ['', 'application/pdf'].includes(blob.type)
    refuseUnless(mayBePdf && blob.size > 0 && blob.size <= CONTRACT_PDF_MAX_BYTES, 'invalid_pdf')
    refuseUnless(isDigest(options.sha256), 'invalid_checksum')
    const pages = validatePageGeometry(options.pages)
    // The costly step comes last: reading and hashing the whole file starts only when the key,
    // type, size, digest format and page sizes have passed.
    const body = await readInspectedPdf(blob, options.sha256, options.signal)
    const receipt = read.shape({
      documentId: read.recordId,
      storageKey: read.filledText(500),
      sha256: read.exactly(options.sha256),
      pages: validatePageGeometry,
    })
    const answer = await request.json('/documents', options, { method: 'POST', headers, body })
    const document = readReceipt(receipt, answer, 'invalid_upload_receipt')
    // Pages are compared in order, side by side: one page of 600 by 800 does not match one of 800
    // by 600. The file has been sent by now, so this error does not mean that nothing was
    // uploaded.
    if (!hasSamePages(document.pages, pages)) throw contractsError('page_geometry_mismatch')
    return document
  },

  /** The caller checks the digest. */
  async readPdf(documentId: string, options: CallOptions = {}) {
    request.ensureReady(options)
    refuseUnless(isContractId(documentId), 'invalid_identifier')
    return request.file(`/documents/${documentId}/pdf`, options)
  },

  async saveTemplate(template: ContractTemplate, options: KeyedOptions) {
    request.ensureReady(options)
    const key = requireIdempotencyKey(options)
    const answer = await request.json(
      '/templates',
      options,
      jsonPost(whitelistContractTemplate(template), { key }),
    )
    const saved = readReceipt(TEMPLATE_SAVED, answer, 'invalid_save_receipt')
    // Comes after the receipt is accepted, so a failed save does not make the lists reload.
    announceTemplatesUpdated()
    return saved
  },

  async getTemplate(templateId: string, options: CallOptions = {}) {
    request.ensureReady(options)
    refuseUnless(isContractId(templateId), 'invalid_identifier')
    return readSavedTemplate(await request.json(`/templates/${templateId}`, options), templateId)
  },

  async listTemplates(query: ReturnType<typeof TEMPLATE_QUERY> = {}, options: CallOptions = {}) {
    request.ensureReady(options)
    // The checked `limit` goes into the query and into the page reader, so the answer is judged by
    // the limit that was asked for.
    const { cursor, folderId, limit } = readArgument(TEMPLATE_QUERY, query, 'invalid_library_query')
    const answer = await request.json(
      withQuery('/templates', { cursor, folderId, limit }),
      options,
      LIBRARY_REQUEST,
    )
    return readReceipt(libraryPage(templateRow, limit), answer, 'invalid_library_receipt')
  },

  /** Also deletes an unsent email draft. */
  async deleteTemplate(templateId: string, templateRevision: number, options: KeyedOptions) {
    // A deletion uses up a revision: deleting revision 7 must be answered with 8. The next number
    // is therefore tested too, and if it would not be a valid revision, nothing is sent.
    const canGoOn = isRevision(templateRevision) && isRevision(templateRevision + 1)
    refuseUnless(isContractId(templateId) && canGoOn, 'invalid_template_revision')
    const post = jsonPost({ templateRevision }, { key: requireIdempotencyKey(options) })
    const receipt = read.shape({
      templateId: read.exactly(templateId),
      templateRevision: read.exactly(templateRevision + 1),
      status: read.exactly('deleted'),
    })
    const answer = await request.json(`/templates/${templateId}/delete`, options, post)
    const deleted = readReceipt(receipt, answer, 'invalid_response')
    announceTemplatesUpdated()
    return deleted
  },
})
