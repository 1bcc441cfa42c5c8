const KEPT_LINES = 10

/** A line of the captions. Drafts and the final of one sentence have the same `seq`, `captionKey` and `timestamp`. */
export interface CaptionSegment {
  text: string
  /** The speaker's own words. */
  originalText: string
  isFinal: boolean
  /** The line shows the speaker's own words, for want of a translation. */
  translationFailed: boolean
  seq?: string
  captionKey?: string
  speakerUid?: string
  timestamp: number
  confidence: number
  source: string
}

function findReplaced(
  lines: readonly CaptionSegment[],
  { seq, captionKey, isFinal }: CaptionSegment,
): number {
  if (seq === undefined) return lines.at(-1)?.isFinal === false ? lines.length - 1 : -1
  return lines.findLastIndex((line) => {
    const isSameSentence = line.seq === seq && (!captionKey || line.captionKey === captionKey)
    return isSameSentence && (isFinal || !line.isFinal)
  })
}

/**
 * The last ten lines with this one added. It replaces its own draft, and a late line goes to the
 * place where it was said. If somebody speaks on while others say a word, their line stays beside
 * the newest.
 */
export function mergeCaptionLine(lines: readonly CaptionSegment[], line: CaptionSegment): CaptionSegment[] {
  const replaced = findReplaced(lines, line)
  if (replaced >= 0) return lines.with(replaced, line)
  const later = line.seq === undefined ? -1 : lines.findIndex(({ timestamp }) => timestamp > line.timestamp)
  if (later >= 0) return lines.toSpliced(later, 0, line).slice(-KEPT_LINES)
  const finished = lines.filter(({ isFinal }) => isFinal)
  const goingOn = lines.filter(({ isFinal }) => !isFinal)
  return [...finished, ...goingOn, line].slice(-KEPT_LINES)
}

/** The same for all drafts and the final version of a line. */
export const captionEntryKey = ({ captionKey, seq, timestamp }: CaptionSegment): string =>
  `${captionKey}/${seq}/${timestamp}`
