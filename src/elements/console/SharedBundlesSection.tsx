/*
 * Lists the element bundles that other owners share with this account, for viewing only. The
 * section holds the one query; each card shows its bundle from that result and, when opened, has
 * the whole query read again before its tiles appear. A tile does nothing but pass its element to
 * the preview callback, which comes down from the parent through all three components. Data from
 * an earlier read stays on screen if a later one fails.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, Eye, Layers, Lock } from 'lucide-react'
import { useId, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { fetchSharedBundles, type SharedBundle } from '@/lib/api/resources/sharedElements'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { normalizeStageElementList } from '@/realtime/room/records/elements/stageElements'
import type { LibraryElement } from '../records/common/elementRecord'
import { CARD_GRID } from './items/ElementLibraryCard'
import { ElementStagePreview } from './items/ElementStagePreview'
import { ItemTitle, KindLabel } from './items/itemParts'
import { toViewItem } from './state/viewItems'

interface PreviewProps {
  onPreview: (element: LibraryElement) => void
}

/**
 * A locked element offers a single action, so the whole tile is one button. Its contents are spans
 * because a button may not hold block elements.
 */
function SharedElementTile({ element, onPreview }: PreviewProps & { element: LibraryElement }) {
  const t = useTranslation()
  // The view item serves the drawing; the click hands on the record itself.
  const el = toViewItem(element)
  return (
    <button
      type="button"
      aria-label={t('Preview {name}', { name: el.name })}
      className="focus-ring flex flex-col gap-2.5 rounded-xl border p-2.5 text-left transition-colors hover:border-highlight/45"
      onClick={() => onPreview(element)}
    >
      <ElementStagePreview el={el} />
      <span className="flex items-center gap-2 px-0.5">
        <span className="min-w-0 flex-1">
          <ItemTitle el={el} />
          <KindLabel type={el.type} />
        </span>
        <Lock aria-hidden className="size-3.5 text-muted-foreground" />
        <Badge variant="secondary">
          <Eye aria-hidden />
          {t('Preview')}
        </Badge>
      </span>
    </button>
  )
}

function SharedBundleCard({
  bundle,
  onPreview,
  onOpen,
}: PreviewProps & { bundle: SharedBundle; onOpen: () => Promise<unknown> }) {
  const t = useTranslation()
  const [isOpen, setOpen] = useState(false)
  // Showing a bundle first reads the bundles again, and `onDone` opens the card afterwards, so the
  // tiles start from current data. React Query's refetch resolves even if the read fails, unless
  // told to throw; the card can then still open on the older data, under the section's warning.
  // Hiding needs no request.
  const refresh = useAction(onOpen, { onDone: () => setOpen(true) })
  // A bundle that arrives without elements counts as an empty one, so the count and the tiles need
  // no check of their own.
  const { ownerName, elements = [] } = bundle
  // Links the button to the panel it opens, and with the suffix "-name" to the heading that
  // describes it. The library id keeps it distinct among the cards, whose buttons otherwise read
  // the same.
  const id = `shared-bundle-${bundle.sharedLibraryId}`
  // Shown only when no refresh is running; during one, the button says so instead.
  const toggleLabel = isOpen ? t('Hide') : t('Show')
  return (
    <div className="rounded-xl border bg-card p-4">
      <div className="flex items-center gap-3">
        <span className="grid size-10 shrink-0 place-items-center rounded-xl bg-primary/15 text-highlight max-sm:hidden">
          <Layers aria-hidden className="size-5" />
        </span>
        <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-3 gap-y-1">
          <h3 id={`${id}-name`} className="truncate font-semibold">
            {bundle.name}
          </h3>
          <Badge variant="outline">
            <Lock aria-hidden />
            <span className="truncate">
              {ownerName
                ? t('Locked · only {name} can change it', { name: ownerName })
                : t('Locked · only its owner can change it')}
            </span>
          </Badge>
          <p className="w-full text-xs text-muted-foreground">
            {elements.length === 1 ? t('1 element') : t('{count} elements', { count: elements.length })}
          </p>
        </div>
        <Button
          variant="outline"
          size="sm"
          aria-expanded={isOpen}
          aria-controls={id}
          aria-describedby={`${id}-name`}
          aria-busy={refresh.isBusy}
          aria-disabled={refresh.isBusy}
          onClick={() => (isOpen ? setOpen(false) : void refresh.run())}
        >
          {refresh.isBusy ? t('Refreshing…') : toggleLabel}
          <ChevronDown aria-hidden className={cn('transition-transform', isOpen && 'rotate-180')} />
        </Button>
      </div>
      {isOpen && (
        <div id={id} className={cn(CARD_GRID, 'mt-4')}>
          {normalizeStageElementList(elements).map((element) => (
            <SharedElementTile key={element.id} element={element} onPreview={onPreview} />
          ))}
        </div>
      )}
    </div>
  )
}

/** The bundles that other owners share with this account. */
export function SharedBundlesSection({ onPreview }: PreviewProps) {
  const t = useTranslation()
  const headingId = useId()
  // Reads again on each mount, even if cached bundles still count as fresh, because their owners
  // may have changed them meanwhile.
  const { data, isError, refetch } = useQuery({
    queryKey: ['sharedBundles'],
    // Wrapped in a function so that React Query's context object is not passed on as an argument.
    queryFn: () => fetchSharedBundles(),
    refetchOnMount: 'always',
  })
  // Tests the data first: after a failed refetch React Query keeps the earlier result and sets
  // `isError` as well. Only a failure with nothing to show replaces the section; otherwise a
  // warning stands above the old bundles.
  if (!data && isError) {
    return <ReadFailure message={t('Shared bundles could not be loaded.')} onRetry={refetch} />
  }
  // Neither data nor an error yet, so the first read is still under way.
  if (!data) {
    return (
      <div role="status">
        <Skeleton className="h-23.5 rounded-xl" />
        <span className="sr-only">{t('Loading shared bundles')}</span>
      </div>
    )
  }
  // The response also contains the account's own bundles, which are left out here.
  const bundles = data.filter(({ isOwner }) => !isOwner)
  // The section disappears, heading included, when nobody shares anything.
  if (bundles.length === 0) return null
  return (
    <section aria-labelledby={headingId} className="mt-4 flex flex-col gap-3">
      <div>
        <h2 id={headingId} className="flex items-center gap-2 font-semibold">
          <Lock aria-hidden className="size-4 text-muted-foreground" />
          {t('Shared bundles')}
        </h2>
        <p className="text-sm text-muted-foreground">
          {t('Live from their owners. Preview any element here.')}
        </p>
      </div>
      {isError && <Alert severity="warning">{t("Couldn't refresh. Showing the last loaded version.")}</Alert>}
      {bundles.map((bundle) => (
        <SharedBundleCard
          key={bundle.sharedLibraryId}
          bundle={bundle}
          onPreview={onPreview}
          onOpen={() => refetch()}
        />
      ))}
    </section>
  )
}
