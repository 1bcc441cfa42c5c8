import { isRecord, type AnyRecord } from '@protocol/fields'
import { ACCOUNT_CHANGED } from '@/lib/api/accountChanged'
import { textField } from '@/lib/api/answers'
import { ApiError, isTimeout, refusalIn } from '@/lib/api/ApiError'
import { normalizeApiRecord } from '@/lib/api/apiRequest'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { getAuthToken, isAuthSessionBlocked, SESSION_REQUIRED_MESSAGE } from '@/lib/session/tokenStore'

const BASE_TIMEOUT_MS = 210_000
const MAX_TIMEOUT_MS = 600_000
const BYTES_PER_SECOND = 102_400

export interface UploadedFile extends AnyRecord {
  file_url: string
}

/** How long an upload may take: time to prepare and convert the file, and a slow phone line's pace. */
export function uploadTimeoutMs(sizeBytes = 0): number {
  return Math.min(BASE_TIMEOUT_MS + Math.ceil(sizeBytes / BYTES_PER_SECOND) * 1000, MAX_TIMEOUT_MS)
}

/** The token of this page's user, or the reason why work that needs one cannot start. */
function requireAuthToken(): string {
  if (isAuthSessionBlocked()) throw new Error(ACCOUNT_CHANGED.message)
  const token = getAuthToken()
  if (!token) throw new Error(SESSION_REQUIRED_MESSAGE)
  return token
}

export function formDataOf(fields: Record<string, string | Blob>): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  return form
}

function describeUploadFailure(error: unknown, signal: AbortSignal | undefined): unknown {
  if (signal?.aborted || isTimeout(error)) {
    return new Error(text('Upload timed out or was cancelled. Please try again.'), { cause: error })
  }
  const refusal = refusalIn(error)
  return refusal?.status === 401 ? new ApiError(SESSION_REQUIRED_MESSAGE, refusal) : error
}

/** Stores a file of the signed-in user; its public address is `file_url`. */
export async function uploadFile({
  file,
  signal,
}: {
  file: Blob
  signal?: AbortSignal
}): Promise<UploadedFile> {
  const token = requireAuthToken()
  try {
    const answer = await requestJson('/upload/single', {
      method: 'POST',
      body: formDataOf({ file }),
      token,
      signal,
      timeoutMs: uploadTimeoutMs(file.size),
      failsOn: 'status',
      fallbackText: text('Upload failed'),
    })
    const record = normalizeApiRecord(answer) as AnyRecord
    return { ...record, file_url: textField(record, 'file_url', 'fileUrl', 'url') }
  } catch (error) {
    throw describeUploadFailure(error, signal)
  }
}

/** Whether a failed upload may be tried again as it is: no answer arrived, or the server was at fault. */
export function isRetryableUploadError(error: unknown): boolean {
  const status = isRecord(error) ? Number(error.status) : Number.NaN
  return !Number.isFinite(status) || status <= 0 || status >= 500
}
