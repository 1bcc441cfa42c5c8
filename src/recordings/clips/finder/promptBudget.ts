/*
 * Fits a recording's notes and transcript into the character budget of a prompt. The notes are
 * trimmed first, and what they leave goes to the transcript, which is then taken whole or thinned
 * out evenly. Both results end up under their headings in one section, or in an empty string when
 * there is nothing to show.
 */
import { withEllipsis } from './grounding'
import type { PreparedSegment } from './preparedSegments'

const MAX_EXCERPT_LINE_CHARS = 300
const MAX_NOTES_CHARS = 3500
const NOTES_HEADING = 'RECORDING NOTES (context only — do NOT derive timestamps from this):'
const TRANSCRIPT_HEADING =
  "TIMESTAMPED TRANSCRIPT — the [Ns] markers are the recording's real second offsets. Every clip's start_time and end_time must come from these markers, and every transcript_quote must be copied verbatim from these lines."

/** Cuts a text to a limit by leaving out its middle. */
export function trimMiddle(text: string, limit: number): string {
  const whole = text.trim()
  if (whole.length <= limit) return whole
  if (limit <= 0) return ''
  // The opening gets 58% of the limit and the ending 32%; the rest is for the marker between them.
  // With a limit of 3500 that is 2030 and 1120 characters, leaving 350.
  return [
    whole.slice(0, Math.ceil((58 * limit) / 100)).trimEnd(),
    `[middle transcript omitted to keep the AI request under ${limit} chars]`,
    whole.slice(whole.length - Math.floor((32 * limit) / 100)).trimStart(),
  ].join('\n\n')
}

function excerptLineOf({ startSeconds, speaker, text }: PreparedSegment): string {
  // The marker stands at the front so that cutting a long line never removes it. An untimed line
  // gets none.
  const marker = startSeconds === null ? '' : `[${Math.round(startSeconds)}s] `
  return withEllipsis(`${marker}${speaker && `${speaker}: `}${text}`, MAX_EXCERPT_LINE_CHARS)
}

/** The transcript within a budget: whole when it fits, else lines from all of it at even steps. */
export function buildTranscriptExcerpt(segments: readonly PreparedSegment[], maxChars: number) {
  const lines = segments.map(excerptLineOf)
  const total = lines.length
  const whole = lines.join('\n')
  if (maxChars <= 0) return { text: '', isSampled: false, kept: 0, total }
  if (whole.length <= maxChars) return { text: whole, isSampled: false, kept: total, total }
  const averageChars = whole.length / total + 1
  // The first count assumes lines of average length. When the chosen ones turn out longer, the
  // count shrinks by a tenth and the steps are laid out anew, until fewer than two lines would
  // remain.
  for (
    let count = Math.max(2, Math.floor(maxChars / averageChars));
    count >= 2;
    count = Math.floor(0.9 * count)
  ) {
    // The first and last line are always among the places: 3 of 11 lines gives 0, 5 and 10. A
    // count of at least 2 keeps the divisor above zero, and the set merges places that round to
    // the same line.
    const places = new Set(
      Array.from({ length: count }, (_, step) => Math.round((step * (total - 1)) / (count - 1))),
    )
    const text = [...places].map((place) => lines[place]).join('\n')
    if (text.length <= maxChars) return { text, isSampled: true, kept: places.size, total }
  }
  // Reached when not even two lines fit, or when a single line is too long by itself.
  return { text: lines[0]?.slice(0, maxChars) ?? '', isSampled: true, kept: 1, total }
}

/** Notes and transcript for the prompt; the transcript gets what the notes leave of the budget. */
export function buildContentSection(
  notesBlocks: readonly string[],
  budget: number,
  segments: readonly PreparedSegment[],
): string {
  const notes = trimMiddle(notesBlocks.join('\n\n'), Math.min(MAX_NOTES_CHARS, budget))
  const { text, isSampled, kept, total } = buildTranscriptExcerpt(segments, budget - notes.length)
  const sampled = isSampled
    ? `\n(Sampled ${kept} of ${total} transcript moments, spread evenly across the WHOLE recording.)`
    : ''
  const blocks = [notes && `${NOTES_HEADING}\n${notes}`, text && `${TRANSCRIPT_HEADING}${sampled}\n${text}`]
  const content = blocks.filter(Boolean).join('\n\n')
  return content && `\n\nRECORDING CONTENT:\n${content}`
}
