/*
 * Lays out the element kinds as cards, grouped by purpose, each with a tooltip. The groups come
 * from a fixed catalog and are narrowed by the caller's `isOffered`. A press on a card leads
 * either to the kind's own editor or to a prepared request in the composer, depending on the
 * catalog entry. No selection is kept here.
 */
import { Sparkles } from 'lucide-react'
import type { Ref } from 'react'
import { Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from '@/components/ui/Tooltip'
import { getElementIconCssVars } from '@/lib/elements/elementKindColors'
import type { ElementKind } from '@/lib/elements/elementKinds'
import {
  WENDRO_GROUP_INFO,
  WENDRO_GROUPED_CATALOG,
  WENDRO_INTENT_COLORS,
  type WendroCatalogEntry,
} from '@/lib/elements/wendroCatalog'
import { useTranslation } from '@/lib/language/translate'

/**
 * Shared by all cards, so each tile has the same faint fill and shadow with a stronger border,
 * whatever its color.
 */
const TILE_ALPHAS = { backgroundAlpha: 0.1, borderAlpha: 0.3, shadowAlpha: 0.1 }

interface CardActions {
  /** Opens the kind's own editor. */
  onCreate: (kind: ElementKind) => void
  /** Makes the composer ready for a request of that kind. */
  onPrepare: (kind: ElementKind) => void
}

/**
 * A press calls exactly one of the two callbacks, and the label, icon and tooltip follow the same
 * `hasEditor` test, so that they announce what the press will do.
 */
function TypeCard({ entry, onCreate, onPrepare }: CardActions & { entry: WendroCatalogEntry }) {
  const t = useTranslation()
  const { type, group, upload, wizard, icon: Icon } = entry
  const label = t(entry.label)
  // Upload or wizard, one is enough. In the composer's tests the timer has an editor and is named
  // "Create Timer", while the CTA has none and is named "Build CTA with Stream Wendro".
  const hasEditor = upload || wizard
  // Upload wins if an entry has both. The hint is shown only for entries with an editor.
  const editorHint = upload ? t('Click to upload and create') : t('Click to open the wizard')
  // The composer looks for `data-element-type` to focus the first card after opening the picker;
  // without that attribute it would find no card. The tooltip prefers the entry's `sell` text and
  // falls back to its description.
  return (
    <Tooltip>
      <TooltipTrigger
        data-category={group.toLowerCase()}
        data-element-type={type}
        aria-label={
          hasEditor ? t('Create {label}', { label }) : t('Build {label} with Stream Wendro', { label })
        }
        style={getElementIconCssVars(type, TILE_ALPHAS)}
        className="wendro-card focus-ring"
        onClick={() => (hasEditor ? onCreate(type) : onPrepare(type))}
      >
        <span className="wendro-card-tile">
          <Icon aria-hidden className="size-4 not-dark:brightness-65" />
        </span>
        <span className="min-w-0 flex-1 text-sm leading-tight font-medium text-foreground">{label}</span>
        {!hasEditor && (
          <Sparkles aria-hidden className="size-3.5 shrink-0 text-muted-foreground max-sm:hidden" />
        )}
      </TooltipTrigger>
      <TooltipContent side="top" collisionPadding={12} className="px-3 py-2 text-xs leading-4.5 font-normal">
        <p className="font-semibold">{label}</p>
        <p>{t(entry.sell ?? entry.description)}</p>
        <p className="mt-1 text-white/65">{hasEditor ? editorHint : t('Click to build it in Wendro')}</p>
      </TooltipContent>
    </Tooltip>
  )
}

/** The kinds of elements by what they are for. */
export function WendroTypePicker({
  ref,
  isOffered,
  ...actions
}: CardActions & { ref: Ref<HTMLDivElement>; isOffered: (kind: ElementKind) => boolean }) {
  const t = useTranslation()
  // Kinds are filtered first and empty groups dropped afterwards, so a group with two kinds that
  // are both refused loses its heading too. The catalog's order is kept, which also decides which
  // card comes first for the focus.
  const groups = WENDRO_GROUPED_CATALOG.map(({ group, items }) => ({
    group,
    items: items.filter(({ type }) => isOffered(type)),
  })).filter(({ items }) => items.length > 0)
  // `disableHoverableContent` closes a tooltip once the pointer leaves its card, so it doesn't
  // linger over the neighbors. The ref sits on the grid, which contains all cards, because the
  // composer searches inside it. In a wide container each group becomes a column of equal width;
  // in a narrow one the groups stack, with two cards per row.
  return (
    <TooltipProvider disableHoverableContent>
      <div ref={ref} className="grid gap-x-3 gap-y-4 @2xl:auto-cols-fr @2xl:grid-flow-col">
        {groups.map(({ group, items }) => (
          <section key={group} aria-label={t(group)}>
            <header
              className="mb-2 border-t-2 px-0.5 pt-2 text-xs text-muted-foreground"
              style={{ borderColor: WENDRO_INTENT_COLORS[WENDRO_GROUP_INFO[group].intent].border }}
            >
              <h3 className="font-medium text-foreground">
                <span aria-hidden>{WENDRO_GROUP_INFO[group].emoji}</span> {t(group)}
              </h3>
              <p className="@2xl:min-h-8">{t(WENDRO_GROUP_INFO[group].blurb)}</p>
            </header>
            <div className="grid grid-cols-2 gap-1.5 @2xl:grid-cols-1">
              {items.map((entry) => (
                <TypeCard key={entry.type} entry={entry} {...actions} />
              ))}
            </div>
          </section>
        ))}
      </div>
    </TooltipProvider>
  )
}
