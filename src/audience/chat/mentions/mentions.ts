import { plainLetters } from '@protocol/plainLetters'

/** A person as a text names them. */
export interface Mentioned {
  id: string
  name: string
}

/** Where a text names somebody: from the "@" to just after the name. */
export interface ChatMention extends Mentioned {
  start: number
  end: number
}

export type MessagePart = { type: 'text'; value: string } | { type: 'mention'; value: string; id: string }

const WORD_SIGN = /[\p{L}\p{N}_]/u
const LONGEST_QUERY = 40
/**
 * The most mentions that the room keeps for a message. The limit also matters here, because every
 * message is searched again whenever somebody is renamed.
 */
const MAX_MENTIONS = 100

const isBoundary = (sign: string) => !WORD_SIGN.test(sign)

/** The people whom a text names. Of two names that begin alike the longer one wins. */
export function findMentions(text: string, candidates: readonly Mentioned[]): ChatMention[] {
  if (!text.includes('@')) return []
  // By length, then by name: comparing each "@" with a thousand people would take too long.
  const people = new Map<number, Map<string, Mentioned>>()
  for (const candidate of candidates) {
    const [id, name] = [candidate.id, candidate.name.trim()]
    if (!id || !name) continue
    const sameLength = people.get(name.length) ?? new Map<string, Mentioned>()
    people.set(name.length, sameLength)
    const key = name.toLowerCase()
    if (!sameLength.has(key)) sameLength.set(key, { id, name })
  }
  const lengths = [...people.keys()].toSorted((one, other) => other - one)
  const mentions: ChatMention[] = []
  let lookups = 0
  for (const { index } of text.matchAll(/@/g)) {
    const start = index + 1
    if (index < (mentions.at(-1)?.end ?? 0) || !isBoundary(text.charAt(index - 1))) continue
    lookups += 1
    if (lookups > MAX_MENTIONS) break
    const nameOf = (length: number) =>
      isBoundary(text.charAt(start + length))
        ? people.get(length)?.get(text.slice(start, start + length).toLowerCase())
        : undefined
    const length = lengths.find(nameOf)
    const person = length && nameOf(length)
    if (person) mentions.push({ ...person, start: index, end: start + length })
  }
  return mentions
}

/** Cuts a text into its plain parts and its mentions. Of ranges that overlap the first counts. */
export function splitMessageParts(text: string, mentions: readonly ChatMention[]): MessagePart[] {
  const ranges = mentions.filter(
    ({ start, end }) => Number.isInteger(start) && Number.isInteger(end) && end > start,
  )
  const parts: MessagePart[] = []
  let cursor = 0
  for (const { id, start, end } of ranges.toSorted((one, other) => one.start - other.start)) {
    if (start < cursor) continue
    parts.push(
      { type: 'text', value: text.slice(cursor, start) },
      { type: 'mention', value: text.slice(start, end), id },
    )
    cursor = end
  }
  parts.push({ type: 'text', value: text.slice(cursor) })
  return parts.filter(({ value }) => value)
}

/** Those of the picked people whom the text still names. */
export const mentionsStillIn = (text: string, picked: readonly Mentioned[]): Mentioned[] =>
  picked.filter(({ name }) => text.toLowerCase().includes(`@${name.toLowerCase()}`))

/** A name that is being typed: from its "@" to the caret. */
export interface MentionQuery {
  start: number
  end: number
  words: string
}

/** The name that is being typed before the caret; null when none is. */
export function readMentionQuery(text: string, caret: number): MentionQuery | null {
  const start = text.slice(0, caret).lastIndexOf('@')
  const words = text.slice(start + 1, caret)
  const isQuery =
    start !== -1 &&
    isBoundary(text.charAt(start - 1)) &&
    words.length <= LONGEST_QUERY &&
    !/^\s|\n/.test(words)
  return isQuery ? { start, end: caret, words } : null
}

/** The people whose name, or a word of it, begins with what was typed; the former first. */
export function filterByName<Person extends { name: string }>(
  people: readonly Person[],
  typed: string,
): Person[] {
  const words = plainLetters(typed)
  const first = people.filter(({ name }) => plainLetters(name).startsWith(words))
  const later = people.filter(({ name }) => plainLetters(name).includes(` ${words}`))
  return [...new Set([...first, ...later])]
}
