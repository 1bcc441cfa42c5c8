/*
 * Turns the provider operations into HTTP requests and folds failures into the same result type as
 * answers. Callers therefore check `success` instead of catching errors.
 */
import { recordOf, textOf } from '@protocol/fields'
import type { ContractElement } from '@/elements/records/contract'
import { ApiError } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'

/** The answer of an e-signature operation. */
export interface ESignResult {
  /**
   * Absent counts as failure for callers that test it for truth.
   */
  success?: boolean
  envelope_id?: string
  document_id?: string
  file_url?: string
  error?: string
  code?: string
  status?: number
  provider?: string
  operation?: string
}

export interface ESignRecipient {
  name: string
  email: string
  role: 'signer'
}

export interface ESignOptions {
  message: string
  expiresIn: number
  reminderEnabled: boolean
  reminderFrequency: 'daily'
}

/** One request to a provider through the platform, with cookies and no token. It never rejects. */
async function eSignRequest(
  provider: string,
  path: string,
  operation: string,
  request: { method?: string; body?: unknown } = {},
): Promise<ESignResult> {
  try {
    const options = { ...request, token: null, credentials: 'include', failsOn: 'status' } as const
    return await requestJson<ESignResult>(`/contract/e-sign/${encodeURIComponent(provider)}${path}`, options)
  } catch (error) {
    const failure = { success: false, provider, operation, error: textOf(recordOf(error).message) }
    // Without an HTTP status there was no usable answer from the platform, so the result gets the
    // general code and no `status`.
    if (!(error instanceof ApiError) || error.status === 0)
      return { ...failure, code: 'ESIGN_PROVIDER_REQUEST_FAILED' }
    // A code sent by the platform wins. A 501 without one becomes `ESIGN_PROVIDER_NOT_CONFIGURED`
    // with status 501.
    return { ...failure, code: error.code ?? 'ESIGN_PROVIDER_NOT_CONFIGURED', status: error.status }
  }
}

/** The operations of the outside e-signature providers. */
export const eSignClient = {
  // The type leaves `content` out, but a wider object held in a variable would still compile, so
  // the caller has to strip the text itself.
  sendForSignature: (
    provider: string,
    contract: Omit<ContractElement, 'content'>,
    recipients: ESignRecipient[],
    options: ESignOptions,
  ) => eSignRequest(provider, '/send', 'send', { method: 'POST', body: { contract, recipients, options } }),
  // The id becomes part of the path, so it is encoded; a slash in it would otherwise address
  // another route.
  downloadSignedDocument: (provider: string, envelopeId: string) =>
    eSignRequest(provider, `/envelopes/${encodeURIComponent(envelopeId)}/document`, 'download'),
  syncSignedDocument: (provider: string, contractId: string, fileUrl: string) =>
    eSignRequest(provider, '/sync', 'sync', { method: 'POST', body: { contractId, fileUrl } }),
}
