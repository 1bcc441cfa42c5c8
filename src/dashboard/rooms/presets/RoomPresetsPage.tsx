/*
 * Shows a workspace's room presets as a searchable grid, together with the buttons and dialogs
 * that import, generate, create and edit them. Raw templates are normalized, narrowed by search
 * text and category, and drawn as one card each. A single usePresetActions call supplies the
 * dialog state, the import action and the card actions, so the buttons in the header and in the
 * empty state drive the same dialog slot. In read-only mode that hook is handed an empty set of
 * operations, which also removes the creating buttons.
 */
import { LayoutTemplate, ListFilter, Plus, Sparkles, Upload } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { normalizeRoomPreset, PRESET_CATEGORIES, type PresetCategory } from '@protocol/presets/roomPreset'
import type { Action } from '@/components/actions/useAction'
import { useIsReadOnly } from '@/components/read-only/ReadOnlyScope'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { SearchField } from '@/components/ui/SearchField'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { ListTrouble } from '../ListTrouble'
import type { Room } from '../room'
import type { ListState } from '../roomsScreen'
import { PresetArchitectDialog } from './architect/PresetArchitectDialog'
import { RoomPresetEditor } from './editor/RoomPresetEditor'
import { CATEGORY_LOOKS } from './presetLabels'
import { filterPresets } from './presetRules'
import { RoomPresetCard } from './RoomPresetCard'
import { usePresetActions, type PresetOperations } from './usePresetActions'

/**
 * 'all' stands for no category filter. CategoryFilter tests for it before it reads CATEGORY_LOOKS,
 * which is looked up by real categories only.
 */
type Filter = PresetCategory | 'all'

export interface RoomPresetsPageProps extends PresetOperations {
  /** As the API answers them. */
  templates?: readonly unknown[]
  brandKits?: readonly Room[]
  state?: ListState
  onRetry?: () => void
}

const GRID = 'grid grid-cols-1 gap-4 md:grid-cols-2 xl:grid-cols-3'

/**
 * The visible button passes its click on to a hidden file input, since the browser's own file
 * control can't take the Button look. The button is disabled while an import runs, so the chooser
 * can't be opened from it a second time.
 */
function ImportButton({ importing }: { importing: Action<[File]> }) {
  const t = useTranslation()
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <>
      <input
        ref={chooser}
        hidden
        type="file"
        accept="application/json,.json"
        onChange={({ target }) => {
          // Taken out before the value is reset below, because clearing the input also empties its
          // file list.
          const file = target.files?.[0]
          // Else choosing the same file again would be no change.
          target.value = ''
          // There is no file if the chooser was left without a choice. The promise is dropped on
          // purpose: the page shows a failure through importing.error.
          if (file) void importing.run(file)
        }}
      />
      <Button
        variant="outline"
        className="max-sm:px-3"
        disabled={importing.isBusy}
        onClick={() => chooser.current?.click()}
      >
        <Upload aria-hidden />
        <span className="max-sm:sr-only">{importing.isBusy ? t('Importing...') : t('Import')}</span>
      </Button>
    </>
  )
}

