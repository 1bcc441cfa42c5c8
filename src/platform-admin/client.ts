/*
 * Sends the staff console's requests and hands back typed answers. Nearly all methods of the
 * exported object pass a path to `get` or `send`, and both end in `platformAdminRequest`, which
 * adds the root and unwraps `data`. The chat goes around that path and returns its response
 * unread. Payload types are asserted, not checked at run time, so callers must cope with fields
 * declared optional. No state is kept between calls; the order that matters is that of an account
 * view, whose first call yields the id that the later ones need.
 */
import type { AnyRecord } from '@protocol/fields'
import type * as Staff from '@protocol/staff'
import type * as Operations from '@protocol/staffOperations'
import type { TicketStatus } from '@protocol/support'
import type { KeyHeader } from '@/components/actions/useSendOnce'
import { queryOf } from '@/lib/api/answers'
import { type JsonRequest, requestJson, requestStream } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'

/**
 * Joined to each path by plain concatenation, so a path must begin with its own slash: `/rooms`
 * becomes `/admin/platform/rooms`.
 */
const ROOT = '/admin/platform'
const fallbackText = text('Platform admin request failed ({status})')
/** For an account view: no cache may keep a customer's data, and no cookies are sent, only the token. */
const OF_ACCOUNT_VIEW = { credentials: 'omit', cache: 'no-store' } as const

/**
 * Null and undefined are allowed so that a caller can pass an unset filter as it is. `listQueryOf`
 * itself drops only the empty string; a 0 gets past its filter.
 */
export type Params = Readonly<Record<string, string | number | null | undefined>>

/** One request to the staff API; returns what stands under `data`, else the whole answer. */
async function platformAdminRequest<Payload = unknown>(path: string, options: JsonRequest = {}) {
  // The options come last, so a caller may replace the fallback text. The `??` below tests for
  // null and undefined only: an empty list under `data` is returned as it is. An answer `{ data: {
  // items } }` and a bare `{ announcements }` therefore both reach the caller without a wrapper.
  const answer = await requestJson(ROOT + path, { fallbackText, ...options })
  return (answer.data ?? answer) as Payload
}

/** A POST whose answer is read while it arrives. */
const platformAdminStreamRequest = (path: string, body: object = {}): Promise<Response> =>
  requestStream(ROOT + path, { method: 'POST', body, fallbackText })

/** A path in which every value is one encoded segment. */
export const at = (fixed: TemplateStringsArray, ...ids: string[]) =>
  String.raw(fixed, ...ids.map(encodeURIComponent))

/** The query of a list's address; empty values are not sent. */
export const listQueryOf = (params: Params): string =>
  queryOf(Object.fromEntries(Object.entries(params).filter(([, value]) => value !== '')))

/**
 * The query is appended to the path, so the path must not contain one already. An abort signal
 * travels in the options.
 */
const get = <Payload>(path: string, params: Params = {}, options?: JsonRequest) =>
  platformAdminRequest<Payload>(path + listQueryOf(params), options)

/**
 * The options are spread last and would win over the method and the body. The callers below use
 * them only for headers, credentials and cache.
 */
const send = <Payload = unknown>(method: string, path: string, body?: object, options?: JsonRequest) =>
  platformAdminRequest<Payload>(path, { method, body, ...options })

