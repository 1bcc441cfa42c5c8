/*
 * Lays out the people panel: a fixed head with the search, and below it a scrolling area with
 * waiting guests, raised hands, the assistant and the sections of people. The search term, the
 * filters, the open sections and the "show all" choice live together in `people.view`, which
 * `PeopleSearch` and `ShowAllButton` write and the list reads. `PeopleList` turns rows and view
 * into sections, and each `PeopleSection` cuts its own to a short length. Raised hands are taken
 * from the unfiltered rows, so a search doesn't hide somebody who wants to speak.
 */
import { SearchX } from 'lucide-react'
import { useDeferredValue, useMemo, type ReactNode } from 'react'
import { isManagerRole } from '@protocol/roles'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { PARTICIPANT_ACTIONS } from '../actions/participantActions'
import type { People } from '../People'
import type { PeopleListRow } from '../roster/PeopleListRow'
import { buildPeopleSections, type SectionKey } from '../roster/peopleSections'
import type { RowHandlers } from './ParticipantMenu'
import { ParticipantRow } from './ParticipantRow'
import { PeopleSearch } from './PeopleSearch'
import { RaisedHandsList } from './RaisedHandsList'
import { SectionHeader } from './SectionHeader'
import { SHORT_LIST_ROWS, ShowAllButton } from './ShowAllButton'

interface ListProps {
  people: People
  handlers: RowHandlers
}

function PeopleSection({
  people,
  handlers,
  sectionKey,
  title,
  rows,
}: ListProps & { sectionKey: SectionKey; title: string; rows: readonly PeopleListRow[] }) {
  const t = useTranslation()
  // `listExpanded` is one flag for the whole list, so "Show all" in one section lifts the limit in
  // the others too. Folding is kept per section key.
  const { expandedSections, listExpanded } = useLive(people.view)
  // When the head count is hidden, managers still see the numbers. For others the title loses its
  // count, and the button below gets null so that it doesn't give the number away.
  const isCounted = useLive(people.sources.room, ({ hostControls }) => !hostControls.headCountHidden)
  const runsRoom = useLive(people.sources.role, ({ role }) => isManagerRole(role))
  const isOpen = expandedSections.includes(sectionKey)
  const others = expandedSections.filter((key) => key !== sectionKey)
  // With 55 rows, 40 are drawn and the button offers all 55; with exactly 40, nothing is cut and
  // no button appears. The count in the title uses `rows` and not `shown`, so it is right either
  // way.
  const shown = listExpanded ? rows : rows.slice(0, SHORT_LIST_ROWS)
  return (
    <section aria-label={t(title)}>
      <SectionHeader
        title={isCounted || runsRoom ? `${t(title)} (${rows.length})` : t(title)}
        isOpen={isOpen}
        onToggle={() => people.view.patch({ expandedSections: isOpen ? others : [...others, sectionKey] })}
      />
      {isOpen && (
        <ul className="motion-safe:animate-fade-in">
          {shown.map((row) => (
            <ParticipantRow key={row.id} row={row} people={people} handlers={handlers} />
          ))}
        </ul>
      )}
      {isOpen && shown.length < rows.length && (
        <ShowAllButton view={people.view} count={isCounted || runsRoom ? rows.length : null} />
      )}
    </section>
  )
}

function PeopleList({ people, handlers }: ListProps) {
  const t = useTranslation()
  const rows = useLive(people.rows)
  // Deferred so that typing stays quick in a large room: the search field reads the view directly,
  // while the list may follow a moment later with the older term. The memo below then skips
  // rebuilding the sections as long as the deferred values and the rows are unchanged.
  const { searchTerm, filters } = useDeferredValue(useLive(people.view))
  const sections = useMemo(() => buildPeopleSections(rows, searchTerm, filters), [rows, searchTerm, filters])
  // The message needs rows that were all filtered out; a list with no rows at all shows nothing.
  // The button resets the term and the filters together, since either can be the reason.
  if (sections.length === 0 && rows.length > 0) {
    return (
      <EmptyState icon={SearchX} title={t('Nobody matches')}>
        <Button
          variant="outline"
          size="sm"
          onClick={() => people.view.patch({ searchTerm: '', filters: [] })}
        >
          {t('Show everyone')}
        </Button>
      </EmptyState>
    )
  }
  // React doesn't hand `key` to a component, so it is taken out here and passed a second time as
  // `sectionKey`.
  return sections.map(({ key, ...section }) => (
    <PeopleSection key={key} sectionKey={key} {...section} people={people} handlers={handlers} />
  ))
}

function RaisedHands({ people }: { people: People }) {
  const raisedHands = useLive(people.rows, (rows) =>
    rows.filter((row) => row.raisedHandParticipantId !== null),
  )
  // The keys of `people.running` are row ids, which is what the list compares. Lowering one hand
  // is an action on a row and shows progress there; clearing all is a single call to the room and
  // marks no row as pending.
  return (
    <RaisedHandsList
      raisedHands={raisedHands}
      pendingActionIds={useLive(people.running, Object.keys)}
      onBringOnStage={(row) => void people.bringOnStage(row)}
      onLowerHand={(row) => void people.run(row, PARTICIPANT_ACTIONS.lowerHand(row))}
      onClearAll={() => void people.sources.room.get().emitHandsLowerAll()}
    />
  )
}

interface PeoplePanelProps extends ListProps {
  /** Buttons above the search. */
  head?: ReactNode
  waitingGuests?: ReactNode
  assistantRow?: ReactNode
}

/** Everybody in the room, one row for each, below those who want something from the host. */
export function PeoplePanel({ people, handlers, head, waitingGuests, assistantRow }: PeoplePanelProps) {
  // Decides just whether the raised hands appear. The people below are listed for every role, and
  // their menus check the role themselves.
  const canAdministerRoom = useLive(people.sources.role, ({ role }) => isManagerRole(role))
  // The search sits outside the scrolling element, so it stays in view. `keepScrollPosition` has
  // to be on the element that scrolls, which is the second one.
  return (
    <>
      <div className="grid shrink-0 grid-cols-1 gap-2 border-b p-3">
        {head}
        <PeopleSearch view={people.view} />
      </div>
      <div ref={people.keepScrollPosition} className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-2">
        {waitingGuests}
        {canAdministerRoom && <RaisedHands people={people} />}
        {assistantRow}
        <PeopleList people={people} handlers={handlers} />
      </div>
    </>
  )
}
