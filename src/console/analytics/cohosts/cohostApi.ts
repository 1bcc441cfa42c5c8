/*
 * Reads and changes the co-hosts of rooms over the server's JSON API. Room answers are turned into
 * fixed shapes, while attribution answers stay loose records whose fields the components read
 * themselves. The queries keep each cache key beside its fetcher, and the operations invalidate by
 * those same keys, so the two can't drift apart.
 */
import type { QueryClient } from '@tanstack/react-query'
import { firstText, idText, listOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { unwrapList, unwrapRecord } from '@/lib/api/answers'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'

const cohostApiRequest = (path: string, method = 'GET', body?: object) =>
  requestJson(path, { method, body, fallbackText: text('Request failed') })

/**
 * Takes the data field out of the answer, as a record. A failed request still rejects, because the
 * await passes its error on.
 */
const dataOf = async (answer: Promise<{ data?: unknown }>) => recordOf((await answer).data)
/**
 * Encoded because a slash or another reserved character in an id would otherwise change the path.
 */
const pathOf = (roomId: string) => `/rooms/${encodeURIComponent(roomId)}`
/**
 * Makes ids and addresses comparable as text: 7 becomes '7' and 'ADA' becomes 'ada'.
 */
const lowerCased = (value: unknown) => idText(value).toLowerCase()

/** Team members who run the room by their role, or are invited to. The team page changes them. */
const readColleagues = (value: unknown) =>
  listOf(value)
    .map(recordOf)
    .map(({ name, email, isPending }) => ({
      name: textOf(name),
      email: textOf(email),
      isPending: isPending === true,
    }))

/** A room of the picker. An address that stands in both lists counts as pending only. */
function normalizeCohostRoom(value: unknown) {
  // Take co-hosts 7 and 'ADA', an invite for 'ada', and three colleagues of whom one is pending.
  // Then pending is 1 + 1 = 2, and coHosts is 1 + 3 - 1 = 3.
  const room = recordOf(value)
  const invites = listOf(room.coHostInvites).map(lowerCased)
  const colleagues = readColleagues(room.teamCoHosts)
  const invited = colleagues.filter(({ isPending }) => isPending).length
  return {
    id: firstText(room, 'id', '_id', 'roomId'),
    name: firstText(room, 'roomName', 'name', 'roomPermalink', 'roomId') || text('Untitled Room'),
    pending: invites.length + invited,
    coHosts:
      listOf(room.coHosts).filter((entry) => !invites.includes(lowerCased(entry))).length +
      colleagues.length -
      invited,
    isOnlyCoHosted: recordOf(room.roomAccess).role === 'moderator',
  }
}

export type CohostRoom = ReturnType<typeof normalizeCohostRoom>

/** The co-hosts of a room, and the invited addresses that are none yet. */
export function parseRoomCohosts(answer: unknown) {
  const room = unwrapRecord(answer, ['data', 'room']) ?? {}
  const coHosts = listOf(room.coHostPeople)
    .map(recordOf)
    .map(({ id, name, email }) => ({ id: idText(id), name: textOf(name), email: textOf(email) }))
    .filter(({ id }) => id)
  // An empty address fails at once, so blank entries drop out together with those of people who
  // are co-hosts already.
  const isPending = (address: string) =>
    address && !coHosts.some(({ email }) => lowerCased(email) === lowerCased(address))
  // Trimming comes before the Set, so entries that differ only in outer spaces become one.
  return {
    coHosts,
    colleagues: readColleagues(room.teamCoHosts),
    pendingInvites: [...new Set(listOf(room.coHostInviteEmails).map(trimmedTextOf))].filter(isPending),
  }
}

export const COHOST_QUERIES = {
  rooms: {
    queryKey: ['cohost-rooms'],
    // Leaves out rooms without an id, which couldn't be chosen, and those where the access role is
    // 'moderator'.
    queryFn: async () =>
      unwrapList(await cohostApiRequest('/rooms'))
        .map(normalizeCohostRoom)
        .filter(({ id, isOnlyCoHosted }) => id && !isOnlyCoHosted),
  },
  summary: {
    queryKey: ['cohost-attribution-summary'],
    queryFn: () => dataOf(cohostApiRequest('/rooms/cohost-attribution-summary')),
    staleTime: 30_000,
  },
  coHostsOf: (roomId: string) => ({
    queryKey: ['cohosts', roomId],
    queryFn: async () => parseRoomCohosts(await cohostApiRequest(pathOf(roomId))),
  }),
  attributionOf: (roomId: string) => ({
    queryKey: ['cohost-attribution', roomId],
    queryFn: () => dataOf(cohostApiRequest(`/rooms/cohost-attribution/${encodeURIComponent(roomId)}`)),
    staleTime: 15_000,
  }),
}

/** What can be done about a room's co-hosts; each settles when the lists have been read again. */
export function cohostOperations(cache: QueryClient, roomId: string) {
  const { rooms, summary, coHostsOf, attributionOf } = COHOST_QUERIES
  async function change(path: string, method: string, body?: object) {
    const result = await dataOf(cohostApiRequest(path, method, body))
    // Each of these reads can show the change: the picker's counts, the totals, the room's lists
    // and its links. Invalidating overrides their staleTime and refetches those in use, and the
    // promise stays open until that is done. If the request above fails, nothing is invalidated.
    const stale = [rooms, summary, coHostsOf(roomId), attributionOf(roomId)]
    await Promise.all(stale.map(({ queryKey }) => cache.invalidateQueries({ queryKey })))
    return result
  }
  return {
    invite: (email: string) => change(`${pathOf(roomId)}/cohost-invites`, 'POST', { email }),
    cancelInvite: (email: string) =>
      change(`${pathOf(roomId)}/cohost-invites/${encodeURIComponent(email)}`, 'DELETE'),
    // Goes by user id through a meeting endpoint, whereas invites hang on the room's path and go
    // by address.
    remove: (targetUserId: string) =>
      change('/meeting/update-cohost', 'POST', { meetingId: roomId, targetUserId, action: 'demote' }),
  }
}

/** What became of an invite, as a sentence with the placeholder "{email}". */
export function inviteOutcomeText(status: unknown, emailSent: boolean): string {
  // Any status but 'co_host', even a missing one, is worded as an open invite.
  if (status === 'co_host')
    return emailSent
      ? text('{email} is now a co-host of this room. We emailed them a link to it.')
      : text(
          "{email} is now a co-host of this room, but the email didn't send. Share the room link with them.",
        )
  return emailSent
    ? text('Invite sent to {email}. They show as Invite pending until they open this room signed in.')
    : text("{email} is invited, but the email didn't send. Share the room link with them.")
}
