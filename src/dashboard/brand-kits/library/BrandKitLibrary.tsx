/*
 * Shows a workspace's brand kits with search, two layouts and a banner for the global default, and
 * starts new kits. The raw records are decorated once per render, and the banner and the list work
 * from that same result. What a person may do follows from the operations passed in: they become
 * actions through useKitActions, and an absent one removes its button. The chosen tab and the
 * generator dialog are held at the top, while the search and the layout belong to the list. A
 * draft generated from a website travels to the editor through session storage, not through the
 * address.
 */
import { LayoutGrid, List, Palette, Plus, Sparkles, Star } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useNavigate } from 'react-router'
import type { AnyRecord } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { SearchField } from '@/components/ui/SearchField'
import { Skeleton } from '@/components/ui/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { ListTrouble } from '@/dashboard/rooms/ListTrouble'
import type { ListState } from '@/dashboard/rooms/roomsScreen'
import { text, useTranslation } from '@/lib/language/translate'
import { matchesSearch } from '@/lib/matchesSearch'
import { writeStorageItem } from '@/lib/platform/storage'
import { decorateBrandKits, GENERATED_DRAFT_KEY, NEW_KIT_PATH, type ShownKit } from '../kitRecords'
import { BrandKitTemplates } from './BrandKitTemplates'
import { GenerateBrandKitDialog } from './GenerateBrandKitDialog'
import { KIT_GRID, KitCard, KitRow } from './KitCard'
import { type BrandKitTemplate, kitOfTemplate } from './templates'
import { type KitActions, type KitOperations, useKitActions } from './useKitActions'

/**
 * Ties a button's label and icon to the component that draws a kit and the classes of the
 * container around it, so another layout needs only another entry. The first entry is the one
 * shown at the start.
 */
const VIEWS = [
  { label: text('Grid view'), Icon: LayoutGrid, Kit: KitCard, classes: KIT_GRID },
  { label: text('List view'), Icon: List, Kit: KitRow, classes: 'flex flex-col gap-2' },
] as const

interface KitsProps {
  kits: readonly ShownKit[]
  actions: KitActions
}

/**
 * Takes the first kit flagged as the global default, so if several records carry the flag, the
 * order of the list decides. The removal button needs both such a kit and the removeDefault
 * action.
 */
function DefaultBanner({ kits, actions: { removeDefault } }: KitsProps) {
  const t = useTranslation()
  const kit = kits.find(({ isGlobalDefaultDisplay }) => isGlobalDefaultDisplay)
  return (
    <div className="flex min-h-12 items-center gap-3 rounded-xl border bg-card py-1.5 pr-2 pl-4 text-sm">
      <Star
        aria-hidden
        className={`size-4 shrink-0 ${kit ? 'fill-current text-warning' : 'text-muted-foreground'}`}
      />
      <p className="min-w-0 flex-1 text-muted-foreground wrap-anywhere">
        <strong className="font-medium text-foreground">
          {kit
            ? `${t('Global Default:')} ${kit.displayName || t('Unnamed Kit')}`
            : t('No Global Default set')}
        </strong>{' '}
        <span className="max-lg:hidden">
          {kit
            ? t('· used by rooms without a brand kit of their own')
            : t('— rooms without a brand kit of their own have the standard look.')}
        </span>{' '}
        {!kit && (
          <>
            <span aria-hidden className="lg:hidden">
              ·{' '}
            </span>
            {t('Choose one from below.')}
          </>
        )}
      </p>
      {kit && removeDefault && (
        <Button variant="ghost" size="sm" onClick={() => void removeDefault(kit)}>
          {t('Remove Default')}
        </Button>
      )}
    </div>
  )
}

function MyKits({ kits, actions, createButton }: KitsProps & { createButton: ReactNode }) {
  const t = useTranslation()
  const [search, setSearch] = useState('')
  // Holds the entry of VIEWS itself, not an index or a name. The pressed state of a button is
  // therefore a plain identity comparison, and the entry's component can be rendered directly.
  const [view, setView] = useState<(typeof VIEWS)[number]>(VIEWS[0])
  // Filters kits that are already decorated, so the mark for a duplicate name still compares
  // against the whole list and does not vanish when the search hides the other kit. A kit without
  // a name is searched by an empty name, not by the words the banner shows for it.
  const visible = kits.filter(({ displayName, displayDescription }) =>
    matchesSearch(search, displayName, displayDescription),
  )
  // An empty result has two causes, and the full list tells them apart: with kits present the
  // search matched nothing, otherwise there are none yet and the longer invitation appears as
  // well.
  return (
    <div className="flex flex-col gap-4">
      <div className="flex items-center gap-1">
        <SearchField
          className="mr-auto w-full max-w-sm"
          placeholder={t('Search brand kits...')}
          value={search}
          onChange={setSearch}
        />
        {VIEWS.map((one) => (
          <Button
            key={one.label}
            variant="ghost"
            size="icon"
            className="aria-pressed:bg-accent"
            aria-label={t(one.label)}
            aria-pressed={one === view}
            onClick={() => setView(one)}
          >
            <one.Icon aria-hidden />
          </Button>
        ))}
      </div>
      {visible.length === 0 && (
        <EmptyState
          className="rounded-xl border border-dashed"
          icon={Palette}
          title={kits.length > 0 ? t('No brand kits match your search.') : t('No brand kits yet')}
          message={
            kits.length === 0 && t("Create your first brand kit to customize your room's visual identity")
          }
        >
          {createButton}
        </EmptyState>
      )}
      <div className={view.classes}>
        {visible.map((kit) => (
          <view.Kit key={kit.id} kit={kit} actions={actions} />
        ))}
      </div>
    </div>
  )
}

