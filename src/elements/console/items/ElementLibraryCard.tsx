/*
 * Draws one element of the library as a card: badges and age on top, the stage preview, the name
 * with its star, and a row of actions. Without handlers the openers turn into plain content, the
 * star is disabled and the footer is gone. The memo compares props shallowly, so a changed element
 * must arrive as a new object, and handlers should keep their identity between renders.
 */
import { Wand2 } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { ElementKindTile } from '../../studio/ElementKindTile'
import type { ElementViewItem } from '../state/viewItems'
import { ELEMENT_TONE_CATEGORY } from './cardWords'
import { ElementStagePreview } from './ElementStagePreview'
import {
  ElementActionsMenu,
  FavoriteButton,
  ItemTitle,
  KindLabel,
  openingLabel,
  PreviewButton,
  ToneBadge,
  type ElementHandlers,
} from './itemParts'

/** The grid in which cards and the tiles of bundles stand. */
export const CARD_GRID = 'grid grid-cols-[repeat(auto-fill,minmax(min(15.5rem,100%),1fr))] gap-4'

interface CardProps {
  el: ElementViewItem
  /** Without them the card is read-only. */
  handlers?: ElementHandlers
  /** Leaves the summary out. */
  dense?: boolean
}

/**
 * Makes its children a button that calls onEdit, or returns them bare. The aria-label replaces the
 * text inside as the button's name for screen readers.
 */
function Opener({ el, handlers, children }: CardProps & { children: ReactNode }) {
  // Stands before the early return because hooks must run in the same order on each render.
  const t = useTranslation()
  if (!handlers) return children
  return (
    <button
      type="button"
      aria-label={openingLabel(t, el)}
      className="focus-ring w-full min-w-0 rounded-lg text-left"
      onClick={() => handlers.onEdit(el)}
    >
      {children}
    </button>
  )
}

/** One element of the library as a card. */
export const ElementLibraryCard = memo(function ElementLibraryCard({
  el,
  handlers,
  dense = false,
}: CardProps) {
  const t = useTranslation()
  // The header names the kind only when dense, as otherwise the stage does; the stage in turn
  // hides its tone badge, which the header has. content-visibility lets the browser skip cards off
  // screen, with 17rem held as their height until they have been drawn once. The title row grows,
  // which keeps the footer at the bottom of a stretched card.
  return (
    <article
      aria-label={el.name}
      data-category={ELEMENT_TONE_CATEGORY[el.tone]}
      className="flex flex-col gap-2.5 rounded-xl border bg-card p-3 transition-colors [contain-intrinsic-size:auto_17rem] [content-visibility:auto] hover:border-highlight/45"
    >
      <header className="flex items-center gap-2">
        <ElementKindTile kind={el.type} />
        <ToneBadge tone={el.tone} />
        {dense && <KindLabel type={el.type} />}
        <span className="ml-auto text-xs whitespace-nowrap text-muted-foreground">{t(el.age)}</span>
      </header>
      {!dense && (
        <Opener el={el} handlers={handlers}>
          <ElementStagePreview el={el} hideCategoryBadge />
        </Opener>
      )}
      <div className="flex flex-1 items-center justify-between gap-2 pl-0.5">
        <Opener el={el} handlers={handlers}>
          <ItemTitle el={el} />
        </Opener>
        <FavoriteButton el={el} onToggle={handlers?.onToggleFav} />
      </div>
      {handlers && (
        <footer className="flex items-center gap-1.5">
          <PreviewButton el={el} handlers={handlers} className="mr-auto min-w-28" />
          {el.prompt && (
            <Button variant="outline" size="sm" onClick={() => handlers.onRemix(el)}>
              <Wand2 aria-hidden />
              {t('Remix')}
            </Button>
          )}
          <ElementActionsMenu el={el} handlers={handlers} />
        </footer>
      )}
    </article>
  )
})