function CategoryFilter({ value, onChange }: { value: Filter; onChange: (filter: Filter) => void }) {
  const t = useTranslation()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline">
          <ListFilter aria-hidden />
          {value === 'all' ? t('All Use Cases') : t(CATEGORY_LOOKS[value].label)}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={() => onChange('all')}>{t('All Use Cases')}</DropdownMenuItem>
        <DropdownMenuSeparator />
        {PRESET_CATEGORIES.map((category) => {
          // Renamed with a capital letter because JSX reads a lowercase tag as a plain HTML
          // element.
          const { icon: Icon, label } = CATEGORY_LOOKS[category]
          return (
            <DropdownMenuItem key={category} onSelect={() => onChange(category)}>
              <Icon aria-hidden />
              {t(label)}
            </DropdownMenuItem>
          )
        })}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Draws at most one dialog, chosen by dialog.kind. Customizing a proposal overwrites the same
 * state with an editor entry, so the architect unmounts as the editor mounts, and its prompt and
 * answers are gone after that.
 */
function PresetDialogs({
  dialog,
  setDialog,
  save,
  applyProposal,
  brandKits,
}: ReturnType<typeof usePresetActions> & { brandKits: readonly Room[] }) {
  const close = () => setDialog(null)
  if (!dialog) return null
  // The editor may get a template, initial data or neither: "New preset" sets only the kind, while
  // a customized proposal arrives as initialData.
  return dialog.kind === 'editor' ? (
    <RoomPresetEditor
      template={dialog.template}
      initialData={dialog.initialData}
      brandKits={brandKits}
      onSave={save}
      onClose={close}
    />
  ) : (
    <PresetArchitectDialog
      mode={dialog.mode}
      existingTemplate={dialog.source}
      onApplyTemplate={applyProposal}
      onCustomizeTemplate={(initialData) => setDialog({ kind: 'editor', initialData })}
      onClose={close}
    />
  )
}

/** A workspace's room presets. It offers only the operations that it is handed. */
export function RoomPresetsPage({
  templates,
  brandKits = [],
  state = 'loaded',
  onRetry,
  ...given
}: RoomPresetsPageProps) {
  const t = useTranslation()
  // `given` holds the props that aren't named above, which are the operations. Replacing them with
  // an empty object withholds them all at once, so a new operation needs no read-only check of its
  // own here.
  const operations: PresetOperations = useIsReadOnly() ? {} : given
  // Normalizes again only when the templates array itself is replaced, not on each keystroke in
  // the search field. Missing templates count as an empty list.
  const presets = useMemo(() => (templates ?? []).map(normalizeRoomPreset), [templates])
  const actions = usePresetActions(presets, operations)
  const { importing, setDialog } = actions
  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<Filter>('all')
  const shown = filterPresets(presets, search, filter)
  // The empty state may appear only when a list has arrived. With state 'failed' and no presets,
  // the page shows the trouble notice over an empty grid and doesn't claim that there are no
  // presets yet.
  const hasList = state === 'loaded' || state === 'stale'
  // Falsy without onCreate. The header also hangs the import button on this value, so importing
  // disappears along with creating.
  const creating = operations.onCreate && (
    <>
      <Button variant="outline" onClick={() => setDialog({ kind: 'architect', mode: 'generate' })}>
        <Sparkles aria-hidden />
        {t('AI Generate')}
      </Button>
      <Button onClick={() => setDialog({ kind: 'editor' })}>
        <Plus aria-hidden />
        {t('New preset')}
      </Button>
    </>
  )
  // The empty state's wording depends on the unfiltered count: with five presets and a search that
  // matches none it says "No presets match", with zero presets it invites the first one.
  return (
    <div className="flex flex-col gap-6">
      <PageHeader
        icon={LayoutTemplate}
        title={t('Room Presets')}
        subtitle={t('Reusable setups for the rooms you run most')}
        actions={
          creating && (
            <>
              <ImportButton importing={importing} />
              {creating}
            </>
          )
        }
      />
      {importing.error && (
        <Alert title={t('Import failed')} onDismiss={importing.clearError}>
          {importing.error}
        </Alert>
      )}
      <div className="flex gap-2">
        <SearchField
          className="flex-1 sm:max-w-sm"
          placeholder={t('Search presets...')}
          value={search}
          onChange={setSearch}
        />
        <CategoryFilter value={filter} onChange={setFilter} />
      </div>
      {(state === 'failed' || state === 'stale') && (
        <ListTrouble message={t('Your presets could not be loaded.')} onRetry={onRetry} />
      )}
      {hasList && shown.length === 0 ? (
        <EmptyState
          className="rounded-xl border border-dashed"
          icon={LayoutTemplate}
          title={presets.length > 0 ? t('No presets match') : t('No presets yet')}
          message={
            presets.length > 0
              ? t('Try another search or use case.')
              : t('Build your first preset to spin up new rooms in seconds with the right defaults.')
          }
        >
          {creating}
        </EmptyState>
      ) : (
        <div className={GRID}>
          {state === 'loading' &&
            [1, 2, 3].map((place) => <Skeleton key={place} className="h-44 rounded-xl" />)}
          {shown.map((preset) => (
            <RoomPresetCard key={preset.id} preset={preset} actions={actions.cardActions} />
          ))}
        </div>
      )}
      <PresetDialogs {...actions} brandKits={brandKits} />
    </div>
  )
}
