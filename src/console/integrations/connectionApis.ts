/*
 * Gathers the requests by which the integration dialogs read, connect and disconnect outside
 * services. Nearly all go through one helper that sets the failure handling, and the answer types
 * are claims of the caller that nothing here checks at run time. That is why many answer fields
 * are optional and callers read them with a fallback.
 */
import type {
  CalendarConnectionStatus,
  GoHighLevelStatus,
  GoogleCalendar,
  QuentaDelivery,
  QuentaStatus,
  QuentaSyncSettings,
  ZapierStatus,
} from '@protocol/connections'
import type { AnyRecord } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'

/**
 * The fallback text is looked up per request, inside the function, so it follows the language in
 * use at that moment.
 */
const send = <Answer = AnyRecord>(method: string, path: string, body?: object) =>
  requestJson<Answer>(path, {
    method,
    body,
    failsOn: 'status',
    fallbackText: text('Request failed with {status}'),
  })

/**
 * Encoding keeps a provider within one path segment: "a/b" becomes "a%2Fb".
 */
const calendarPath = (provider: string) => `/calendar/${encodeURIComponent(provider)}`

export const calendarApi = {
  getStatus: () => send<CalendarConnectionStatus>('GET', '/calendar/status'),
  getConnectUrl: (provider: string) => send<{ authUrl?: string }>('GET', `${calendarPath(provider)}/connect`),
  // Bypasses send to give its own fallback text, and leaves failsOn at the default of requestJson.
  listCalendars: (provider: string) =>
    requestJson<{ calendars?: GoogleCalendar[] }>(`${calendarPath(provider)}/calendars`, {
      fallbackText: text('Could not load Google calendars.'),
    }),
  // Changing the destination and disconnecting share one path; the method tells them apart.
  setCalendarId: (provider: string, calendarId: string) =>
    send('PATCH', calendarPath(provider), { calendarId }),
  disconnect: (provider: string) => send('DELETE', calendarPath(provider)),
} as const

export const goHighLevelApi = {
  getStatus: () => send<GoHighLevelStatus>('GET', '/integrations/ghl/status'),
  connect: (apiKey: string, locationId: string) =>
    send('POST', '/integrations/ghl/connect', { apiKey, locationId }),
  resume: () => send('POST', '/integrations/ghl/resume', {}),
  disconnect: () => send('POST', '/integrations/ghl/disconnect', {}),
} as const

/** What a manual sync or retry answers. */
export interface QuentaAttempt {
  delivery?: Pick<QuentaDelivery, 'state'>
  message?: string
}

const QUENTA = '/integrations/quenta'

export const quentaApi = {
  getStatus: () => send<QuentaStatus>('GET', `${QUENTA}/status`),
  // The token goes in the body, which keeps it out of the request's address.
  connect: (apiToken: string, baseUrl: string) => send('POST', `${QUENTA}/connect`, { apiToken, baseUrl }),
  resume: () => send('POST', `${QUENTA}/resume`, {}),
  disconnect: () => send('POST', `${QUENTA}/disconnect`, {}),
  test: () => send<{ usage?: { quota?: { percentUsed?: number } } }>('POST', `${QUENTA}/test`, {}),
  syncNow: (event: string) => send<QuentaAttempt>('POST', `${QUENTA}/sync-now`, { event }),
  updateSyncSettings: (syncSettings: QuentaSyncSettings) =>
    send('PATCH', `${QUENTA}/sync-settings`, { syncSettings }),
  getDeliveries: () => send<{ deliveries?: QuentaDelivery[] }>('GET', `${QUENTA}/deliveries`),
  // The id is encoded for the same reason as the calendar provider: a slash in it would otherwise
  // change the route.
  retryDelivery: (id: string) =>
    send<QuentaAttempt>('POST', `${QUENTA}/deliveries/${encodeURIComponent(id)}/retry`, {}),
} as const

export const zapierApi = {
  getStatus: () => send<ZapierStatus>('GET', '/integrations/zapier/status'),
  revokeConnections: () => send<{ revoked?: number }>('DELETE', '/integrations/zapier/connections'),
} as const
