/*
 * Shows one library element in a dialog, drawn on a mock stage. A presentation goes to the deck, a
 * designed element to the live stage, and the rest to the renderer registered for their type; a
 * notice stands in where nothing can draw the element. The stored element is turned into its stage
 * form once, on mount, so showing another element needs a remount. The controls of the deck sit
 * below the stage, in a node that the dialog creates and passes down.
 */
import { Eye, Monitor } from 'lucide-react'
import { useState } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useDefaultLandingFonts } from '@/lib/look/webFonts'
import { MockStagePreview, ScaledStagePreview } from '../../editors/wizard/MockStagePreview'
import { rendererOf } from '../../layer/elementRenderers'
import { PREVIEW_STAGE } from '../../layer/ElementStage'
import type { LibraryElement } from '../../records/common/elementRecord'
import { getElementKindMeta } from '../../records/common/kindCatalog'
import { broadcastShape, openOnStage, withoutRuntime } from '../../records/common/stageForm'
import { isDesignerElement } from '../../records/designed/liveElementDesign'

/**
 * The stage is a named export, so it is wrapped as the default export of a module for lazyPage.
 * The import runs inside the function, which keeps the code of the stage from loading along with
 * the dialog.
 */
const LiveElementStage = lazyPage(async () => ({
  default: (await import('../../live/LiveElementStage')).LiveElementStage,
}))
const Deck = lazyPage(async () => ({
  default: (await import('../../stage/presentation/PresentationStageRenderer')).PresentationStageRenderer,
}))

/** One element as its own renderer draws it. Votes and clicks in the preview count nowhere else. */
function ElementPreviewStage({
  stored,
  deckControls,
}: {
  stored: LibraryElement
  /**
   * Null until the dialog has mounted the node for the controls, and for elements that are not
   * presentations.
   */
  deckControls: HTMLElement | null
}) {
  const t = useTranslation()
  const isDesigned = isDesignerElement(stored)
  // A designed card whose clock has not started stays, however soon it hides on stage.
  const [element] = useState(() =>
    isDesigned ? broadcastShape(stored, withoutRuntime(stored.data)) : openOnStage(stored, Date.now()),
  )
  // Kept in state so that the live stage gets the same array on each render.
  const [entries] = useState([{ element, preview: false }])
  const Renderer = rendererOf(element.type)?.Renderer
  // This comes before the branch for presentations, so a presentation that is not designed also
  // needs a registered renderer, although Deck is what draws it.
  if (!isDesigned && !Renderer) {
    return (
      <EmptyState
        icon={Monitor}
        title={t('Preview not available')}
        message={t("This element type doesn't support preview yet")}
        className="size-full justify-center rounded-xl bg-stage py-0"
      />
    )
  }
  // On the first render deckControls is still null and the stage stays empty. Once the ref of the
  // dialog has stored the node, the next render draws the deck with it.
  if (element.type === 'presentation') {
    return (
      <MockStagePreview size="full">
        <PartBoundary id="presentation">
          {deckControls && <Deck presentation={element} previewControls={deckControls} />}
        </PartBoundary>
      </MockStagePreview>
    )
  }
  return (
    <ScaledStagePreview>
      <PartBoundary id={element.type}>
        {isDesigned ? (
          <LiveElementStage elements={entries} view="attendee" />
        ) : (
          Renderer && <Renderer element={element} isStaged={false} stage={PREVIEW_STAGE} />
        )}
      </PartBoundary>
    </ScaledStagePreview>
  )
}

/** Escape belongs to a toolbar's open popup first. */
function keepEscapeInToolbar(event: KeyboardEvent): void {
  // The target of an event need not be an element, and closest exists only on elements, hence the
  // check. An open popup is recognised by aria-expanded inside the nearest toolbar. With none
  // open, or with the focus outside a toolbar, the event is left alone and Escape closes the
  // dialog.
  const toolbar = event.target instanceof Element ? event.target.closest('[role=toolbar]') : null
  if (toolbar?.querySelector('[aria-expanded=true]')) event.preventDefault()
}

/** Plays an element on a mock stage. It is open while it is mounted. */
export default function ElementPreviewDialog({
  element,
  onClose,
}: {
  element: LibraryElement
  onClose: () => void
}) {
  const t = useTranslation()
  // State and not a ref object, because the deck can be drawn only after the node exists: storing
  // the node causes the render that passes it down.
  const [deckControls, setDeckControls] = useState<HTMLElement | null>(null)
  useDefaultLandingFonts()
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        data-presentation-preview-stage=""
        className="flex h-[min(85dvh,56vw+13rem)] w-[90vw] max-w-6xl flex-col gap-4 p-4 sm:p-5 [&:fullscreen]:rounded-none [&:fullscreen]:border-0"
        onEscapeKeyDown={keepEscapeInToolbar}
      >
        <div className="flex items-center gap-3 pr-8">
          <span className="grid size-10 shrink-0 place-items-center rounded-xl bg-primary/15 text-highlight">
            <Eye aria-hidden className="size-5" />
          </span>
          <div className="min-w-0">
            <DialogTitle className="truncate text-base">{element.name}</DialogTitle>
            <DialogDescription>{t(getElementKindMeta(element.type).label)}</DialogDescription>
          </div>
        </div>
        <div className="grid min-h-0 flex-1 place-items-center [container-type:size]">
          <div className="dark aspect-video w-[min(100cqw,100cqh*16/9)] text-foreground">
            <ElementPreviewStage stored={element} deckControls={deckControls} />
          </div>
        </div>
        {element.type === 'presentation' && <div ref={setDeckControls} className="dark relative shrink-0" />}
        <div className="flex items-center justify-between gap-3 [@media(max-height:480px)]:hidden">
          <p className="text-sm text-muted-foreground max-sm:hidden">
            {t('This preview shows how the element appears on stage')}
          </p>
          <Button variant="outline" className="max-sm:w-full" onClick={onClose}>
            {t('Close Preview')}
          </Button>
        </div>
      </DialogContent>
    </Dialog>
  )
}
