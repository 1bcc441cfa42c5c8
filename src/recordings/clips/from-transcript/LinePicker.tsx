/*
 * Renders a searchable, tickable list of transcript lines. The search text and the speaker choice
 * live here as local state, while the ticked set and its changes belong to the parent, so
 * filtering can't alter what is ticked. On each render both filters are applied to the full list,
 * and a click on a row hands its line object back through the toggle callback.
 */
import { memo, useDeferredValue, useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { SearchField } from '@/components/ui/SearchField'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { matchesSearch } from '@/lib/matchesSearch'
import { TickCard } from '../clipControls'
import type { ClipTranscriptEntry } from './clipTranscript'

/**
 * Starting value of the speaker menu; isListed tests for it first, so no name is compared while it
 * is chosen.
 */
const ALL_SPEAKERS = 'all'

interface LineProps {
  line: ClipTranscriptEntry
  isTicked: boolean
  /**
   * Receives the same object that came in through the lines. The parent's set is asked by
   * reference, so a copy with equal fields would count as not ticked.
   */
  onToggle: (line: ClipTranscriptEntry) => void
}

/**
 * Memoised so that typing or ticking re-renders just the rows whose props changed. This works only
 * while the parent passes the same onToggle function between renders.
 */
const Line = memo(function Line({ line, isTicked, onToggle }: LineProps) {
  const t = useTranslation()
  return (
    <TickCard
      isTicked={isTicked}
      className={cn(
        'shrink-0 rounded-lg py-2 [contain-intrinsic-size:auto_2.5rem] [content-visibility:auto]',
        !isTicked && 'border-transparent',
        line.is_key_moment && 'inset-ring inset-ring-warning/50',
      )}
      onClick={() => onToggle(line)}
    >
      <span className="flex flex-wrap items-center gap-x-2 text-xs text-muted-foreground">
        <span className="font-mono">{line.timestamp}</span>
        <span className="font-medium">{line.speaker_name}</span>
        {line.topic && <Badge variant="secondary">{line.topic}</Badge>}
        {line.is_key_moment && <Badge variant="warning">{t('⭐ Key Moment')}</Badge>}
      </span>
      {line.text}
    </TickCard>
  )
})

interface LinePickerProps extends Pick<LineProps, 'onToggle'> {
  lines: readonly ClipTranscriptEntry[]
  ticked: ReadonlySet<ClipTranscriptEntry>
}

/** The lines of a transcript, to search and to tick. A line that is hidden stays ticked. */
export function LinePicker({ lines, ticked, onToggle }: LinePickerProps) {
  const t = useTranslation()
  const [search, setSearch] = useState('')
  const [speaker, setSpeaker] = useState(ALL_SPEAKERS)
  // The field shows each keystroke at once, while the list filters by this value, which React may
  // update later, so a long transcript doesn't hold up typing.
  const wanted = useDeferredValue(search)
  // Names in order of first appearance, without empty ones: Ann, Ben, Ann and '' give Ann and Ben.
  // With fewer than two names the menu is left out.
  const speakers = [...new Set(lines.map((line) => line.speaker_name).filter(Boolean))]
  // A line must pass both filters. Hidden lines become false inside the map instead of being
  // removed beforehand, so the index used as key stays with its line whatever the filter.
  const isListed = (line: ClipTranscriptEntry) =>
    (speaker === ALL_SPEAKERS || speaker === line.speaker_name) &&
    matchesSearch(wanted, line.text, line.topic)
  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-2">
        <SearchField
          className="flex-1"
          placeholder={t('Search transcript...')}
          value={search}
          onChange={setSearch}
        />
        {speakers.length > 1 && (
          <ChoiceSelect
            aria-label={t('Speaker')}
            className="w-36 sm:w-44"
            value={speaker}
            choices={[[ALL_SPEAKERS, t('All Speakers')], ...speakers.map((name) => [name, name] as const)]}
            onChange={setSpeaker}
          />
        )}
      </div>
      <div className="flex h-[min(24rem,42dvh)] flex-col gap-1 overflow-y-auto rounded-xl border p-1.5">
        {lines.map(
          (line, index) =>
            isListed(line) && (
              <Line key={index} line={line} isTicked={ticked.has(line)} onToggle={onToggle} />
            ),
        )}
        {!lines.some(isListed) && (
          <p className="m-auto text-sm text-muted-foreground">{t('No lines match your search.')}</p>
        )}
      </div>
    </div>
  )
}
