import type {
  ContractTemplate,
  ContractTemplateRow,
  SavedContractTemplate,
} from '@protocol/contracts/records'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { CONTRACT_FILES, type ContractFile, findUpload } from '../contractFiles'
import { readSent, refuseUnless } from '../refusals'
import { isSoundContract, SENT_TEMPLATE } from './readTemplate'

interface Template {
  revision: number
  folderId: string
  content: Omit<SavedContractTemplate, 'templateId' | 'templateRevision'>
}

export const TEMPLATES = recordKind<Template>('contract-template')
export const FOLDERS = recordKind<{ name: string }>('contract-folder')

const STORAGE_FOLDER = 'documents/'

/** An uploaded PDF as a template names it. */
export const showDocument = ({ id, sha256, pages = [] }: Stored<ContractFile>) => ({
  documentId: id,
  storageKey: STORAGE_FOLDER + id,
  sha256,
  pages: pages.map(({ width, height }) => ({ width, height })),
})

export function findDocument({ records }: Platform, ownerId: string, documentId: string) {
  const file = records.of(CONTRACT_FILES).get(documentId)
  return file?.ownerId === ownerId && file.purpose === 'document' ? file : null
}

/** The file that signers see in place of an uploaded PDF. The host sees the same one. */
export const findShown = (platform: Platform, file: Stored<ContractFile>) =>
  platform.records.of(CONTRACT_FILES).get(findUpload(platform, file).shownId ?? '') ?? file

function showTemplate(
  platform: Platform,
  { id, revision, content }: Stored<Template>,
): SavedContractTemplate {
  const file = platform.records.of(CONTRACT_FILES).get(content.document.documentId)
  // In templates of earlier versions, `content.document` describes the upload.
  const document = file ? showDocument(findShown(platform, file)) : content.document
  return { ...content, document, templateId: id, templateRevision: revision }
}

/** A template of the account; with `revision`, only while nobody has saved over that one. */
export function needTemplate(platform: Platform, ownerId: string, templateId: string, revision?: number) {
  const template = platform.records.of(TEMPLATES).get(templateId)
  refuseUnless(template?.ownerId === ownerId, 'template_not_found')
  refuseUnless(revision === undefined || revision === template.revision, 'template_revision_changed')
  return showTemplate(platform, template)
}

/** Stores what the editor has sent: as a new template, or over the revision that it names. */
export function saveTemplate(platform: Platform, ownerId: string, sent: unknown): SavedContractTemplate {
  const { records } = platform
  const { templateId, templateRevision = 0, ...given } = readSent(SENT_TEMPLATE, sent, 'invalid_template')
  if (templateId) needTemplate(platform, ownerId, templateId, templateRevision)
  const { folderId, document } = given
  refuseUnless(records.of(FOLDERS).get(folderId)?.ownerId === ownerId, 'invalid_folder')
  const file = findDocument(platform, ownerId, document.storageKey.slice(STORAGE_FOLDER.length))
  refuseUnless(file?.sha256 === document.sha256, 'invalid_template')
  const content = { ...given, document: showDocument(findShown(platform, file)) }
  refuseUnless(isSoundContract(content, content.isTemplate ? 'template' : 'draft'), 'invalid_template')
  return showTemplate(
    platform,
    templateId
      ? records.of(TEMPLATES).update(templateId, { revision: templateRevision + 1, folderId, content })
      : records.of(TEMPLATES).create({ ownerId, revision: 1, folderId, content }),
  )
}

/** A template, or the draft of a send of it, as the library lists it. */
export const showTemplateRow = (
  { id, revision, updatedAt }: { id: string; revision: number; updatedAt: string },
  { name, folderId, recipients, isTemplate }: ContractTemplate,
): ContractTemplateRow => ({
  id,
  folderId,
  title: name,
  templateRevision: revision,
  status: 'Draft',
  source: 'Uploaded PDF',
  isTemplate,
  recipients: recipients.map((role) => ({
    name: role.name.trim().slice(0, 100) || '—',
    email: role.email || null,
    roleKind: role.kind,
  })),
  totalSigners: recipients.length,
  signedCount: 0,
  copies: [],
  updatedAt,
})
