/*
 * Lays out the list page: filters, recaps, totals and the meetings that match. The filter belongs
 * to the page above, and each change goes up through `onFilter` as a whole new object. `Totals`
 * and `Content` read the same recordings query and both also call `useOxaRecaps`, as recaps count
 * in the totals and decide which empty message fits. The totals cover all notes, while the search
 * and type narrow only what is listed.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import {
  ArrowLeft,
  Bot,
  Clock,
  FileText,
  Lightbulb,
  Play,
  Search,
  SquareCheck,
  TriangleAlert,
} from 'lucide-react'
import { Link } from 'react-router'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { SearchField } from '@/components/ui/SearchField'
import { text, useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { matchesSearch } from '@/lib/matchesSearch'
import { namesIn } from '@/recordings/record/namesIn'
import { AskOxaLauncher } from '../chat/AskOxaLauncher'
import { type MeetingNote, meetingNotesStats } from './meetingNote'
import { MEETING_TYPES, MeetingNoteCard } from './MeetingNoteCard'
import { OxaRecapsStrip } from './recap/OxaRecapsStrip'
import { filterOxaRecaps, useOxaRecaps } from './recap/recapQueries'

export interface NotesFilter {
  search: string
  /** "all", or the key of a meeting type. */
  type: string
}

/**
 * Both the starting value and what "Show all meetings" goes back to. 'all' is not a key of a
 * meeting type, so it can't clash with one in the menu.
 */
export const NO_FILTER: NotesFilter = { search: '', type: 'all' }

/**
 * Used only when the error itself has no message.
 */
const LOAD_FAILED = text('Something went wrong while loading your saved transcripts. Please try again.')

interface NotesListProps {
  notes: UseQueryResult<MeetingNote[]>
  filter: NotesFilter
  onFilter: (filter: NotesFilter) => void
  onOpenNote: (note: MeetingNote) => void
  onOpenRecap: (oxaSessionId: string) => void
}

/**
 * Each control spreads the old filter and replaces its own field, so typing a search keeps the
 * chosen type, and the other way round.
 */
function Filters({ filter, onFilter }: NotesListProps) {
  const t = useTranslation()
  return (
    <div className="flex gap-2">
      <SearchField
        className="flex-1"
        placeholder={t('Search meetings...')}
        value={filter.search}
        onChange={(search) => onFilter({ ...filter, search })}
      />
      <ChoiceSelect
        aria-label={t('Meeting type')}
        className="w-auto max-w-1/2 sm:w-48"
        value={filter.type}
        choices={[
          ['all', t('All Types')],
          ...MEETING_TYPES.map(({ key, icon, label }) => [key, `${icon} ${t(label)}`] as const),
        ]}
        onChange={(type) => onFilter({ ...filter, type })}
      />
    </div>
  )
}

function Totals({ notes }: NotesListProps) {
  const t = useTranslation()
  const recaps = useOxaRecaps()
  const { meetings, actionItems, hours, decisions } = meetingNotesStats(notes.data ?? [], recaps.digests)
  // Both sources must have arrived, since a sum of one alone would show a number that jumps a
  // moment later. Until then the cards show a dash in place of the zeros that the empty list would
  // give.
  const isKnown = notes.data !== undefined && recaps.isKnown
  // Hours that come out as 0 although there are meetings read "<1h", so short recordings don't
  // look like none. With no meetings the card says "0h".
  const totals = [
    { icon: FileText, label: t('Total Meetings'), value: meetings },
    { icon: SquareCheck, label: t('Action Items'), value: actionItems },
    { icon: Clock, label: t('Hours Recorded'), value: hours === 0 && meetings > 0 ? '<1h' : `${hours}h` },
    { icon: Lightbulb, label: t('Decisions Made'), value: decisions },
  ]
  return (
    <dl className="grid grid-cols-2 gap-3 md:grid-cols-4">
      {totals.map(({ icon: Icon, label, value }) => (
        <Card key={label} className="flex flex-col gap-1 p-4">
          <dt className="flex items-center justify-between gap-2 text-sm text-muted-foreground">
            {label}
            <Icon aria-hidden className="size-4 shrink-0 text-primary" />
          </dt>
          <dd className="text-2xl font-semibold tabular-nums">{isKnown ? value : '–'}</dd>
        </Card>
      ))}
    </dl>
  )
}

