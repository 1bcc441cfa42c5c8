/*
 * Gathers the requests of the agency portal under `/agency` in one object. JSON calls run through
 * `agencyRequest`, which unwraps the payload's `data`, while CSV downloads go through `requestCsv`
 * and return a `Blob`. The helpers `read`, `send` and `start` take a fixed path and return the
 * function that sends the request, so nothing is sent while `agencyApi` is built.
 */
import { isRecord, type AnyRecord } from '@protocol/fields'
import { textField } from '@/lib/api/answers'
import { formDataOf } from '@/lib/api/integrations/uploads'
import { requestFile, requestJson, type JsonRequest } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { type HandoffFilters, handoffHistoryPath } from './handoffHistoryPath'

/**
 * A file's body is not searched for `success: false`; a bad status or a web page makes it fail.
 */
const requestCsv = (path: string): Promise<Blob> =>
  requestFile(`/agency${path}`, {
    headers: { Accept: 'text/csv' },
    fallbackText: text('Request failed: {status}'),
  })

/** What an agency request answers: the payload's `data`, else the payload. */
async function agencyRequest<Answer = AnyRecord>(path: string, request: JsonRequest = {}): Promise<Answer> {
  // `request` is spread last, so a caller can replace these defaults, as the brand upload does
  // with its fallback text. With `mustBeJson` an unreadable body throws, but an empty one still
  // reads as an empty record.
  const payload = await requestJson<unknown>(`/agency${path}`, {
    fallbackText: text('Request failed: {status}'),
    mustBeJson: true,
    ...request,
  })
  // `{ data: { id: 1 } }` gives `{ id: 1 }`. When `data` is missing or null the whole payload is
  // returned, so a null there never reaches the caller as null.
  return ((isRecord(payload) ? payload.data : undefined) ?? payload) as Answer
}

const read =
  (path: string) =>
  <Answer = AnyRecord>(): Promise<Answer> =>
    agencyRequest<Answer>(path)

/**
 * Called without data, the method sends an empty record as its body.
 */
const send =
  (method: 'POST' | 'PATCH', path: string) =>
  <Answer = AnyRecord>(data: object = {}, headers?: JsonRequest['headers']): Promise<Answer> =>
    agencyRequest<Answer>(path, { method, body: data, headers })

/**
 * For actions that need no input: the returned function takes no arguments.
 */
const start =
  (path: string) =>
  <Answer = AnyRecord>(): Promise<Answer> =>
    agencyRequest<Answer>(path, { method: 'POST', body: {} })

async function uploadBrandAsset(file: Blob, kind = 'logo') {
  const data = await agencyRequest<unknown>('/brand-assets', {
    method: 'POST',
    body: formDataOf({ file, kind }),
    timeoutMs: null,
    fallbackText: text('Upload failed: {status}'),
  })
  // An answer that is no record is replaced by an empty one, so the spread and the address lookup
  // below still work.
  const record = isRecord(data) ? data : {}
  const url = textField(record, 'file_url', 'fileUrl', 'url')
  // The address is repeated under all three names, so callers may read any of them.
  return { ...record, url, file_url: url, fileUrl: url }
}

/** The portal of an agency that sells the platform under its own brand. */
export const agencyApi = {
  getHandoffHistory: <Answer = AnyRecord>(
    before?: string | null,
    filters: HandoffFilters = {},
  ): Promise<Answer> => agencyRequest<Answer>(handoffHistoryPath({ before, ...filters })),
  // `export` comes after the filters, so they cannot switch the CSV format off.
  exportHandoffHistory: (filters: HandoffFilters = {}): Promise<Blob> =>
    requestCsv(handoffHistoryPath({ ...filters, export: 'csv' })),
  getMe: read('/me'),
  getAgencyOverview: read('/overview'),
  getMembers: read('/members'),
  getAccounts: read('/accounts'),
  getRevenue: read('/revenue'),
  getUsage: read('/usage'),
  getSalesPage: read('/sales-page'),
  // The id is encoded because it becomes one path segment: `a/b` is sent as `a%2Fb` and adds no
  // level.
  getPublicSalesPage: <Answer = AnyRecord>(accountId: string): Promise<Answer> =>
    agencyRequest<Answer>(`/sales-page/public/${encodeURIComponent(accountId)}`),
  getCommunications: read('/communications'),
  getSupport: read('/support'),
  getActivityLog: read('/activity-log'),
  updateSettings: send('PATCH', '/settings'),
  uploadBrandAsset,
  getHandoffSenderDomain: read('/settings/handoff-sender-domain'),
  verifyDns: start('/settings/verify-dns'),
  generateSsl: start('/settings/generate-ssl'),
  createStripeConnectLink: start('/settings/stripe/connect'),
  refreshStripeStatus: start('/settings/stripe/refresh'),
  updateSalesPage: send('PATCH', '/sales-page'),
  downloadBulkOnboardTemplate: (): Promise<Blob> => requestCsv('/bulk-onboard/template'),
  previewBulkOnboard: send('POST', '/bulk-onboard/preview'),
  commitBulkOnboard: send('POST', '/bulk-onboard/commit'),
  sendCommunication: send('POST', '/communications'),
  createSupportTicket: send('POST', '/support'),
  // Written out because `send` takes a fixed path, while this one depends on the member.
  updateMember: <Answer = AnyRecord>(memberId: string, data: object = {}): Promise<Answer> =>
    agencyRequest<Answer>(`/members/${encodeURIComponent(memberId)}`, { method: 'PATCH', body: data }),
} as const
