/*
 * Calls the members endpoints and turns their loosely shaped answers into typed members with plain
 * text fields and one status word. The calls go through `request`, which adds the auth header and
 * unwraps `data`; paths about one member carry that member's id, while listing, creating and
 * importing carry the client's own id from `requireClientId`. Answers that hold members pass
 * through `normalizeClientMember`, so the rest of the console meets a single shape. Nothing is
 * cached here.
 */
import { type AnyRecord, choiceOf, firstText, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import type { KeyHeader } from '@/components/actions/useSendOnce'
import { ApiError } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { readStorageItem } from '@/lib/platform/storage'
import { getAuthToken, getStoredUser, getTokenUserId } from '@/lib/session/tokenStore'

export interface NewMember {
  name: string
  email: string
  phone: string
  notes: string
}

/**
 * The client's own "flagged" or "suspended" goes first. Otherwise a member who has not accepted
 * their account is "waiting", and one whom the platform's staff keep out "paused" or "disabled".
 */
export function normalizeClientMember(value: unknown) {
  const member = recordOf(value)
  // Only a literal `false` means that there is no account; an answer without the field counts as
  // having one.
  const hasAccount = member.hasAccount !== false
  // Builds the fallback first and lets the client's own status override it. With `hasAccount:
  // false` and status "suspended" the result is "suspended"; with a status outside the three
  // listed below, such as "active", it is "waiting".
  const withoutFlag = hasAccount ? choiceOf(member.staffBlock, ['paused', 'disabled'], 'active') : 'waiting'
  const status = choiceOf(member.status, ['flagged', 'suspended', 'removed'], withoutFlag)
  return {
    id: firstText(member, 'memberId', 'id'),
    name: textOf(member.name),
    email: textOf(member.email),
    phone: textOf(member.phone),
    notes: textOf(member.notes),
    room: textOf(member.roomName) || textOf(recordOf(member.assignedRoom).roomName) || '-',
    status,
    hasAccount,
    createdAt: textOf(member.createdAt),
    invitedAt: textOf(member.invitedAt),
  }
}

/** An account that the signed-in client looks after. */
export type ClientMember = ReturnType<typeof normalizeClientMember>

function requireClientId(): string {
  const stored = recordOf(getStoredUser())
  // The stored user may be wrapped in `data` or `user`, or be the record itself.
  const user = recordOf(stored.data ?? stored.user ?? stored)
  // The stored user goes first, then the id inside the token, then the local storage entry. The
  // first one that is not empty wins, and without any the call fails before a request is sent.
  const id =
    firstText(user, 'id', '_id', 'userId', 'uid') ||
    getTokenUserId() ||
    readStorageItem('localStorage', 'halvo_client_id')
  if (!id) throw new Error(text('Missing clientId. Log in first or set halvo_client_id in local storage.'))
  return encodeURIComponent(id)
}

/** Returns the `data` of the answer. */
async function request(
  method: 'GET' | 'POST',
  path: string,
  body?: object,
  keyHeader?: KeyHeader,
): Promise<unknown> {
  const token = getAuthToken()
  // An empty token adds no header at all, because spreading an empty value adds nothing.
  // `keyHeader` comes last, so it would win over a header of the same name.
  const headers = { Accept: 'application/json', ...(token && { 'halvo-token': token }), ...keyHeader }
  try {
    return (
      await requestJson(`/members${path}`, { method, body, headers, fallbackText: text('Request failed.') })
    ).data
  } catch (error) {
    // When the server gave a message, callers get a plain `Error` with that message and find the
    // `ApiError` under `cause`. Other failures are passed on unchanged.
    const reason = error instanceof ApiError && textOf(recordOf(error.payload.error).message)
    throw reason ? new Error(reason, { cause: error }) : error
  }
}

/**
 * Encoding keeps an id with a slash or question mark within its own path segment.
 */
const act = (id: string, action: string, body?: AnyRecord) =>
  request('POST', `/${encodeURIComponent(id)}/${action}`, body)

async function listClientMembers(page: number, limit: number) {
  const data = recordOf(await request('GET', `/client/${requireClientId()}?page=${page}&limit=${limit}`))
  return {
    members: listOf(data.members).map(normalizeClientMember),
    totalPages: numberOf(recordOf(data.pagination).totalPages, 1),
  }
}

/** Every member, read page by page. One that moves to the next page meanwhile is listed once. */
export async function listAllClientMembers(limit = 100): Promise<ClientMember[]> {
  // Keyed by id: a member met again on a later page keeps the first position but takes the later
  // data.
  const all = new Map<string, ClientMember>()
  // Pages are read one after another, and the page count is taken anew from each answer, so a list
  // that grows meanwhile is still read to its end. Starting at 1 makes sure that the first page is
  // asked for.
  for (let page = 1, pageCount = 1; page <= pageCount; page++) {
    const { members, totalPages } = await listClientMembers(page, limit)
    for (const member of members) all.set(member.id, member)
    pageCount = totalPages
  }
  return [...all.values()]
}

export async function createClientMember(
  fields: NewMember & { sendWelcomeEmail: boolean },
  keyHeader: KeyHeader,
): Promise<ClientMember> {
  const { member } = recordOf(await request('POST', `/${requireClientId()}`, fields, keyHeader))
  // An answer without a member counts as a failure, so that no blank member reaches the list.
  if (!member) throw new Error(text('Failed to create member.'))
  return normalizeClientMember(member)
}

/** Creates several at once; each error names the index of a row that was left out. */
export async function importClientMembers(members: readonly NewMember[], keyHeader: KeyHeader) {
  const data = recordOf(await request('POST', `/${requireClientId()}/import`, { members }, keyHeader))
  return {
    members: listOf(data.members).map(normalizeClientMember),
    errors: listOf(data.errors)
      .map(recordOf)
      .map(({ index, message }) => ({ index: numberOf(index), message: textOf(message) })),
  }
}

/**
 * The default reason is for changes to a single member; the bulk change passes its own.
 */
export const flagClientMember = (id: string, reason = 'Flagged by admin') =>
  act(id, 'flag', { reason, details: '' })
export const unflagClientMember = (id: string) => act(id, 'unflag', { resolutionNote: 'Resolved by admin' })
export const suspendClientMember = (id: string, reason = 'Suspended by admin') =>
  act(id, 'suspend', { reason, notifyMember: false })
export const reactivateClientMember = (id: string) =>
  act(id, 'reactivate', { notes: 'Reactivated by admin', notifyMember: false })
export const forceLogoutMember = (id: string) => act(id, 'force-logout')
export const sendMemberResetLink = (id: string) => act(id, 'send-reset-link')

/**
 * Asks for the first page alone, so `limit` bounds how many logins are returned.
 */
export const getMemberLoginHistory = async (id: string, limit: number) =>
  listOf(await request('GET', `/${encodeURIComponent(id)}/login-history?page=1&limit=${limit}`)).map(recordOf)

export const getMemberRoomDetails = async (id: string) =>
  recordOf(await request('GET', `/${encodeURIComponent(id)}/room-details`))
