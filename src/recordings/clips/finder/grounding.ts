import { type AnyRecord, numberOrNull } from '@protocol/fields'
import { firstFilledText } from '../../record/playbackState'
import { locateQuote } from './locateQuote'
import { type PlacedLine, placeLines, type PreparedSegment } from './preparedSegments'

const QUOTE_LEAD_IN_SECONDS = 1.5
const MAX_JOIN_GAP_SECONDS = 3
const WINDOW_TEXT_CHARS = 700

export interface ClipLimits {
  minDuration: number
  maxDuration: number
  /** The length of the recording; 0 when it is not known. */
  sourceDuration?: number
}

export interface GroundedWindow {
  startSeconds: number
  endSeconds: number
  /** "quote-implied": the end of one of its lines had to be estimated. */
  grounded: 'quote' | 'quote-implied'
  windowText: string
}

interface Window {
  start: number
  end: number
  isImplied: boolean
}

interface Bounds {
  min: number
  max: number
}

function boundsOf({ minDuration, maxDuration }: ClipLimits): Bounds {
  const min = Math.max(minDuration, 1)
  return { min, max: Math.max(maxDuration, min) }
}

const leadInOf = ({ start }: PlacedLine) => Math.max(0, start - QUOTE_LEAD_IN_SECONDS)
const lengthOf = ({ start, end }: Window) => end - start

/** Adds the lines after `last` until the window is long enough, a silence comes, or it would be too long. */
function growForward(window: Window, lines: readonly PlacedLine[], last: number, bounds: Bounds): Window {
  let { end, isImplied } = window
  for (let index = last + 1; end - window.start < bounds.min; index++) {
    const next = lines[index]
    if (!next || next.end === null || next.start - end > MAX_JOIN_GAP_SECONDS) break
    if (next.end - window.start > bounds.max) break
    end = Math.max(end, next.end)
    isImplied ||= next.knownEnd === null
  }
  return { ...window, end, isImplied }
}

function growBackward(window: Window, lines: readonly PlacedLine[], first: number, bounds: Bounds): Window {
  let { start, isImplied } = window
  for (let index = first; window.end - start < bounds.min; index--) {
    const [earlier, line] = [lines[index - 1], lines[index]]
    if (!earlier || !line || earlier.end === null || line.start - earlier.end > MAX_JOIN_GAP_SECONDS) break
    if (window.end - leadInOf(earlier) > bounds.max) break
    start = leadInOf(earlier)
    isImplied ||= earlier.knownEnd === null
  }
  return { ...window, start, isImplied }
}

/** Whether at least one clip of the allowed length can be built from the timed lines. */
export function hasClipCoverage(segments: readonly PreparedSegment[], limits: ClipLimits): boolean {
  const bounds = boundsOf(limits)
  return placeLines(segments, limits.sourceDuration).some((line, index, lines) => {
    if (line.end === null) return false
    const window = { start: leadInOf(line), end: line.end, isImplied: false }
    return lengthOf(window) <= bounds.max && lengthOf(growForward(window, lines, index, bounds)) >= bounds.min
  })
}

/** A text of at most `longest` characters; a longer one ends in "…". */
export const withEllipsis = (text: string, longest: number): string =>
  text.length > longest ? `${text.slice(0, longest - 1).trimEnd()}…` : text

/** What is said between two moments. */
function windowTextBetween(lines: readonly PlacedLine[], start: number, end: number): string {
  const said = lines.filter(
    (line) => line.start < end && (line.knownEnd === null ? line.start >= start : line.knownEnd > start),
  )
  return withEllipsis(said.map(({ text }) => text).join(' '), WINDOW_TEXT_CHARS)
}

/** Places a moment that the model proposes by its quote. The model's own times only choose between equal quotes. */
export function groundClipCandidate(
  candidate: AnyRecord,
  segments: readonly PreparedSegment[],
  limits: ClipLimits,
): GroundedWindow | null {
  const bounds = boundsOf(limits)
  const lines = placeLines(segments, limits.sourceDuration)
  const guess = { guessStart: numberOrNull(candidate.start_time), guessEnd: numberOrNull(candidate.end_time) }
  const [first = -1, last = -1] =
    locateQuote(firstFilledText(candidate, 'transcript_quote', 'quote'), lines, guess) ?? []
  const [opening, closing] = [lines[first], lines[last]]
  if (!opening || !closing || closing.end === null || closing.end - opening.start > bounds.max) return null

  const start = closing.end - leadInOf(opening) > bounds.max ? opening.start : leadInOf(opening)
  const quoted = { start, end: closing.end, isImplied: closing.knownEnd === null }
  const grown = growBackward(growForward(quoted, lines, last, bounds), lines, first, bounds)
  const window = { ...grown, end: Math.min(grown.end, limits.sourceDuration || Infinity) }
  if (lengthOf(window) < bounds.min) return null
  return {
    startSeconds: window.start,
    endSeconds: window.end,
    grounded: window.isImplied ? 'quote-implied' : 'quote',
    windowText: windowTextBetween(lines, window.start, window.end),
  }
}
