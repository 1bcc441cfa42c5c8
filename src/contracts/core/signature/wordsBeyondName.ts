import { textOf } from '@protocol/fields'

const LONGEST_INITIALS = 4

/** What somebody has typed as their signature, when it is more than their name: in its field it can be too small to read. */
export function wordsBeyondName(typed: unknown, name = ''): string {
  const words = textOf(typed)
  return words === name || words.length <= LONGEST_INITIALS ? '' : words
}
