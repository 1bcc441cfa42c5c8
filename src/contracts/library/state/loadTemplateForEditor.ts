/*
 * Loads a saved template and its PDF, and hands both over only if the digest and pages measured
 * from the PDF equal those stored with the template. Otherwise it throws a coded error.
 */
import type { SavedContractTemplate } from '@protocol/contracts/records'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { contractsError, throwIfAborted } from '../../core/client/errors'
import { hasSamePages } from '../../core/operations/templateOperations'

export interface LoadedTemplate {
  initialTemplate: SavedContractTemplate
  initialPdf: Blob
}

/** A saved template with its PDF, once the PDF is proved to be the one that its fields were placed on. */
export async function loadTemplateForEditor(
  api: Pick<ContractManagerApi, 'getTemplate' | 'readPdf'>,
  templateId: string,
  signal?: AbortSignal,
): Promise<LoadedTemplate> {
  const initialTemplate = await api.getTemplate(templateId, { signal })
  const { documentId, sha256, pages } = initialTemplate.document
  // The inspector is imported only when a template is opened, alongside the download.
  const [initialPdf, { inspectContractPdf }] = await Promise.all([
    api.readPdf(documentId, { signal }),
    import('../../core/pdf/inspectContractPdf'),
  ])
  const measured = await inspectContractPdf(initialPdf, signal).catch(() => null)
  // Comes before the null check, since an aborted inspection also ends as null and would otherwise
  // be reported as an invalid PDF.
  throwIfAborted(signal)
  if (!measured) throw contractsError('invalid_source_pdf')
  if (measured.sha256 !== sha256 || !hasSamePages(measured.pages, pages))
    throw contractsError('source_pdf_mismatch')
  return { initialTemplate, initialPdf }
}
