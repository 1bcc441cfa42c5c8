/*
 * Shows a dialog in which packs of elements are searched, narrowed by category, installed and
 * taken off the list again. The dialog's root holds the search text and the category and passes
 * them down as one test, `isFound`. The shelves get packs, templates and both actions from
 * `useMarketplace`, split the packs over two tabs and draw each as a card with the fitting button.
 * The list of installed ids alone decides the tab, so a card changes sides once a new profile is
 * in the query cache.
 */
import { Download, Package, Search, type LucideIcon } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogTitle } from '@/components/ui/Dialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { SearchField } from '@/components/ui/SearchField'
import { Spinner } from '@/components/ui/Spinner'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { useTranslation } from '@/lib/language/translate'
import { ELEMENT_PACK_CATEGORIES } from '../elementTables'
import { useElementWorkspace } from '../ElementWorkspace'
import { isPackFound, localizePack, packColorOf, type OverlayPack } from './overlayPacks'
import { useMarketplace } from './useMarketplace'

const GRID = 'grid grid-cols-1 gap-3 md:grid-cols-2'

/**
 * Only draws: the action button comes in as `children`. `count` is undefined until templates have
 * loaded, and the number is then left out, so that a pack is not shown as having 0 elements.
 */
function PackCard({ pack, count, children }: { pack: OverlayPack; count?: number; children: ReactNode }) {
  const t = useTranslation()
  // Two hex digits are appended to this colour below to make it translucent: '#6E3FF3' becomes
  // '#6E3FF320' (32/255, about 13%) for the tile and '#6E3FF340' (64/255, about 25%) for its
  // border. That works for colours written as # and six digits.
  const color = packColorOf(pack)
  // A pack may have no category, or one that the table lacks. The card then falls back to the
  // package icon and leaves the label empty.
  const category = ELEMENT_PACK_CATEGORIES.find(({ id }) => id === pack.category)
  const Icon = category?.icon ?? Package
  return (
    <article
      aria-label={pack.name}
      className="flex flex-col justify-between gap-3 rounded-xl border bg-card p-4"
    >
      <div className="flex gap-3.5">
        <span
          aria-hidden
          className="grid size-13 shrink-0 place-items-center rounded-xl border text-2xl"
          style={{ backgroundColor: `${color}20`, borderColor: `${color}40` }}
        >
          {pack.icon_emoji || '📦'}
        </span>
        <div className="min-w-0">
          <h3 className="truncate font-semibold">{pack.name}</h3>
          <p className="mt-0.5 line-clamp-2 text-sm text-muted-foreground">{pack.description}</p>
        </div>
      </div>
      <div className="flex items-center gap-3 text-xs text-muted-foreground">
        <span className="flex min-w-0 items-center gap-1.5">
          <Icon aria-hidden className="size-3.5 shrink-0" />
          <span className="truncate">{category && t(category.label)}</span>
        </span>
        {count !== undefined && (
          <span className="flex items-center gap-1.5 whitespace-nowrap">
            <Package aria-hidden className="size-3.5" />
            {count === 1 ? t('{count} element', { count }) : t('{count} elements', { count })}
          </span>
        )}
        <span className="ml-auto text-foreground">{children}</span>
      </div>
    </article>
  )
}

/**
 * Holds no state: `value` marks the pressed chip and `onChange` reports the id of the chip that
 * was clicked.
 */
function CategoryChips({ value, onChange }: { value: string; onChange: (category: string) => void }) {
  const t = useTranslation()
  // A plain function that returns an element, so the ids serve as React keys among the siblings
  // and must differ from each other and from 'all'.
  const chip = (id: string, label: string, Icon?: LucideIcon) => (
    <Button
      key={id}
      variant="outline"
      size="sm"
      aria-pressed={id === value}
      className="rounded-full aria-pressed:border-highlight/70 aria-pressed:bg-primary/25"
      onClick={() => onChange(id)}
    >
      {Icon && <Icon aria-hidden className="size-3.5" />}
      {label}
    </Button>
  )
  // 'all' is not in the category table, so its chip is added by hand; `isPackFound` takes that
  // word as "any category". The negative margin offsets the padding, which leaves room inside the
  // scrolling row for outlines drawn around a chip.
  return (
    <div className="-m-1 flex shrink-0 gap-1.5 overflow-x-auto p-1 [scrollbar-width:none] md:flex-wrap">
      {chip('all', t('All Categories'))}
      {ELEMENT_PACK_CATEGORIES.map(({ id, label, icon }) => chip(id, t(label), icon))}
    </div>
  )
}

/**
 * Both tabs with their cards. `isFound` is applied to what each tab lists, but not to the count of
 * installed packs.
 */
