/*
 * Draws the controls above the elements of the library: search, new folder, layout, tone filter
 * and the actions for a selection. The components read the live stores of the tab through useLive
 * and write back with patch or set, so the search text, the tone and the selection live in the tab
 * and not here. The parent passes two lists: found feeds the counts on the tone buttons, shown
 * feeds the search badge and the selection.
 */
import { FolderInput, FolderPlus, Search, X } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { ELEMENT_TONES, type ElementTone } from '../../records/common/kindCatalog'
import { ToneDot } from '../items/itemParts'
import type { LibraryTab } from '../state/LibraryTab'
import type { ElementViewItem } from '../state/viewItems'
import { ElementsViewSettingsPanel, TweakChoice } from './ElementsViewSettingsPanel'

/**
 * Scopes with a fixed wording. A scope that is missing here is taken for a folder, and the search
 * box asks tab.folderName for its words.
 */
const SCOPE_WORDS: Partial<Record<string, string>> = {
  all: text('All folders'),
  faves: text('Favorite elements'),
  favorite_folders: text('Favorite folders'),
}

interface ToolbarProps {
  tab: LibraryTab
  /** What the search has found, before the filter by tone. */
  found: readonly ElementViewItem[]
  /**
   * Its length is the number in the search badge, and a selected element has to be in this list to
   * be moved from the toolbar.
   */
  shown: readonly ElementViewItem[]
}

function SearchBox({ tab, count }: { tab: LibraryTab; count: number }) {
  const t = useTranslation()
  // The badge waits for this, so that a library that is still loading does not read as having 0
  // found.
  const isLoaded = useLive(tab.library.store, ({ status }) => status === 'ready')
  const { scope, search } = useLive(tab.view)
  const words = SCOPE_WORDS[scope]
  // Serves as placeholder and as accessible name. In English the scope 'all' gives "Search all
  // folders…". The lower case also applies to the names of folders, so a folder "Gala" reads
  // "Search gala…".
  const placeholder = t('Search {value}…', {
    value: (words ? t(words) : tab.folderName(scope)).toLowerCase(),
  })
  return (
    <div className="relative flex-1 basis-64">
      <Search
        aria-hidden
        className="pointer-events-none absolute inset-y-0 left-3 my-auto size-4 text-muted-foreground"
      />
      <Input
        className="pr-32 pl-9"
        aria-label={placeholder}
        placeholder={placeholder}
        value={search}
        onChange={({ target }) => tab.view.patch({ search: target.value })}
      />
      <div className="absolute inset-y-0 right-2 flex items-center gap-1">
        {search && (
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Clear search')}
            className="size-7"
            onClick={() => tab.view.patch({ search: '' })}
          >
            <X aria-hidden />
          </Button>
        )}
        {isLoaded && (
          <Badge variant="secondary" role="status">
            {t('{count} found', { count })}
          </Badge>
        )}
      </div>
    </div>
  )
}

function Selection({ tab, shown }: Omit<ToolbarProps, 'found'>) {
  const t = useTranslation()
  const selectedIds = useLive(tab.view, (view) => view.selectedIds)
  const isTable = useLive(tab.tweaks, ({ layout }) => layout === 'list')
  // The selection is stored as ids and joined here with the shown elements. An id whose element is
  // filtered out stays in selectedIds but is neither counted nor moved: with 3 ids selected and 1
  // of them hidden, the label says 2 and the dialog gets 2 elements.
  const elements = shown.filter(({ id }) => selectedIds.has(id)).map(({ raw }) => raw)
  // This hides the bar without clearing anything. After a switch to cards the ids are still in
  // tab.view, and the bar comes back with the table.
  if (!isTable || elements.length === 0) return null
  return (
    <div className="ml-auto flex items-center gap-2 text-sm">
      <span className="font-medium tabular-nums">{t('{count} selected', { count: elements.length })}</span>
      <Button size="sm" onClick={() => tab.dialog.set({ name: 'move-selected', elements })}>
        <FolderInput aria-hidden />
        {t('Move selected')}
      </Button>
      <Button size="sm" variant="ghost" onClick={() => tab.view.patch({ selectedIds: new Set() })}>
        {t('Clear')}
      </Button>
    </div>
  )
}

/** Search, filters and view of the library, and what can be done with a selection. */
export function ElementsToolbar({ tab, found, shown }: ToolbarProps) {
  const t = useTranslation()
  // Holds one tone, or null for no filter. A press on the chosen tone patches null, which is how
  // the filter is taken off. The counts on the buttons come from found, so choosing one tone does
  // not turn the counts of the others to 0.
  const chosen = useLive(tab.view, (view) => view.tone)
  const isLoaded = useLive(tab.library.store, ({ status }) => status === 'ready')
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <SearchBox tab={tab} count={shown.length} />
        <Button variant="outline" className="mr-auto" onClick={tab.newFolder}>
          <FolderPlus aria-hidden />
          {t('New folder')}
        </Button>
        <TweakChoice tweaks={tab.tweaks} field="layout" label={t('View')} />
        <ElementsViewSettingsPanel tweaks={tab.tweaks} />
      </div>
      <div className="flex flex-wrap items-center gap-2">
        {(Object.keys(ELEMENT_TONES) as ElementTone[]).map((tone) => (
          <Button
            key={tone}
            variant="outline"
            size="sm"
            aria-pressed={tone === chosen}
            className="rounded-full aria-pressed:border-highlight/70 aria-pressed:bg-primary/20"
            onClick={() => tab.view.patch({ tone: tone === chosen ? null : tone })}
          >
            <ToneDot tone={tone} />
            <span aria-hidden>{ELEMENT_TONES[tone].icon}</span>
            {t(ELEMENT_TONES[tone].label)}
            <span className="text-muted-foreground tabular-nums">
              {isLoaded && found.filter((el) => el.tone === tone).length}
            </span>
          </Button>
        ))}
        <Selection tab={tab} shown={shown} />
      </div>
    </div>
  )
}
