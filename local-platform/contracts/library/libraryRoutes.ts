/*
 * Serves the contract library over HTTP: folders, uploaded PDFs, and templates listed together
 * with unsent email drafts. Each route takes the account from the caller, and lookups and writes
 * stay within that account. What is sent goes through readers that refuse it with a code. Saving
 * and deleting templates run under a request key, so a retry doesn't repeat them.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { CONTRACT_PDF_MAX_BYTES } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import { recordOf } from '@protocol/fields'
import { upTo } from '../../ground/http/bodyLimits'
import { Refusal } from '../../ground/refusal'
import { sameText } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { sendFile } from '../contractFiles'
import { templatesOnStage } from '../inRooms'
import { readSent, refuseUnless } from '../refusals'
import {
  bytesOf,
  keyedByManager,
  LARGE_JSON,
  needContractManager,
  once,
  pageOf,
  paramOf,
  readPageQuery,
} from '../requests'
import { EMAIL_DRAFTS } from '../sending/emailDrafts'
import { keepDocument, prepareTemplate } from './documents'
import {
  findDocument,
  findShown,
  FOLDERS,
  needTemplate,
  saveTemplate,
  showDocument,
  showTemplateRow,
  TEMPLATES,
} from './templates'

/**
 * Counted per account, and only when a folder would be added: at 200, a name that exists still
 * returns its folder.
 */
const MAX_FOLDERS = 200

/** Templates and unsent email drafts in one list, newest first. */
function listTemplates(platform: Platform, request: FastifyRequest) {
  const { records } = platform
  const ownerId = needContractManager(platform, request).accountId
  const { limit, match, listing } = readPageQuery(request)
  const folder = readSent(
    read.shape({ folderId: read.optional(read.recordId) }),
    request.query,
    'invalid_library_query',
  )
  // `ownerId` comes last, so nothing from the query can replace it.
  const wanted = { ...match, ...folder, ownerId }
  // Worked out once for the whole list, as it goes through all rooms.
  const onStage = templatesOnStage(platform, ownerId)
  // Both lists are read with the same paging, since a whole page may come from either one.
  const templates = records
    .of(TEMPLATES)
    .list(wanted, listing)
    .map((template) => ({
      ...showTemplateRow(template, template.content),
      activeInSession: onStage.has(template.id),
    }))
  const drafts = records
    .of(EMAIL_DRAFTS)
    .list({ ...wanted, isSent: false }, listing)
    .map((draft) => ({ ...showTemplateRow(draft, draft.template), isTemplate: false, emailDraft: true }))
  // Each list is in order by itself, but the joined one is not. The ids decide the order, highest
  // first, and the page is cut only after this.
  const rows = [...templates, ...drafts].toSorted((one, other) => (one.id < other.id ? 1 : -1))
  return pageOf(rows, limit, (row) => row)
}

/** Copies keep all that they need, so they outlive their template and their draft. */
function deleteTemplate(platform: Platform, ownerId: string, templateId: string, sentRevision: unknown) {
  const { records } = platform
  const revision = readSent(read.revisionNumber, sentRevision)
  // An id may belong to a draft or a template, so drafts are tried first and anything else must be
  // a template.
  const draft = records.of(EMAIL_DRAFTS).find({ id: templateId, ownerId })
  if (draft) {
    // A draft that has been sent is refused with the same code as an outdated revision.
    refuseUnless(draft.revision === revision && !draft.isSent, 'template_revision_changed')
    records.of(EMAIL_DRAFTS).remove(templateId)
  } else {
    // Called for its refusals only: the template must be this account's and still at the revision
    // that the caller saw.
    needTemplate(platform, ownerId, templateId, revision)
    // Rooms may be showing a launch of this template, so it stays until it is off every stage.
    refuseUnless(!templatesOnStage(platform, ownerId).has(templateId), 'template_active_in_session')
    records.of(TEMPLATES).remove(templateId)
  }
  // The deletion counts as a revision: deleting revision 2 answers 3.
  return { templateId, templateRevision: revision + 1, status: 'deleted' }
}

/** Folders, uploaded PDFs and templates. */
export function libraryRoutes(api: FastifyInstance, platform: Platform) {
  const folders = platform.records.of(FOLDERS)
  const accountOf = (request: FastifyRequest) => needContractManager(platform, request).accountId

  // The flags are constant because a caller who may not manage contracts is refused while the
  // account is looked up.
  api.get('/availability', (request) => ({ available: true, canManage: true, accountId: accountOf(request) }))

  api.get('/folders', (request) =>
    folders.list({ ownerId: accountOf(request) }, { orderBy: 'name' }).map(({ id, name }) => ({ id, name })),
  )

  // The request has no key: for a name that exists it returns that folder, so a retry makes no second one.
  api.post('/folders', (request) => {
    const ownerId = accountOf(request)
    const wanted = readSent(read.filledText(255), recordOf(request.body).name, 'invalid_folder').trim()
    // " leases " is trimmed and then matches a stored "Leases", whose own spelling is returned.
    const known = folders.find({ ownerId, name: sameText(wanted) })
    refuseUnless(known || folders.count({ ownerId }) < MAX_FOLDERS, 'folder_limit')
    const { id, name } = known ?? folders.create({ ownerId, name: wanted })
    return { id, name }
  })

  // The body may be as large as a contract PDF can be, on this route alone.
  api.post('/documents', upTo(CONTRACT_PDF_MAX_BYTES), (request) =>
    keepDocument(platform, accountOf(request), bytesOf(request)).then(showDocument),
  )

  api.get('/documents/:id/pdf', (request, reply) => {
    const file = findDocument(platform, accountOf(request), paramOf(request, 'id'))
    refuseUnless(file, 'file_not_found')
    // Sends what signers are shown, even when the id is that of the upload.
    return sendFile(platform, reply, findShown(platform, file))
  })

  api.get('/templates', (request) => listTemplates(platform, request))
  api.get('/templates/:id', async (request) => {
    const id = paramOf(request, 'id')
    await prepareTemplate(platform, accountOf(request), id).catch((error: unknown) => {
      // The host can still open the template, to replace a PDF that nobody can sign.
      if (!(error instanceof Refusal)) throw error
    })
    // Preparing passes over an unknown id in silence, so the refusal for a missing template comes
    // from here. It runs afterwards to read the template once its document is ready.
    return needTemplate(platform, accountOf(request), id)
  })

  api.post('/templates', LARGE_JSON, (request) => {
    const caller = needContractManager(platform, request)
    // The save happens inside `once`: a retry with the same key gets the first answer and makes no
    // second template or revision.
    return once(platform, keyedByManager(request, caller), () => {
      const { templateId, templateRevision } = saveTemplate(platform, caller.accountId, request.body)
      return { templateId, templateRevision, status: 'draft' }
    })
  })

  // The revision is passed on as it was sent; `deleteTemplate` checks its form before it compares
  // it.
  api.post('/templates/:id/delete', (request) => {
    const caller = needContractManager(platform, request)
    return once(platform, keyedByManager(request, caller), () =>
      deleteTemplate(
        platform,
        caller.accountId,
        paramOf(request, 'id'),
        recordOf(request.body).templateRevision,
      ),
    )
  })
}
