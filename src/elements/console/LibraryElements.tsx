/*
 * Shows the elements of the chosen scope as cards or as a table, under a toolbar. The stored lists
 * are narrowed in three steps, by scope, by search text and by tone, and the result goes both to
 * the toolbar and to the view below. If nothing is left, the reason decides what is shown instead:
 * loading, failure, no match, or an invitation to create something. Actions on an element go back
 * to the shared LibraryTab, which owns the view state, the dialogs and the library.
 */
import { Search } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { useRowsInReach } from '@/components/tables/useRowsInReach'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { matchesSearch } from '@/lib/matchesSearch'
import { getElementKindMeta } from '../records/common/kindCatalog'
import { ElementsEmptyState } from './controls/ElementsEmptyState'
import { ElementsToolbar } from './controls/ElementsToolbar'
import { WendroGeneratingCard } from './drafting/draftingViews'
import { CARD_GRID, ElementLibraryCard } from './items/ElementLibraryCard'
import { ElementTableView } from './items/ElementTableView'
import type { ElementHandlers } from './items/itemParts'
import type { LibraryTab } from './state/LibraryTab'
import {
  elementsInScope,
  findFolderById,
  libraryRecordName,
  toViewItem,
  type ElementViewItem,
} from './state/viewItems'

/**
 * View items are only for drawing, so most actions pass on the raw record behind them. Copy, move
 * and delete merely open a dialog here.
 */
const handlersOf = (tab: LibraryTab): ElementHandlers => ({
  onPreview: ({ raw }) => tab.preview(raw),
  onEdit: ({ raw }) => tab.edit(raw),
  onRemix: tab.remix,
  onDuplicate: ({ raw }) => void tab.library.elements.duplicate(raw),
  onToggleFav: ({ raw }) => void tab.star(raw),
  onCopyToFolder: ({ raw }) => tab.dialog.set({ name: 'copy', element: raw }),
  onMove: ({ raw }) => tab.dialog.set({ name: 'move', element: raw }),
  onDelete: ({ raw }) => tab.dialog.set({ name: 'delete', element: raw }),
})

/**
 * The order of the cases matters: empty lists mean nothing until loading has succeeded, so loading
 * and failure come before any talk of missing elements.
 */
function NothingShown({ tab }: { tab: LibraryTab }) {
  const t = useTranslation()
  const { status, folders } = useLive(tab.library.store)
  const { scope, search, tone } = useLive(tab.view)
  const folder = findFolderById(folders, scope)
  if (status === 'loading')
    return (
      <div className={CARD_GRID}>
        {[1, 2, 3].map((place) => (
          <Skeleton key={place} className="h-68 rounded-xl" />
        ))}
      </div>
    )
  if (status === 'failed') {
    return (
      <NoticePanel title={t('Your elements could not be loaded.')}>
        <Button variant="outline" onClick={() => void tab.library.store.reload()}>
          {t('Try again')}
        </Button>
      </NoticePanel>
    )
  }
  // A filter without a match, or an empty fixed scope such as the favorites, gets a plain notice.
  // Only an empty folder or an empty library goes on to the invitation below.
  if (search || tone || (!folder && scope !== 'all'))
    return (
      <EmptyState
        icon={Search}
        title={search || tone ? t('No elements match.') : t('No elements here yet.')}
        className="rounded-xl border border-dashed"
      />
    )
  return (
    <ElementsEmptyState
      folderName={libraryRecordName(folder)}
      onNewFolder={tab.newFolder}
      onPick={(prompt) => tab.remix({ prompt })}
    />
  )
}

/** Cards drawn at first, and added whenever the end of the grid comes near. */
const CARDS_IN_REACH = { first: 24, step: 12 }

interface ElementCardsProps {
  elements: readonly ElementViewItem[]
  handlers: ElementHandlers
  dense: boolean
  /** Drawn before the elements. */
  draft: ReactNode
}

/** A library may hold a thousand elements, of fifty nodes each: cards far below are drawn when they come near. */
function ElementCards({ elements, handlers, dense, draft }: ElementCardsProps) {
  // With 30 elements, 24 are drawn first and the rest once the end marker comes near. The marker
  // is rendered only while some remain, so nothing is left to observe after the last portion.
  const { shown, endRef } = useRowsInReach(elements, CARDS_IN_REACH)
  return (
    <div className={CARD_GRID}>
      {draft}
      {shown.map((el) => (
        <ElementLibraryCard key={el.id} el={el} handlers={handlers} dense={dense} />
      ))}
      {shown.length < elements.length && <div ref={endRef} className="col-span-full h-px" />}
    </div>
  )
}

function ShownElements({ tab, shown }: { tab: LibraryTab; shown: readonly ElementViewItem[] }) {
  const { layout, cardStyle } = useLive(tab.tweaks)
  const { scope, search, tone, selectedIds } = useLive(tab.view)
  const isFolder = useLive(tab.library.store, ({ folders }) => !!findFolderById(folders, scope))
  const generating = useLive(tab.generating)
  // Kept for as long as the tab is the same, so the handlers don't change identity on each render.
  const handlers = useMemo(() => handlersOf(tab), [tab])
  // Stays null while nothing is being generated, and the `??` below relies on that: a draft in
  // progress takes the place of the empty state.
  const draft = generating && <WendroGeneratingCard {...generating} />
  if (shown.length === 0) return draft ?? <NothingShown tab={tab} />
  // Cards take no selection; selecting and reordering exist only in the table.
  if (layout === 'canvas')
    return <ElementCards elements={shown} dense={cardStyle === 'dense'} {...{ handlers, draft }} />
  // An order holds within one folder, so all of that folder must be in sight.
  const isSortable = isFolder && !search && !tone
  // Sorting a filtered list would hand over an order that lacks the hidden elements. Without a
  // reorder callback the table gets no way to save one.
  return (
    <>
      {draft}
      <ElementTableView
        {...{ handlers, selectedIds }}
        elements={shown}
        onSelect={(ids) => tab.view.patch({ selectedIds: ids })}
        onReorder={
          isSortable ? (sorted) => void tab.library.elements.reorder(sorted.map(({ raw }) => raw)) : undefined
        }
      />
    </>
  )
}

/** The elements of the chosen scope under their toolbar. */
export function LibraryElements({ tab }: { tab: LibraryTab }) {
  const t = useTranslation()
  const lists = useLive(tab.library.store)
  const { scope, search, tone } = useLive(tab.view)
  // Scoping and conversion run again only when the lists or the scope change, not on each
  // keystroke in the search.
  const inScope = useMemo(() => elementsInScope(lists, scope).map(toViewItem), [lists, scope])
  // The translated label of the kind is searched too, so the word a user sees on screen finds the
  // element.
  const found = inScope.filter(({ name, prompt, type }) =>
    matchesSearch(search, name, prompt, t(getElementKindMeta(type).label)),
  )
  // The tone is applied last and kept apart, because the toolbar needs the list both before and
  // after it.
  const shown = tone ? found.filter((el) => el.tone === tone) : found
  return (
    <>
      <ElementsToolbar {...{ tab, found, shown }} />
      <ShownElements {...{ tab, shown }} />
    </>
  )
}
