/*
 * Turns segments or saved entries into lines, filters them by the search text and hands them to a
 * scrolling list that follows the player. Without lines it shows a loader or the reason instead.
 * The search narrows the list alone: the active line and the downloads are still worked out from
 * the whole transcript. Props about status and retry are not interpreted here but passed on to the
 * notices.
 */
import { Download } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { type AnyRecord, numberOf } from '@protocol/fields'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { SearchField } from '@/components/ui/SearchField'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { downloadText } from '@/lib/platform/downloadBlob'
import { buildSrtSubtitles, buildSubtitleCues, buildWebVttSubtitles } from './subtitles'
import { buildTranscriptText, transcriptFileName } from './transcriptFiles'
import {
  buildTranscriptLines,
  findActiveLine,
  searchTranscript,
  type TranscriptEntry,
  type TranscriptLine,
  type TranscriptSegment,
} from './transcriptLines'
import { TranscriptList } from './TranscriptList'
import { IncompleteNotice, NoTranscript, type TranscriptRetry } from './transcriptNotices'
import type { TranscriptStatus } from './transcriptWording'

/**
 * Shared as the default for missing lists. A fresh array on each render would change the memo
 * dependencies and rebuild the lines every time the player's position moves.
 */
const NONE: readonly AnyRecord[] = []

export interface TranscriptPanelProps extends TranscriptStatus, TranscriptRetry {
  segments?: readonly TranscriptSegment[]
  /** When there are any, they are shown and exported in place of the segments. */
  entries?: readonly TranscriptEntry[]
  /** The player's position in seconds. */
  currentTime?: number
  /** Changes when the player seeks: the list then follows again. */
  seekVersion?: number
  /**
   * Takes seconds, like currentTime, not the milliseconds of startMs.
   */
  onSeek?: (seconds: number) => void
  /**
   * Shows the loader while there are no lines; once there are some, it takes the retry out of the
   * notice above them.
   */
  loading?: boolean
  /**
   * In seconds; 0 stands for an unknown length.
   */
  videoDuration?: number
  recordingId?: string
  /** They are added to the text export. */
  chatMessages?: readonly AnyRecord[]
}

/** Logs once when the server's times count from 1970 and not from the start of the video. */
function useEpochCheck(segments: readonly TranscriptSegment[], videoDuration: number) {
  // A ref survives rerenders without causing one, so a mounted panel warns at most once even when
  // new segments arrive.
  const hasWarned = useRef(false)
  useEffect(() => {
    const startMs = numberOf(segments.find((segment) => typeof segment.startMs === 'number')?.startMs)
    // The limit is ten times the video's length in milliseconds: a 60-second video allows 600,000.
    // With no length it is 1e12, which as epoch time falls in 2001, so present-day epoch values
    // still exceed it.
    if (hasWarned.current || startMs <= (videoDuration * 10_000 || 1e12)) return
    hasWarned.current = true
    logger.warn(
      '[TranscriptPanel] Segment startMs looks absolute (epoch ms). Backend rebase may be broken.',
      { startMs, videoDuration },
    )
  }, [segments, videoDuration])
}

/**
 * The text file is written from the shown lines, the subtitle files from the raw source, because a
 * TranscriptLine no longer carries an end time.
 */
interface ExportsProps {
  lines: readonly TranscriptLine[]
  source: readonly TranscriptSegment[]
  chat: readonly AnyRecord[]
  recordingId: string
}

function Exports({ lines, source, chat, recordingId }: ExportsProps) {
  const t = useTranslation()
  // The cues of a long transcript are only built at the click: one line that makes a cue is enough to know here.
  const hasCues = useMemo(() => source.some((segment) => buildSubtitleCues([segment]).length > 0), [source])
  // The text comes as a function, so nothing is built until the click, and the file name takes its
  // day at that moment too.
  const offer = (ending: 'txt' | 'srt' | 'vtt', title: string, write: () => string, type?: string) => (
    <Button
      variant="outline"
      className="gap-1 px-2 text-xs not-first:-ml-px not-first:rounded-l-none not-last:rounded-r-none focus-visible:z-10"
      title={title}
      onClick={() => downloadText(write(), transcriptFileName(recordingId, ending), type)}
    >
      {ending === 'txt' && <Download aria-hidden className="size-3.5" />}
      {ending.toUpperCase()}
    </Button>
  )
  const writeSrt = () => buildSrtSubtitles(buildSubtitleCues(source))
  const writeVtt = () => buildWebVttSubtitles(buildSubtitleCues(source))
  return (
    <div className="flex">
      {offer('txt', t('Download as .txt'), () => buildTranscriptText(lines, chat))}
      {hasCues && offer('srt', t('Download as .srt (subtitle)'), writeSrt, 'application/x-subrip')}
      {hasCues && offer('vtt', t('Download as .vtt (subtitles for web pages)'), writeVtt, 'text/vtt')}
    </div>
  )
}

/** A recording's transcript beside its player. It fills a column of a fixed height and scrolls inside. */
export function TranscriptPanel({
  segments = NONE,
  entries = NONE,
  currentTime = 0,
  seekVersion = 0,
  onSeek,
  loading = false,
  videoDuration = 0,
  recordingId = '',
  chatMessages = NONE,
  ...status
}: TranscriptPanelProps) {
  const t = useTranslation()
  const [query, setQuery] = useState('')
  // Position updates rerender the panel often; the memos here and below keep long transcripts from
  // being mapped and filtered again each time.
  const lines = useMemo(() => buildTranscriptLines(segments, entries), [segments, entries])
  const found = useMemo(() => searchTranscript(lines, query), [lines, query])
  // Has to stay above the early return, since hooks must run in the same order on every render.
  useEpochCheck(segments, videoDuration)

  // Tests the whole transcript and not the search result; otherwise a query without hits would
  // remove the search field along with the list.
  if (lines.length === 0) {
    return (
      <div className="flex h-full flex-col justify-center overflow-y-auto">
        {loading ? (
          <LoaderScene variant="compact" label={t('Loading transcript...')} />
        ) : (
          <NoTranscript {...status} />
        )}
      </div>
    )
  }
  const count = found.length
  const results = count === 1 ? t('1 result') : t('{count} results', { count })
  // The list gets the found lines but an active index counted in the whole transcript; the index
  // kept on each line links the two. Exports choose entries over segments by the same rule as
  // buildTranscriptLines, so the files match the screen. An allowExport left undefined counts as
  // allowed, and onRetry must follow the spread to override it while loading.
  return (
    <div className="flex h-full min-h-0 flex-col">
      <div className="flex gap-2 p-3">
        <SearchField
          className="flex-1"
          placeholder={t('Search transcript...')}
          value={query}
          onChange={setQuery}
        />
        {status.allowExport !== false && (
          <Exports
            lines={lines}
            source={entries.length > 0 ? entries : segments}
            chat={chatMessages}
            recordingId={recordingId}
          />
        )}
      </div>
      <p aria-live="polite" className="px-4 text-xs text-muted-foreground not-empty:pb-2">
        {query && (count === 0 ? t('No results') : results)}
      </p>
      <IncompleteNotice {...status} onRetry={loading ? undefined : status.onRetry} />
      <TranscriptList
        lines={found}
        activeIndex={findActiveLine(lines, currentTime)}
        query={query}
        seekVersion={seekVersion}
        onSeek={onSeek}
      />
    </div>
  )
}
