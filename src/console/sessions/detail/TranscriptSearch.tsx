/*
 * Filters a meeting's transcript by what is typed into a search field. The typed text is held here
 * and passed down as a deferred query, so the field stays quick while the memoized rows catch up.
 */
import { memo, useDeferredValue, useState } from 'react'
import { numberOf, textOf } from '@protocol/fields'
import { SearchField } from '@/components/ui/SearchField'
import { useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { formatMinuteClock } from '@/lib/time/formats'
import type { TranscriptSegment } from '@/recordings/transcript/transcriptLines'

interface OfSegments {
  segments: readonly TranscriptSegment[]
}

/**
 * Rows outside the visible area skip layout and painting through `content-visibility`, with 2rem
 * as their assumed height until they have been drawn once. Times arrive in milliseconds: 125000 is
 * handed to the clock as 125 seconds.
 */
const Row = memo(function Row({ segment: { startMs, speakerName, text } }: { segment: TranscriptSegment }) {
  return (
    <li className="flex gap-3 py-1 [contain-intrinsic-size:auto_2rem] [content-visibility:auto]">
      <span className="w-10 shrink-0 pt-0.5 text-xs text-muted-foreground tabular-nums">
        {formatMinuteClock(numberOf(startMs) / 1000)}
      </span>
      <p className="min-w-0">
        {textOf(speakerName) && (
          <span className="font-semibold text-foreground">{textOf(speakerName)}: </span>
        )}
        {textOf(text)}
      </p>
    </li>
  )
})

const Rows = memo(function Rows({ segments, query }: OfSegments & { query: string }) {
  const t = useTranslation()
  // Keys are places in the whole transcript, not in the matches, so a row keeps its identity as
  // the query changes and its memo still holds.
  const rows = segments.flatMap((segment, index) =>
    matchesSearch(query, textOf(segment.text)) ? [<Row key={index} segment={segment} />] : [],
  )
  if (rows.length > 0) return <ol className="max-h-72 overflow-y-auto">{rows}</ol>
  return (
    <p className="py-6 text-center text-muted-foreground">
      {query ? t('No segments match your search.') : t('No transcript segments found.')}
    </p>
  )
})

/** A meeting's transcript with a field that searches it. */
export function TranscriptSearch({ segments }: OfSegments) {
  const t = useTranslation()
  const [typed, setTyped] = useState('')
  // Trimmed first, so a space typed at the end leaves the query as it was and the list is not
  // rendered again.
  const query = useDeferredValue(typed.trim())
  return (
    <>
      {segments.length > 0 && (
        <SearchField placeholder={t('Search transcript...')} value={typed} onChange={setTyped} />
      )}
      <Rows segments={segments} query={segments.length > 0 ? query : ''} />
    </>
  )
}
