/*
 * Assembles the composer: request box, hints, folder and brand kit choosers, and a grid of element
 * kinds that can be folded away. One draft is shared by the box, the hints and the grid, so
 * pressing a card there also changes what the other two show. A request leaves through the draft,
 * while making an element by hand leaves through `onNewType` with the kind and the folder. Both
 * choosers take their values straight from the props.
 */
import { LayoutGrid, PencilRuler } from 'lucide-react'
import { useImperativeHandle, useRef, useState, type Ref } from 'react'
import { Button } from '@/components/ui/Button'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { WENDRO_HIDDEN_TYPES } from '@/lib/elements/wendroCatalog'
import { text, useTranslation } from '@/lib/language/translate'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { findWendroCategory } from '../catalog/wendroTypes'
import { Examples, KindChips } from './chips'
import { RequestBox } from './RequestBox'
import { useWendroDraft, type WendroDraft, type WendroDraftOptions } from './useWendroDraft'
import { WendroBrandKitChooser, type WendroBrandKitChooserProps } from './WendroBrandKitChooser'
import { WendroFolderChooser, type WendroFolderChooserProps } from './WendroFolderChooser'
import { WendroTypePicker } from './WendroTypePicker'
import './composer.css'

const FIRST_EXAMPLES = [
  text('Poll: Python vs Rust vs Go'),
  text('5 minute countdown'),
  text('Product spotlight for espresso drop, $24'),
]

interface WendroComposerHandle {
  /** Shows the type picker and moves the focus to its first card. */
  openTypePicker: () => void
}

/**
 * Extends the options of the draft and of both choosers, so the component can pass its props on
 * whole.
 */
export interface WendroComposerProps
  extends WendroDraftOptions, WendroFolderChooserProps, WendroBrandKitChooserProps {
  ref?: Ref<WendroComposerHandle>
  /** Opens the editor of a kind. */
  onNewType: (kind: ElementKind, folderId: string | null) => void
  /** Which kinds can be made here; all by default. */
  isOffered?: (kind: ElementKind) => boolean
  /** Explains the composer to somebody who has no elements yet. */
  showGettingStarted?: boolean
  /** Keeps the type picker open. */
  forceExpanded?: boolean
}

function useTypePicker(ref: WendroComposerProps['ref']) {
  const [isOpen, setOpen] = useState(false)
  const picker = useRef<HTMLDivElement>(null)
  // Also works when the picker is open already, as with `forceExpanded`: the state change then
  // shows nothing new, but focus and scrolling still move.
  function openTypePicker() {
    setOpen(true)
    // On a first opening the picker isn't in the document until React has rendered the new state,
    // so the lookup waits for the next frame; done at once, it would find a null ref.
    requestAnimationFrame(() => {
      const card = picker.current?.querySelector<HTMLElement>('[data-element-type]')
      // If no kind is offered there is no card; the view then scrolls to the picker itself and the
      // focus stays where it was.
      const target = card ?? picker.current
      // Focusing would otherwise make the browser scroll at once and spoil the smooth scroll that
      // follows.
      card?.focus({ preventScroll: true })
      target?.scrollIntoView({ block: 'center', behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
    })
  }
  // With no dependency list the handle is renewed after every render.
  useImperativeHandle(ref, () => ({ openTypePicker }))
  return { picker, isOpen, toggle: () => (isOpen ? setOpen(false) : openTypePicker()) }
}

/** What helps with the next step: the kinds of the chosen category, and requests to try. */
function Hints({ draft, isOffered }: { draft: WendroDraft; isOffered: (kind: ElementKind) => boolean }) {
  const { entry, intent, prompt } = draft
  // Undefined without a category, but an empty array when a category has no offered kinds. The
  // next line treats these two cases differently.
  const kinds = findWendroCategory(intent)?.types.filter(isOffered)
  // A chosen kind brings its own examples. A category alone gives none, even if its list of kinds
  // is empty, and with neither chosen the general ones appear.
  const examples = entry?.examples ?? (kinds ? [] : FIRST_EXAMPLES)
  const isTyped = !!prompt && !examples.includes(prompt)
  return (
    <div className="flex flex-col gap-2 px-3">
      {kinds && <KindChips kinds={kinds} chosen={entry?.type ?? null} onChange={draft.chooseKind} />}
      {examples.length > 0 && (
        // Hidden, since a press would replace typed words. The space stays, or things would jump.
        <div className={isTyped ? 'invisible max-sm:hidden' : undefined}>
          <Examples examples={examples} onPick={draft.write} />
        </div>
      )}
    </div>
  )
}

function GettingStarted() {
  const t = useTranslation()
  return (
    <div className="mb-1">
      <h2 className="text-base font-semibold tracking-tight">{t('One sentence is enough')}</h2>
      <p className="text-sm text-pretty text-muted-foreground">
        {t(
          'Say what your audience should see. Stream Wendro builds the element, and you can edit every detail.',
        )}
      </p>
    </div>
  )
}

/** Where a host asks Stream Wendro for an element, or picks a kind to make by hand. Its owner generates and saves. */
export function WendroComposer({ ref, ...props }: WendroComposerProps) {
  // `ref` was taken out in the parameter list, so spreading `props` into the choosers doesn't hand
  // it on to them.
  const { onNewType, selectedFolderId, showGettingStarted, forceExpanded, generating } = props
  const t = useTranslation()
  const draft = useWendroDraft(props)
  const { picker, isOpen, toggle } = useTypePicker(ref)
  const kind = draft.entry?.type
  // Hidden types stay out even if the owner's `isOffered` returns true for them; without that prop
  // the remaining ones are all offered. The hints and the picker get this same function, so they
  // agree on the kinds.
  const isOffered = (type: ElementKind) =>
    !WENDRO_HIDDEN_TYPES.includes(type) && (props.isOffered?.(type) ?? true)
  // `||` turns an undefined or empty folder id into null, the one value that `onNewType` gets for
  // "no folder".
  const create = (type: ElementKind) => onNewType(type, selectedFolderId || null)
  // The button for making an element by hand appears only once a kind is chosen. With
  // `forceExpanded` the toggle is left out, since the picker is then shown whatever `isOpen` says.
  // During generation `inert` keeps clicks and focus out of the picker.
  return (
    <section aria-label="Stream Wendro" className="@container flex flex-col gap-2">
      {showGettingStarted && <GettingStarted />}
      <RequestBox draft={draft} generating={generating} />
      <Hints draft={draft} isOffered={isOffered} />
      <div className="flex flex-wrap items-center gap-x-1 border-t px-1 pt-2">
        <WendroFolderChooser {...props} />
        <WendroBrandKitChooser {...props} />
        <span className="flex-1" />
        {kind && (
          <Button variant="ghost" size="sm" className="px-2" onClick={() => create(kind)}>
            <PencilRuler aria-hidden />
            {t('Set it up by hand')}
          </Button>
        )}
        {!forceExpanded && (
          <Button variant="ghost" size="sm" className="px-2" aria-expanded={isOpen} onClick={toggle}>
            <LayoutGrid aria-hidden />
            {t('Choose a type')}
          </Button>
        )}
      </div>
      {(forceExpanded || isOpen) && (
        <div inert={generating} className="mt-2 transition-opacity inert:opacity-50">
          <WendroTypePicker
            ref={picker}
            isOffered={isOffered}
            onCreate={create}
            onPrepare={draft.chooseKind}
          />
        </div>
      )}
    </section>
  )
}