/**
 * The order of the returns matters. Loading and a failed first load come first, as there is no
 * data to filter before them. Then come the matches, and after those the empty cases, from the
 * most specific to the most general: recaps to point at, a filter that hides everything, and
 * lastly no notes at all.
 */
function Content({ notes, filter: { search, type }, onFilter, onOpenNote }: NotesListProps) {
  const t = useTranslation()
  const recaps = useOxaRecaps()
  // Recaps are matched by the search alone, as the type filter has no part in it. This stands
  // above the early returns together with the hooks, which must run on each render.
  const hasRecaps = filterOxaRecaps(recaps.digests, search).length > 0
  if (notes.isPending) return <LoaderScene variant="panel" label={t('Loading your meeting notes...')} />
  // True only when the first load failed. If a later refetch fails, the notes already loaded stay
  // on screen.
  if (notes.isLoadingError)
    return (
      <EmptyState
        icon={TriangleAlert}
        title={t("Couldn't load your meeting notes")}
        message={t(notes.error.message || LOAD_FAILED)}
      >
        <Button onClick={() => void notes.refetch()}>{t('Try Again')}</Button>
      </EmptyState>
    )
  // The search looks at the title and the participants' names, and a note must pass both tests.
  // With the type 'sales', a coaching note is hidden even if its title matches.
  const shown = notes.data.filter(
    (note) =>
      matchesSearch(search, note.title, ...namesIn(note.participants)) &&
      (type === 'all' || type === note.meeting_type),
  )
  if (shown.length > 0)
    return (
      <ul className="grid grid-cols-1 gap-3 lg:grid-cols-2">
        {shown.map((note) => (
          <MeetingNoteCard key={note.id} note={note} onOpen={onOpenNote} />
        ))}
      </ul>
    )
  // An empty-state card would be misleading here, because matching recaps are shown above. The
  // wording tells apart recordings that exist but don't match from having none.
  if (hasRecaps)
    return (
      <p className="py-8 text-center text-sm text-muted-foreground">
        {notes.data.length > 0
          ? t('No recordings match. Your notes from Oxa are just above.')
          : t('No recordings here yet. Your notes from Oxa are just above.')}
      </p>
    )
  // The notes may exist and just be filtered out, so this offers a way to reset the filter and not
  // an invitation to record a first meeting.
  if (search || type !== 'all')
    return (
      <EmptyState icon={Search} title={t('No matching meetings')}>
        <Button variant="outline" onClick={() => onFilter(NO_FILTER)}>
          {t('Show all meetings')}
        </Button>
      </EmptyState>
    )
  // Until the recaps are known, it is too early to say that there are no notes: the message would
  // flash up and vanish when recaps arrive.
  if (!recaps.isKnown) return null
  return (
    <EmptyState
      icon={Bot}
      title={t('No Meeting Notes Yet')}
      message={t('Record a meeting or turn on its captions, and its notes show up here after it ends.')}
    >
      <Button asChild>
        <Link to={`${createPageUrl('Dashboard')}?action=start-meeting`}>
          <Play aria-hidden />
          {t('Start a meeting')}
        </Link>
      </Button>
    </EmptyState>
  )
}

/** The page's first view: the assistant's recaps, the totals, and the recordings that have notes. */
export function NotesList(props: NotesListProps) {
  // All sections get the same props, and each takes from them what it needs.
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-6">
      <div className="flex flex-col gap-2">
        <Button asChild variant="ghost" size="icon" className="z-1 -ml-2 text-muted-foreground">
          <Link to={createPageUrl('Dashboard')} aria-label={t('Back to Dashboard')}>
            <ArrowLeft aria-hidden />
          </Link>
        </Button>
        <PageHeader
          icon={Bot}
          title={t('Meeting Notes')}
          subtitle={t('AI-generated summaries and insights from your meetings')}
          actions={<AskOxaLauncher />}
        />
      </div>
      <Filters {...props} />
      <OxaRecapsStrip search={props.filter.search} onOpen={props.onOpenRecap} />
      <Totals {...props} />
      <Content {...props} />
    </div>
  )
}
