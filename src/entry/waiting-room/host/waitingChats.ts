import type { WaitingRoomMessage } from '@protocol/room/waitingRoom'

/** The talks with waiting guests, by guest id. */
export type WaitingChats = Readonly<Record<string, readonly WaitingRoomMessage[]>>

export function appendChat(chats: WaitingChats, odId: string, message: WaitingRoomMessage): WaitingChats {
  const held = chats[odId] ?? []
  return held.some(({ id }) => id === message.id) ? chats : { ...chats, [odId]: [...held, message] }
}

function bySentAt(one: WaitingRoomMessage, other: WaitingRoomMessage): number {
  const [a, b] = [String(one.sentAt), String(other.sentAt)]
  if (a === b) return 0
  return a < b ? -1 : 1
}

/**
 * Merges the server's messages with those that this page has received. Either side may lack some.
 */
export function mergeChats(held: WaitingChats, fromServer: Readonly<Record<string, unknown>>): WaitingChats {
  const merged = Object.entries(fromServer).flatMap(([odId, messages]) => {
    if (!Array.isArray(messages)) return []
    const all = [...(messages as WaitingRoomMessage[]), ...(held[odId] ?? [])]
    const byId = new Map(all.map((message) => [message.id, message]))
    return [[odId, [...byId.values()].toSorted(bySentAt)] as const]
  })
  return { ...held, ...Object.fromEntries(merged) }
}
