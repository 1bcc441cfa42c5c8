/*
 * Brings a message's reactions into one list form and applies one person's add or remove to it.
 * The toggle normalizes first, so it compares text ids whatever shape was stored, then rebuilds
 * the entry of that one emoji. The message passed in is not changed: the result carries a copy,
 * with normalized reactions even when there was nothing to do.
 */
import { idText, isRecord } from '@protocol/fields'
import type { ChatRecord, ChatReaction } from '@protocol/room/records'

const distinctIds = (users: unknown): string[] =>
  Array.isArray(users) ? [...new Set(users.map(idText).filter(Boolean))] : []

function readReaction(entry: unknown): ChatReaction[] {
  if (!isRecord(entry) || typeof entry.emoji !== 'string' || !entry.emoji) return []
  const users = distinctIds(entry.users)
  // The count may exceed the listed people but never falls below them: two users with a count of 5
  // keep 5, with a count of 1 or none they get 2.
  return [{ emoji: entry.emoji, count: Math.max(users.length, Number(entry.count) || 0), users }]
}

/** A message's reactions as a list, whether they came so or as a record of emoji to people. */
export function normalizeChatReactions(value: unknown): ChatReaction[] {
  if (Array.isArray(value)) return value.flatMap(readReaction)
  if (!isRecord(value)) return []
  return Object.entries(value).flatMap(([emoji, users]) => readReaction({ emoji, users: distinctIds(users) }))
}

export type ReactionAction = 'add' | 'remove'

export interface ToggledReaction {
  message: ChatRecord
  action: ReactionAction | null
  changed: boolean
}

/** Adds or takes back one person's reaction. They may have reacted under another of their ids: it counts once. */
export function toggleChatReaction(
  message: ChatRecord,
  emoji: string,
  userId: string | number | null | undefined,
  wanted?: ReactionAction | null,
  aliases: readonly unknown[] = [],
): ToggledReaction {
  const reactions = normalizeChatReactions(message.reactions)
  const unchanged = { ...message, reactions }
  const ownId = idText(userId)
  if (!ownId || !emoji.trim()) return { message: unchanged, action: null, changed: false }

  const ids = new Set([ownId, ...aliases.map(idText).filter(Boolean)])
  const users = reactions.find((reaction) => reaction.emoji === emoji)?.users ?? []
  const isMine = users.some((user) => ids.has(user))
  const action = wanted ?? (isMine ? 'remove' : 'add')
  // An add is done only when the person's own id is listed. With own id 'a' and alias 'b', adding
  // to ['b'] goes on and yields ['a'].
  const isDone = action === 'remove' ? !isMine : users.includes(ownId)
  if (isDone) return { message: unchanged, action, changed: false }

  const others = users.filter((user) => !ids.has(user))
  const people = action === 'add' ? [...others, ownId] : others
  return { message: { ...message, reactions: withPeople(reactions, emoji, people) }, action, changed: true }
}

function withPeople(reactions: readonly ChatReaction[], emoji: string, users: string[]): ChatReaction[] {
  const reaction = { emoji, count: users.length, users }
  const isKnown = reactions.some((entry) => entry.emoji === emoji)
  const all = isKnown
    ? reactions.map((entry) => (entry.emoji === emoji ? reaction : entry))
    : [...reactions, reaction]
  // Compares by identity, so only the entry just built is dropped when its last person leaves.
  return all.filter((entry) => entry !== reaction || users.length > 0)
}