/**
 * The operations are optional extras on top of the list itself; whatever is not named in the
 * component's parameters is collected and handed to useKitActions as one object.
 */
interface BrandKitLibraryProps extends KitOperations {
  brandKits?: readonly AnyRecord[]
  state: ListState
  onRetry: () => void
}

/** The workspace's brand kits, and the three ways to a new one: blank, from a website, from a template. */
export function BrandKitLibrary({ brandKits = [], state, onRetry, ...operations }: BrandKitLibraryProps) {
  const t = useTranslation()
  const navigate = useNavigate()
  const actions = useKitActions(operations)
  // The tabs are controlled from here because startFrom has to switch them, not only a click on a
  // tab.
  const [tab, setTab] = useState('my-kits')
  const [isGeneratorOpen, setIsGeneratorOpen] = useState(false)
  // The list defaults to empty, so this also works before any records have arrived. The banner
  // depends on this length and not on the state, so it can stay visible while the tab below shows
  // a loading or failed state.
  const list = { kits: decorateBrandKits(brandKits), actions }
  const { createFromTemplate } = actions

  const startBlank = () => void navigate(NEW_KIT_PATH)
  // The draft must be stored before the navigation, because the editor picks it up from session
  // storage under this key. The query string tells only where the kit came from.
  function openDraft(draft: object) {
    writeStorageItem('sessionStorage', GENERATED_DRAFT_KEY, JSON.stringify(draft))
    void navigate(`${NEW_KIT_PATH}?source=ai`)
  }
  // Switches to the kits first and does not wait for the creation, so the list is in view while
  // the new kit is being made. The description is translated at this moment, so the kit receives
  // plain text in the current language.
  function startFrom(template: BrandKitTemplate) {
    setTab('my-kits')
    void createFromTemplate?.({ ...kitOfTemplate(template), description: t(template.description) })
  }
  // A function because the button appears twice: filled in the page header and outlined in the
  // empty list. Without onCreate it returns undefined, which React renders as nothing.
  const createButton = (variant?: 'outline') =>
    operations.onCreate && (
      <Button variant={variant} onClick={startBlank}>
        <Plus aria-hidden />
        {t('Create Brand Kit')}
      </Button>
    )
  const generateButton = operations.onCreate && (
    <Button variant="outline" onClick={() => setIsGeneratorOpen(true)}>
      <Sparkles aria-hidden />
      {t('Generate from URL')}
    </Button>
  )

  // A stale list is still shown like a loaded one; only 'loading' and 'failed' replace it. The
  // templates tab does not look at the state, so it can be used even when the kits could not be
  // loaded.
  return (
    <div className="flex flex-col gap-6">
      <PageHeader
        icon={Palette}
        title={t('Brand Kits')}
        subtitle={t('White-label your rooms with custom brand identities (colors, fonts, logos, overlays)')}
        actions={
          <>
            {generateButton}
            {createButton()}
          </>
        }
      />
      {list.kits.length > 0 && <DefaultBanner {...list} />}
      {/* Manual, because focus alone must not switch tabs: a template's preview, when it
          closes, focuses the tab that was just left. */}
      <Tabs value={tab} onValueChange={setTab} activationMode="manual">
        <TabsList>
          <TabsTrigger value="my-kits">{t('My Brand Kits')}</TabsTrigger>
          <TabsTrigger value="templates">{t('Templates')}</TabsTrigger>
        </TabsList>
        <TabsContent value="my-kits">
          {state === 'loading' && <Skeleton className="h-80 rounded-xl" />}
          {state === 'failed' && (
            <ListTrouble message={t('Could not load your brand kits.')} onRetry={onRetry} />
          )}
          {(state === 'loaded' || state === 'stale') && (
            <MyKits {...list} createButton={createButton('outline')} />
          )}
        </TabsContent>
        <TabsContent value="templates">
          <BrandKitTemplates onUseTemplate={createFromTemplate && startFrom} />
        </TabsContent>
      </Tabs>
      <GenerateBrandKitDialog
        open={isGeneratorOpen}
        onOpenChange={setIsGeneratorOpen}
        onGenerated={openDraft}
        onStartBlank={startBlank}
      />
    </div>
  )
}