function Shelves({ isFound }: { isFound: (pack: OverlayPack) => boolean }) {
  const t = useTranslation()
  const { packs, templates, installedIds, install, uninstall } = useMarketplace(
    useElementWorkspace().library.store,
  )
  // Translated before filtering, so a search runs over the words the host reads. Each render makes
  // new pack objects, so compare packs from different renders by id.
  const listed = packs.data?.map((pack) => localizePack(pack, t)) ?? []
  // Built from the packs on offer: an installed id whose pack is archived or hidden gets no card
  // and is not counted. With three installed ids, one of them archived, the tab reads 2.
  const installed = listed.filter(({ id }) => installedIds.includes(id))
  // `includes` compares by identity, which holds here because both lists take their objects from
  // the same `listed`.
  const offered = listed.filter((pack) => !installed.includes(pack) && isFound(pack))
  // Templates from an earlier opening may still be cached, and the query counts as successful
  // while it fetches them anew. Checking `isFetching` as well keeps the install buttons disabled
  // until the fresh list has arrived.
  const isReady = templates.isSuccess && !templates.isFetching
  const card = (pack: OverlayPack, button: ReactNode) => (
    <PackCard
      key={pack.id}
      pack={pack}
      count={templates.data?.filter(({ pack_id }) => pack_id === pack.id).length}
    >
      {button}
    </PackCard>
  )
  // `isBusy` disables the button on every card while one install runs; `busyWith` holds the
  // arguments of that run, so the spinner appears on the pressed card only.
  const installButton = (pack: OverlayPack) => (
    <Button size="sm" disabled={!isReady || install.isBusy} onClick={() => void install.run(pack)}>
      {install.busyWith?.[0].id === pack.id ? <Spinner /> : <Download aria-hidden />}
      {t('Install')}
    </Button>
  )
  // Needs no templates, so it stays usable when they fail to load. It changes the person's list of
  // packs; the elements already copied into the room stay there.
  const uninstallButton = (pack: OverlayPack) => (
    <Button
      size="sm"
      variant="outline"
      className="text-destructive"
      disabled={uninstall.isBusy}
      onClick={() => void uninstall.run(pack)}
    >
      {t('Uninstall')}
    </Button>
  )
  return (
    <Tabs defaultValue="discover" className="flex min-h-0 flex-1 flex-col">
      <div className="flex items-center justify-between gap-3">
        <TabsList className="shrink-0">
          <TabsTrigger value="installed">{t('My Packs ({count})', { count: installed.length })}</TabsTrigger>
          <TabsTrigger value="discover">{t('Discover')}</TabsTrigger>
        </TabsList>
        <p role="status" className="truncate text-xs text-muted-foreground">
          {templates.isFetching && t('Loading pack contents...')}
        </p>
      </div>
      <TabsContent value="installed" className="overflow-y-auto">
        {installed.length === 0 && (
          <EmptyState
            icon={Package}
            title={t('No installed packs yet')}
            message={t('Browse the marketplace to add elements')}
          />
        )}
        <div className={GRID}>
          {installed.filter(isFound).map((pack) => card(pack, uninstallButton(pack)))}
        </div>
      </TabsContent>
      <TabsContent value="discover" className="overflow-y-auto">
        {(templates.isError || packs.isError) && (
          <Alert className="mb-3">
            {t(
              'Could not load pack contents. Installs are paused - check your connection and reopen the marketplace.',
            )}
          </Alert>
        )}
        {packs.isSuccess && offered.length === 0 && <EmptyState icon={Search} title={t('No packs found')} />}
        <div className={GRID}>{offered.map((pack) => card(pack, installButton(pack)))}</div>
      </TabsContent>
    </Tabs>
  )
}

/** Ready-made packs of elements to install into the room. It is open while it is mounted. */
export default function ElementMarketplace({ onClose }: { onClose: () => void }) {
  // `open` is fixed to true below, so the parent has to unmount this component in `onClose` for
  // the dialog to go away.
  const t = useTranslation()
  // The state lives as long as the dialog is mounted, so each opening starts with an empty search
  // and all categories.
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState('all')
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        className="flex h-[80dvh] max-w-5xl flex-col gap-4 max-sm:p-4"
        aria-describedby={undefined}
      >
        <DialogTitle>{t('Element Marketplace')}</DialogTitle>
        <SearchField placeholder={t('Search element packs...')} value={search} onChange={setSearch} />
        <CategoryChips value={category} onChange={setCategory} />
        <Shelves isFound={(pack) => isPackFound(pack, search, category)} />
      </DialogContent>
    </Dialog>
  )
}
