import { cutText, textOf } from '@protocol/fields'

/** What somebody wrote, as part of one line of a prompt: it can neither start another line nor close a tag. */
export function promptLine(value: unknown, limit: number): string {
  const line = textOf(value)
    .replaceAll(/[\s\p{Cc}]+/gu, ' ')
    .replaceAll('<', '‹')
    .replaceAll('>', '›')
    .trim()
  return line.length > limit ? `${cutText(line, limit - 1)}…` : line
}

interface Budget {
  /** In characters, line breaks and marker included. One line is kept, however long. */
  limit: number
  /** The first line of the result when something is left out. */
  marker: string
  /** The end at which lines are left out. */
  drop?: 'first' | 'last'
  /** The caller has left lines out already. */
  isShortened?: boolean
}

/** Joins as many lines as fit, and says so when they are not all. */
export function fitLines(
  lines: readonly string[],
  { limit, marker, drop = 'first', isShortened = false }: Budget,
): string {
  const kept = [...lines]
  const isCut = () => isShortened || kept.length < lines.length
  let size = kept.reduce((sum, line) => sum + line.length + 1, 0)
  while (kept.length > 1 && size + (isCut() ? marker.length : 0) > limit)
    size -= ((drop === 'first' ? kept.shift() : kept.pop()) ?? '').length + 1
  return (isCut() ? [marker, ...kept] : kept).join('\n')
}