/** Everything that the staff console asks of the platform. */
export const platformAdminApi = {
  // The console passes this method itself as a query function, so it must go on taking no
  // parameters: a first one would receive the query's context object.
  role: () => get<Staff.PlatformAdminRole>('/role'),
  stats: () => get<Staff.PlatformAdminStats>('/stats'),
  auditLog: (params: Params) => get<{ logs?: Staff.AuditLogEntry[]; total?: number }>('/audit-log', params),

  // The signal is required, so that the caller can abort a request whose answer is no longer
  // wanted.
  rooms: (params: Params, signal: AbortSignal) =>
    get<{ rooms?: Operations.PlatformRoom[]; total?: number }>('/rooms', params, { signal }),
  partners: (params: Params, signal: AbortSignal) =>
    get<{ partners?: Operations.PartnerWorkspace[]; total?: number; limit?: number }>('/partners', params, {
      signal,
    }),
  costs: () => get<Operations.PlatformCosts>('/costs'),
  dailyCosts: () => get<Operations.DailyRewardCostRow[]>('/costs/daily'),
  changelog: (params: Params) =>
    get<{ entries?: Operations.ChangelogEntry[]; total?: number }>('/changelog', params),
  health: () => get<Operations.SystemHealth>('/health'),
  failedRecordings: (params: Params) =>
    get<{ recordings?: Operations.FailedRecording[] }>('/health/failed-recordings', params),
  launchChecklist: () => get<Operations.LaunchChecklist>('/launch-checklist'),

  users: (params: Params) => get<{ users?: Staff.PlatformAdminUserRow[]; total?: number }>('/users', params),
  userTags: () => get<string[]>('/user-tags'),
  createUser: (body: { name: string; email: string; sendWelcome: boolean }, headers?: KeyHeader) =>
    send<{ resetEmailSent?: boolean }>('POST', '/users', body, { headers }),
  user: (userId: string) => get<Staff.PlatformAdminUserDetail>(at`/users/${userId}`),
  // The body may hold just some of the fields, although the method is PUT.
  updateProfile: (userId: string, body: Partial<Staff.UserProfileFields>) =>
    send('PUT', at`/users/${userId}/profile`, body),
  updateTags: (userId: string, tags: string[]) => send('PATCH', at`/users/${userId}/tags`, { tags }),
  // Disabling and pausing send a reason, which is an empty string when none was typed; enabling
  // leaves the field out.
  updateAccess: (userId: string, body: { mode: Staff.AccessMode; reason?: string }) =>
    send('POST', at`/users/${userId}/access`, body),
  updateAdminRole: (userId: string, body: { isAdmin: boolean; adminRole: string }) =>
    send('POST', at`/users/${userId}/admin-role`, body),
  // The empty object is sent as the JSON body `{}`; that is not the same as passing no body.
  sendPasswordReset: (userId: string) => send('POST', at`/users/${userId}/send-password-reset`, {}),
  forceLogout: (userId: string) => send('POST', at`/users/${userId}/force-logout`, {}),
  addNote: (userId: string, body: { note: string }) => send('POST', at`/users/${userId}/notes`, body),
  // Both ids pass through `at`: a slash inside one becomes `%2F` and cannot add a segment to the
  // path.
  deleteNote: (userId: string, noteId: string) => send('DELETE', at`/users/${userId}/notes/${noteId}`),
  sessions: (userId: string) =>
    get<{ sessions?: readonly Staff.PlatformAdminSession[] }>(at`/users/${userId}/sessions`),
  revokeSession: (userId: string, sessionId: string) =>
    send('DELETE', at`/users/${userId}/sessions/${sessionId}`),
  deleteAccount: (userId: string, confirmation: string) =>
    send('POST', at`/users/${userId}/delete-account`, { confirmation }),

  // Starts a visit. The methods after it put the returned `visitId` in their paths, not the user's
  // id, until `endAccountView` deletes the visit. The `undefined` holds the place of the body;
  // without it the options would be sent as the body.
  startAccountView: (userId: string) =>
    send<{ visitId: string }>('POST', at`/view-as/users/${userId}`, undefined, OF_ACCOUNT_VIEW),
  // The shared options are copied into a new object to add the signal. Leaving them out would put
  // this request back on the default handling of cookies and cache.
  accountView: (visitId: string, screen: Staff.AccountViewScreenId, params: Params, signal: AbortSignal) =>
    get<AnyRecord>(at`/view-as/${visitId}/${screen}`, params, { ...OF_ACCOUNT_VIEW, signal }),
  copyAccountViewRecordingLink: (visitId: string, recordingId: string) =>
    send<AnyRecord>(
      'POST',
      at`/view-as/${visitId}/recordings/${recordingId}/view-only-link`,
      undefined,
      OF_ACCOUNT_VIEW,
    ),
  endAccountView: (visitId: string) => send('DELETE', at`/view-as/${visitId}`, undefined, OF_ACCOUNT_VIEW),

  mfaHelpRequests: (status: Staff.MfaHelpStatus = 'open') =>
    get<{ items?: Staff.MfaHelpRequest[] }>('/mfa-help', { status }),
  // Serves two questions of the help screen, clearing 2FA and approving a new phone; the request
  // is the same for both.
  clearMfaHelp: (requestId: string) => send('POST', at`/mfa-help/${requestId}/clear`, {}),
  dismissMfaHelp: (requestId: string) => send('POST', at`/mfa-help/${requestId}/dismiss`, {}),
  supportTickets: (params: Params = {}) => get<Staff.SupportTicketPage>('/support-tickets', params),
  updateSupportTicket: (ticketId: string, body: { status: TicketStatus } | { note: string }) =>
    send('PATCH', at`/support-tickets/${ticketId}`, body),

  announcements: () => get<{ announcements?: Staff.StaffAnnouncement[] }>('/announcements'),
  createAnnouncement: (body: Staff.AnnouncementFields, headers?: KeyHeader) =>
    send('POST', '/announcements', body, { headers }),
  // Publishing and taking down send `is_active` alone, so a body need not repeat the message or
  // the times.
  updateAnnouncement: (id: string, body: Partial<Staff.AnnouncementFields>) =>
    send('PUT', at`/announcements/${id}`, body),
  deleteAnnouncement: (id: string) => send('DELETE', at`/announcements/${id}`),

  chatConversations: (params: Params) =>
    get<{ conversations?: { id: string; title: string }[] }>('/chat/conversations', params),
  chatConversation: (id: string) =>
    get<{ messages?: Staff.SupportChatMessage[] }>(at`/chat/conversations/${id}`),
  // Returns the `Response` itself, without the unwrapping of `data`; the caller has to read the
  // stream.
  streamChat: (body: { messages: { role: string; content: string }[]; conversationId: string | null }) =>
    platformAdminStreamRequest('/chat', body),
}
