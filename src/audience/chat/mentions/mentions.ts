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

const isBoundary = (sign: string) => !WORD_SIGN.test(sign)

/** The people whom a text names. Of two names that begin alike the longer one wins. */
export function findMentions(text: string, candidates: readonly Mentioned[]): ChatMention[] {
  if (!text.includes('@')) return []
  const people = candidates
    .map(({ id, name }) => ({ id, name: name.trim() }))
    .filter(({ id, name }) => id && name)
    .toSorted((one, other) => other.name.length - one.name.length)
  const mentions: ChatMention[] = []
  for (const { index: start } of text.matchAll(/@/g)) {
    if (start < (mentions.at(-1)?.end ?? 0) || !isBoundary(text.charAt(start - 1))) continue
    const endOf = (name: string) => start + 1 + name.length
    const person = people.find(
      ({ name }) =>
        text.slice(start + 1, endOf(name)).toLowerCase() === name.toLowerCase() &&
        isBoundary(text.charAt(endOf(name))),
    )
    if (person) mentions.push({ ...person, start, end: endOf(person.name) })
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
  const words = typed.toLowerCase()
  const first = people.filter(({ name }) => name.toLowerCase().startsWith(words))
  const later = people.filter(({ name }) => name.toLowerCase().includes(` ${words}`))
  return [...new Set([...first, ...later])]
}
