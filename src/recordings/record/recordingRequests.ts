import type { AnyRecord } from '@protocol/fields'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/text'

/** The API's path of a recording, or of something below it. */
export const recordingPath = (id: string, below = ''): string =>
  `/recording/${encodeURIComponent(id)}${below}`

/** The page on which its owner watches a recording. */
export const recordingPagePath = (id: string): string => `/Dashboard/recordings/${encodeURIComponent(id)}`

/** A request about recordings. Fails with the server's own words and the status. */
export const recordingDetailRequest = (path: string, request: JsonRequest = {}): Promise<AnyRecord> =>
  requestJson(path, { fallbackText: text('Request failed'), ...request })

export interface ShareUpdate {
  isPublic?: boolean
  requiresAuth?: boolean
  allowDownload?: boolean
  expiresAt?: string | null
  /** Also ends the links that support has made. A change of `isPublic` does so, too. */
  endsSupportLinks?: true
}

/** Changes the named share settings and keeps the others. The answer holds the share token, also for no change. */
export const updateRecordingShare = (id: string, body: ShareUpdate): Promise<AnyRecord> =>
  recordingDetailRequest(recordingPath(id, '/share'), { method: 'PUT', body })

/** The start of the query key of every page of the library. */
export const LIBRARY_KEY = ['recordings-library'] as const
